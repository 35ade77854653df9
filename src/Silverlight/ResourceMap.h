#pragma once

#include <map>
#include <set>
#include <string>

#include "Filters/FilterWriter.h"
#include "XPS/WriteContext.h"

namespace vnx::silverlight {

/// Which parts of the package each page needs.
class ResourceMap final : public xps::ResourceReferenceInfo {
public:
    explicit ResourceMap(const xps::WriteContext& context) : m_context(context) {}

    void AddReference(const std::string& part_name, int page_number) override {
        m_pages[page_number].insert(part_name);
    }
    void RemoveReferences(int page_number) override { m_pages.erase(page_number); }

    /// The relationships of a page; then they are forgotten.
    void TakeRelationships(int page_number, Filters::FilterWriter& part);

private:
    const xps::WriteContext& m_context;
    std::map<int, std::set<std::string>> m_pages;
};

}  // namespace vnx::silverlight
