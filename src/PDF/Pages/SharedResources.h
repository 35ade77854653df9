#pragma once

#include <mutex>
#include <optional>
#include <span>
#include <unordered_map>

#include "SDF/DocImpl.h"

namespace vnx::PDF {

class Page;

/// Knows whether pages have images, forms and shadings in common, as far as their resources list these. Many programs
/// make one list for all pages of a document. Any thread may ask.
class SharedResources : public SDF::DocAttachment {
public:
    explicit SharedResources(SDF::DocImpl& doc) : m_doc(doc) {}
    void BeforeReOpen() override { m_change_count.reset(); }

    /// Whether other pages may list what these do.
    bool AreIn(std::span<SDF::Obj* const> pages);
    /// What only that page draws may be listed by others.
    void OnPageRemoved() { m_has_unseen_pages = true; }

private:
    /// Where each page is changed before it is taken out, all would be counted for each. After a second of that, a look
    /// at what the page draws takes less time: about as long as it takes to count a thousand.
    static constexpr size_t e_max_counted_again = 2'000'000, e_worth_a_look = 1000;

    /// For each list, how many pages have it, and for what it names, how many lists do.
    using Users = std::unordered_map<const SDF::Obj*, int>;

    static void Count(const Page& page, int count, Users& users);

    SDF::DocImpl& m_doc;
    bool m_has_unseen_pages = false;  ///< Some were removed, or hadn't arrived yet.
    std::mutex m_mutex;
    std::optional<uint64_t> m_change_count;  ///< when the users were counted
    Users m_users;
    size_t m_counted_again = 0;  ///< pages and what they list
};

}  // namespace vnx::PDF
