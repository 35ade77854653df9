#pragma once

#include <set>
#include <span>
#include <vector>

#include "SDF/Indirect.h"
#include "SDF/Parser/FileScanner.h"

namespace vnx::SDF {

/// Fills a document's empty table from a scan of its file. Of two objects with one number, the later counts.
class XRefRebuilder {
public:
    explicit XRefRebuilder(DocImpl& doc) : m_doc(doc) {}

    /// Returns the object streams in the order of the file. Their members are not registered yet, since reading them
    /// may take a password.
    std::vector<uint32_t> Run();
    /// Each member counts as standing where its stream stands. A damaged stream costs only itself.
    void RegisterMembers(std::span<const uint32_t> obj_streams);

private:
    std::vector<uint32_t> RegisterObjects(const FileScanner::Result& scan);
    void KeepPagesWithoutNewContent(const FileScanner::Result& scan);
    void TakeOlderPage(uint32_t obj_num, const Indirect::Location& location);
    void ChooseTrailer(const FileScanner::Result& scan, bool has_obj_streams);
    void RegisterMembersOf(const Indirect& stream);

    DocImpl& m_doc;
    std::set<uint32_t> m_unfinished;  ///< Objects that any older version is better than.
};

}  // namespace vnx::SDF
