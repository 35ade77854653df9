#pragma once

#include <atomic>
#include <vector>

#include "SDF/Dict.h"

namespace vnx::SDF {

class StreamLoan;

/// A stream: a dictionary and data that is never held decoded. The data lies in the document's file; new data lies in
/// memory or in the document's temporary file, or is on loan from another. A stream is always an indirect object.
class VNX_API FileStream : public Obj {
public:
    static constexpr Type e_type = e_stream;

    /// Where stored data lies in the document's file, and the numbers with which it is encrypted there.
    struct Place {
        static constexpr uint64_t e_unknown_length = UINT64_MAX;

        uint64_t offset = 0;
        uint32_t obj_num = 0;
        uint16_t gen_num = 0;
        uint64_t length = e_unknown_length;
    };

    FileStream(std::unique_ptr<Dict> dict, const Place& place);
    ~FileStream();

    /// A new indirect stream. The data passes through the chain of encoders, if any, which sets /Filter.
    static Obj* CreateIndirect(SDFDoc* doc, std::span<const uint8_t> data, std::unique_ptr<Filters::Filter> encoder);
    static Obj* CreateIndirect(SDFDoc* doc, std::span<const uint8_t> data = {});
    /// Reads `source` to its end.
    static Obj* CreateIndirect(SDFDoc* doc, Filters::Filter& source, std::unique_ptr<Filters::Filter> encoder);
    static Obj* CreateIndirect(SDFDoc* doc, Filters::Filter& source);
    /// A new stream with the stored data of `original` and no entry but /Length, for which nothing is copied. Null for
    /// data that can't be shared, such as encrypted data, and for so little that a copy costs less.
    static Obj* CreateSharing(SDFDoc& doc, const FileStream& original);

    Dict& GetDict() const { return *mp_dict; }
    /// Whether its entries came with a file, or went into one, whatever data and number it has by now.
    bool IsFromFile() const { return m_is_from_file; }
    /// For a copy that has the entries of `original`, too.
    void TakeOrigin(const FileStream& original) { m_is_from_file = original.m_is_from_file; }
    /// Of data that isn't new.
    Place GetPlace() const { return {m_offset, m_obj_num, m_gen_num, m_length}; }

    /// Replaces the data by what `source` gives, as `SetStreamData` does.
    void SetData(Filters::Filter& source, std::unique_ptr<Filters::Filter> encoder);
    /// Replaces the stored data by data that is encoded already, and leaves /Filter and /DecodeParms alone.
    void SetRawData(Filters::Filter& source);
    /// Before a save that leaves the stream out: its data outlive the present file. That is no change, and what was
    /// built from them stays good.
    void HoldData();
    /// After a save: the data now lies there in the document's file. Sets /Length, and marks nothing modified.
    void Rebind(const Place& place);
    /// Whether the key of the stored data is that of this object number and generation.
    bool IsEncryptedAs(uint32_t obj_num, uint16_t gen_num) const {
        return m_obj_num == obj_num && m_gen_num == gen_num;
    }

private:
    friend class Obj;

    using Bytes = std::vector<uint8_t>;

    void Store(DocImpl& doc, Filters::Filter& source, std::unique_ptr<Filters::Filter> encoder);
    void TakeNewData(std::shared_ptr<const Bytes> held, std::shared_ptr<const StreamLoan> in_temp_file,
                     uint64_t length);
    void NoteNewData();
    void Encode(DocImpl& doc, Filters::Filter& source, std::unique_ptr<Filters::Filter> encoder);
    DocImpl& RequireDoc() const;
    uint64_t GetLength() const;
    uint64_t FindLength(Filters::Filter& file) const;
    std::unique_ptr<Filters::Filter> OpenRaw(bool decrypt) const;
    std::unique_ptr<Filters::Filter> OpenDecoded(bool stop_before_last) const;

    bool m_is_new = false;
    bool m_is_from_file;
    uint16_t m_gen_num;
    std::unique_ptr<Dict> mp_dict;
    uint64_t m_offset;
    mutable std::atomic<uint64_t> m_length;  ///< Found on first use: /Length may be a lie.
    std::shared_ptr<const Bytes> mp_held;    ///< Shared with readers, which may outlive a replacement.
    std::shared_ptr<const StreamLoan> mp_loan;
    uint32_t m_obj_num;
};

}  // namespace vnx::SDF
