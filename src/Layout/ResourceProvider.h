#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "FontSupport/FreeTypeLibrary.h"
#include "Layout/Text/SimpleStyleManager.h"
#include "Layout/iContentElement.h"

namespace vnx::Layout {

/// Owns elements until it is destroyed.
class ElementStorage {
public:
    template <class Element, class... Arguments>
    Element& Make(Arguments&&... arguments) {
        auto element = std::make_unique<Element>(std::forward<Arguments>(arguments)...);
        Element& made = *element;
        m_elements.push_back(std::move(element));
        return made;
    }

private:
    std::vector<std::unique_ptr<iContentElement>> m_elements;
};

/// What the elements of one flow document share.
class ResourceProvider : public ElementStorage {
public:
    SimpleStyleManager& StyleManager() { return m_style_manager; }

    /// Replaces a resource of that name.
    void AddResource(std::string name, FT::FreeTypeLibrary::FontData bytes) { m_resources[name] = std::move(bytes); }
    /// A font program by the name of its face, or null.
    FT::FreeTypeLibrary::FontData GetResource(const std::string& name) const {
        const auto found = m_resources.find(name);
        return found == m_resources.end() ? nullptr : found->second;
    }

private:
    SimpleStyleManager m_style_manager;
    std::map<std::string, FT::FreeTypeLibrary::FontData> m_resources;
};

}  // namespace vnx::Layout
