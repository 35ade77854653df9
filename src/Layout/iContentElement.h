#pragma once

#include <string>
#include <vector>

#include "Layout/ResultBox.h"

namespace vnx::Layout {

class iDescriptionWriter;
class ResourceProvider;

/// A part of a flow document, or of what is made of it for the time of one pagination.
class iContentElement {
public:
    virtual ~iContentElement() = default;

    /// The next sibling; null at the end.
    virtual iContentElement* Next() const { return m_next; }
    void SetNext(iContentElement* next) { m_next = next; }
    void InsertAfter(iContentElement& sibling) {
        sibling.SetNext(m_next);
        SetNext(&sibling);
    }

    /// Adds a message for each problem, and returns whether there is none.
    virtual bool Validate([[maybe_unused]] std::vector<std::string>& errors) const { return true; }
    /// What lays this element out. It belongs to the pagination, and leads to the same sibling.
    virtual iMutableElement* AsMutable(const PaginationCtx& ctx) = 0;
    virtual void Describe([[maybe_unused]] iDescriptionWriter& writer) const {}

private:
    iContentElement* m_next = nullptr;
};

/// An element that places itself, if need be in several regions one after the other.
class iMutableElement : public iContentElement {
public:
    iMutableElement* AsMutable(const PaginationCtx&) override { return this; }
    /// The box has new content, and takes the outcome.
    virtual void PlaceContent(const PaginationCtx& ctx, ResultBox& result) = 0;
    virtual const iDrawableBox* GetDrawableBox() const { return nullptr; }
};

/// An element with children. They belong to the document, whose resources all of them share.
class iContentNode : public iContentElement {
public:
    explicit iContentNode(ResourceProvider& resources) : m_resources(resources) {}

    void AddChild(iContentElement& child);
    /// Takes it out; throws when it isn't one of this node.
    void DeleteChild(iContentElement& child);
    iContentElement* FirstChild() const { return m_first_child; }
    ResourceProvider& Resources() const { return m_resources; }

    bool Validate(std::vector<std::string>& errors) const override;
    /// The list of the children.
    void Describe(iDescriptionWriter& writer) const override;

private:
    ResourceProvider& m_resources;
    iContentElement* m_first_child = nullptr;
    iContentElement* m_last_child = nullptr;
};

/// Takes a place among its siblings, and shows nothing.
class NullElement final : public iMutableElement {
public:
    void PlaceContent(const PaginationCtx&, ResultBox& result) override { result.m_next = Next(); }
    void Describe(iDescriptionWriter& writer) const override;
};

/// Stands for an element among siblings that aren't its own.
class FlowIsolationElement final : public iMutableElement {
public:
    explicit FlowIsolationElement(iMutableElement& isolated) : m_isolated(isolated) {}
    void PlaceContent(const PaginationCtx& ctx, ResultBox& result) override {
        m_isolated.PlaceContent(ctx, result);
        result.m_next = Next();
    }

private:
    iMutableElement& m_isolated;
};

}  // namespace vnx::Layout
