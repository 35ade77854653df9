#include "Layout/iContentElement.h"

#include "Layout/LayoutException.h"
#include "Layout/iDescriptionWriter.h"

namespace vnx::Layout {

void iContentNode::AddChild(iContentElement& child) {
    if (!m_last_child) {
        m_first_child = m_last_child = &child;
        return;
    }
    while (m_last_child->Next())  // inserted behind it
        m_last_child = m_last_child->Next();
    m_last_child->InsertAfter(child);
    m_last_child = &child;
}

void iContentNode::DeleteChild(iContentElement& child) {
    iContentElement* previous = nullptr;
    iContentElement* current = m_first_child;
    while (current && current != &child) {
        previous = current;
        current = current->Next();
    }
    VNX_CHECK_AS(LayoutException, current == &child, "Tried to delete a child that is not ours");
    if (previous)
        previous->SetNext(child.Next());
    else
        m_first_child = child.Next();
    if (m_last_child == &child)
        m_last_child = previous;
    child.SetNext(nullptr);
}

bool iContentNode::Validate(std::vector<std::string>& errors) const {
    bool is_valid = true;
    for (const iContentElement* child = m_first_child; child; child = child->Next())
        is_valid &= child->Validate(errors);
    return is_valid;
}

void iContentNode::Describe(iDescriptionWriter& writer) const {
    const auto list = writer.AddList("Children");
    for (const iContentElement* child = m_first_child; child; child = child->Next())
        child->Describe(*list->AddChild(""));
}

void NullElement::Describe(iDescriptionWriter& writer) const { writer.WriteText("Type", "NullElement"); }

}  // namespace vnx::Layout
