#include "SDF/Save/SignaturePlaceholders.h"

#include <algorithm>
#include <string>
#include <utility>

#include "Common/Exception.h"
#include "Filters/FilterReader.h"
#include "SDF/Security/SignatureHandler.h"
#include "SDF/Security/SignatureRegistry.h"

namespace vnx::SDF {
namespace {

/// A trial signature tells the size, give or take a few bytes.
size_t EstimateSignatureSize(SignatureHandler& handler) {
    constexpr uint8_t trial[] = {4, 5, 6, 7, 8, 9, 10, 11};
    constexpr size_t e_margin = 64;
    handler.Reset();
    handler.AppendData(trial);
    const size_t size = handler.CreateSignature().size();
    handler.Reset();
    return size + e_margin;
}

/// For the ranges around so many signatures, in numbers of ten digits.
size_t GetByteRangeWidth(size_t signature_count) { return 2 * (signature_count + 1) * sizeof "4294967295" + 1; }

}  // namespace

bool SignaturePlaceholders::WriteSignatureDict(Obj& record, Filters::FilterWriter& out, ObjWriter& objects) {
    SignatureHandler* handler = m_registry.FindSigner(&record);
    if (!handler || !record.IsDict())
        return false;
    Placeholder& placeholder = m_placeholders[&record];
    if (!std::exchange(placeholder.handler, handler))
        placeholder.signature.resize(EstimateSignatureSize(*handler));

    out.WriteString("<</ByteRange ");
    placeholder.byte_range = {static_cast<uint64_t>(out.Tell()), GetByteRangeWidth(m_registry.GetWaitingCount())};
    out.WriteString(std::string(placeholder.byte_range.length, ' '));
    out.WriteString("/Contents ");
    placeholder.contents = {static_cast<uint64_t>(out.Tell()), 2 * placeholder.signature.size() + 2};
    objects.WriteHexString(placeholder.signature);
    for (auto [key, value] : record.Entries())
        if (key->GetNameView() != "ByteRange" && key->GetNameView() != "Contents")
            objects.WriteEntry(key->GetNameView(), *value);
    out.WriteString(">>");
    return true;
}

void SignaturePlaceholders::FinishSignatures(Filters::Filter& output) {
    Filters::FilterWriter out(output);
    out.Seek(0, Filters::Filter::e_end);
    std::vector gaps(1, Range{static_cast<uint64_t>(out.Tell()), 0});
    for (const auto& [record, placeholder] : m_placeholders)
        gaps.push_back(placeholder.contents);
    std::ranges::sort(gaps, {}, &Range::start);

    std::string text;
    uint64_t start = 0;
    for (const Range& gap : gaps) {
        m_signed_ranges.push_back({start, gap.start - start});
        text += (text.empty() ? '[' : ' ') + std::to_string(start) + ' ' + std::to_string(gap.start - start);
        start = gap.start + gap.length;
    }
    text += ']';

    for (const auto& [record, placeholder] : m_placeholders) {
        VNX_CHECK(text.size() <= placeholder.byte_range.length, "The file is too large to be signed.");
        out.Seek(placeholder.byte_range.start);
        out.WriteString(text);
        out.FlushAll();
    }
}

void SignaturePlaceholders::Sign(Placeholder& placeholder, Filters::Filter& file) const {
    constexpr uint64_t e_max_piece = 4096;
    Filters::FilterReader reader(file);
    placeholder.handler->Reset();
    for (const Range& range : m_signed_ranges) {
        reader.Seek(range.start);
        for (uint64_t left = range.length; left > 0;) {
            const std::span<const uint8_t> window = reader.Window();
            VNX_CHECK(!window.empty(), "Output stream is corrupt");
            const size_t size = std::min({left, window.size(), e_max_piece});
            placeholder.handler->AppendData(window.first(size));
            reader.Advance(size);
            left -= size;
        }
    }
    const std::vector<uint8_t> signature = placeholder.handler->CreateSignature();
    VNX_CHECK(!signature.empty(), "The signature handler made no signature.");
    VNX_CHECK(signature.size() <= placeholder.signature.size(), "The signature is larger than the room left for it.");
    std::ranges::copy(signature, placeholder.signature.begin());
}

void SignaturePlaceholders::WriteSignatureContents(Filters::Filter& file, Filters::Filter& output) {
    for (auto& [record, placeholder] : m_placeholders)
        Sign(placeholder, file);
    Filters::FilterWriter out(output);
    for (const auto& [record, placeholder] : m_placeholders) {
        out.Seek(placeholder.contents.start);
        ObjWriter(out).WriteHexString(placeholder.signature);
        out.FlushAll();
    }
}

void SignaturePlaceholders::UpdateDictionaries() const {
    for (const auto& [record, placeholder] : m_placeholders) {
        record->PutString("Contents", placeholder.signature.data(), placeholder.signature.size());
        Obj* byte_range = record->PutArray("ByteRange");
        for (const Range& range : m_signed_ranges) {
            byte_range->PushBackNumber(static_cast<double>(range.start));
            byte_range->PushBackNumber(static_cast<double>(range.length));
        }
    }
}

}  // namespace vnx::SDF
