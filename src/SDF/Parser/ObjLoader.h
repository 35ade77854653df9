#pragma once

#include <array>
#include <atomic>
#include <mutex>
#include <optional>
#include <set>
#include <unordered_map>

#include "SDF/Obj.h"

namespace vnx::SDF {

class ObjParser;
using StrayMembers = std::unordered_map<uint32_t, uint32_t>;

/// Loads the objects of a document's file on demand. Threads hardly wait for each other: each parses with a parser of
/// its own, and where two load the same object, the first to finish binds it. Only who wants a member of an object
/// stream that is being read gives that a moment, since it brings all members.
class ObjLoader {
public:
    explicit ObjLoader(DocImpl& doc) : m_doc(doc) {}
    ~ObjLoader();

    /// The record is in use or compressed.
    Obj* Load(Indirect& record);

private:
    struct Workspace;
    /// Each on a cache line of its own.
    struct alignas(64) Slot {
        std::atomic<Workspace*> idle = nullptr;
    };

    Obj* LoadFromFile(Indirect& record, std::optional<ObjParser>& parser);
    ObjPtr Parse(ObjParser& parser, const Indirect& record);
    Obj* LoadFromObjStream(Indirect& record);
    Obj* LoadFromObjStream(Indirect& record, uint32_t stream_num, const StrayMembers& strays);
    const StrayMembers& FindStrayMembers();
    ObjPtr ReadOlderVersion(uint32_t obj_num);
    std::optional<uint64_t> FindByScanning(uint32_t obj_num);
    void NoteRepair();

    DocImpl& m_doc;
    std::array<Slot, 16> m_slots;
    std::atomic<uint64_t> m_long_reads = 0;  ///< Bytes that were parsed for large objects.
    std::atomic<uint64_t> m_skipped = 0;     ///< Bytes read to find objects, or others in their place.
    std::atomic<int> m_older_versions = 0;   ///< How many objects were read from before an update.

    std::array<std::recursive_mutex, 16> m_stream_mutexes;  ///< By the number of an object stream.

    std::mutex m_mutex;  ///< For what follows, which only damaged files need.
    std::optional<std::unordered_map<uint32_t, uint64_t>> m_scanned_offsets;
    std::optional<StrayMembers> m_strays;
    std::set<std::pair<uint32_t, bool>> m_exhausted_streams;  ///< Searched for their own members, or for strays.
};

}  // namespace vnx::SDF
