/*
 * Rebuilds the object table of a file from a scan of its bytes, in two stages. Run registers the
 * objects that stand in the file itself, pieces a trailer together, makes records for objects that
 * are only referred to, and puts back older pages where the last update lacks their content.
 * RegisterMembers comes second, with the object streams that Run returned, and weighs each member
 * against the record already there. Between the two, m_unfinished carries the pages for which no
 * older version has turned up yet.
 */
#include "SDF/Parser/XRefRebuilder.h"

#include <ranges>

#include "SDF/Damage.h"
#include "SDF/DocImpl.h"
#include "SDF/Parser/FileHeader.h"
#include "SDF/Parser/ObjParser.h"
#include "SDF/Parser/ObjStmParser.h"
#include "SDF/Parser/XRefParser.h"
#include "SDF/StreamFilters.h"

namespace vnx::SDF {
namespace {

constexpr size_t e_damaged_header_range = 4096;

struct Candidate {
    std::unique_ptr<Dict> dict;
    bool is_stream;
    // A trailer with nothing but white space behind it may itself have lost its last entries, so
    // ChooseTrailer then looks for an encryption dictionary among the objects.
    bool ends_file;
};

std::unique_ptr<Dict> ReadTrailer(ObjParser& parser, const FileScanner::Trailer& trailer) {
    if (!trailer.is_stream) {
        parser.GetLexer().Seek(trailer.offset);
        return parser.ReadTrailer();
    }
    const std::optional<ObjParser::Header> header = parser.ReadHeader(trailer.offset);
    VNX_CHECK(header, "Object header not found");
    return XRefParser::MakeTrailer(*parser.ReadValue(*header));
}

std::vector<Candidate> ReadTrailers(DocImpl& doc, const std::vector<FileScanner::Trailer>& trailers) {
    std::vector<Candidate> candidates;
    ObjParser parser(doc, ObjParser::e_get_records);
    // A file of nothing but the word "trailer" must not have its rest parsed again and again.
    constexpr int e_max_failures = 100;
    int failures = 0;
    for (size_t i = 0; i < trailers.size() && failures < e_max_failures; ++i) {
        const FileScanner::Trailer& trailer = trailers[i];
        const bool is_sound = SurviveDamage([&] {
            auto dict = ReadTrailer(parser, trailer);
            parser.GetLexer().SkipWhiteSpace();
            candidates.push_back({std::move(dict), trailer.is_stream, parser.GetLexer().PeekByte() == Lexer::e_eof});
        });
        // Parsing past the start of the next trailer counts as a failure even if it gave a
        // dictionary, which stays a candidate. With trailers at 100 and 108, a parse of the first
        // that ends at 5000 adds one.
        const bool runs_on = i + 1 < trailers.size() && parser.GetLexer().Tell() > trailers[i + 1].offset;
        failures += !is_sound || runs_on;
    }
    return candidates;
}

}  // namespace

std::vector<uint32_t> XRefRebuilder::Run() {
    const FileScanner::Result scan = FileScanner(m_doc).Scan();
    const std::optional<FileHeader> header = FindFileHeader(m_doc, e_damaged_header_range);
    // Either is enough to go on: objects without a header, or a header without objects.
    VNX_CHECK(header || !scan.objects.empty(), "Header not found");

    FileInfo& info = m_doc.GetFileInfo();
    info.is_repaired = true;
    // Its offset stays what XRefParser took it for: the offsets of an update must count from where readers look.
    if (header)
        info.header = header->text;

    const std::vector<uint32_t> obj_streams = RegisterObjects(scan);
    ChooseTrailer(scan, !obj_streams.empty());

    // What refers to a lost object must still say to which, and objects that are read before the password is known may
    // refer to members of object streams.
    const auto size = std::max<double>(m_doc.GetInputSize(), m_doc.GetTrailer()->FindNumber("Size"));
    // The limit keeps absurd numbers from growing the table. With 1000 bytes and a /Size of 50, a
    // reference to 999 gets a record and one to 1000 doesn't.
    for (const uint32_t obj_num : scan.referenced)
        if (obj_num < size)
            m_doc.GetXRef().FindOrCreate(obj_num);
    // Must follow the loop above, which makes unfilled records, and precede the search for pages,
    // which asks whether the record of a content is free.
    XRefParser::FreeUnsetRecords(m_doc.GetXRef());
    KeepPagesWithoutNewContent(scan);
    return obj_streams;
}

std::vector<uint32_t> XRefRebuilder::RegisterObjects(const FileScanner::Result& scan) {
    XRefTable& table = m_doc.GetXRef();
    for (const FileScanner::Object& object : scan.objects) {
        Indirect& record = table.FindOrCreate(object.obj_num);
        record.SetLocation({Indirect::e_in_use, object.offset, object.gen_num});
        record.NotifyModified(true);
    }

    std::vector<uint32_t> obj_streams;
    // Needs a second pass, since only now does each record hold its final place. If 5 is an object
    // stream at 100 and another object at 900, its record says 900 and the stream is left out.
    for (const FileScanner::Object& object : scan.objects)
        if (object.kind == FileScanner::Object::e_obj_stream &&
            table.Find(object.obj_num)->GetOffset() == object.offset)
            obj_streams.push_back(object.obj_num);
    return obj_streams;
}

/// An update that broke off may have replaced a page without having come to its content.
void XRefRebuilder::KeepPagesWithoutNewContent(const FileScanner::Result& scan) {
    if (scan.trailers.empty())
        return;
    // What stands behind the last trailer belongs to an update that never got to write its own.
    const uint64_t update_offset = scan.trailers.back().offset;
    const auto is_lost = [&](const Obj* content) {
        const Indirect* record = content->IsIndirect() ? content->GetIndirect() : nullptr;
        return record && (record->IsFree() || record->GetObjNum() == scan.cut_off);
    };
    ObjParser parser(m_doc, ObjParser::e_become_null);
    const auto lacks_content = [&](const FileScanner::Object& object) {
        const std::optional<ObjParser::Header> header = parser.ReadHeader(object.offset);
        const ObjPtr page = header ? parser.ReadValue(*header) : nullptr;
        if (!page || page->IsIndirect() || page->FindName("Type") != "Page" || !page->HasKey("Contents"))
            return false;
        const Obj* content = page->GetValue("Contents");
        return is_lost(content) ||
               (!content->IsIndirect() && content->IsArray() && std::ranges::any_of(content->Elements(), is_lost));
    };

    for (const FileScanner::Object& object : scan.objects)
        if (object.offset > update_offset && object.kind == FileScanner::Object::e_plain)
            SurviveDamage([&] {
                if (lacks_content(object))
                    m_unfinished.insert(object.obj_num);
            });
    // Going backwards finds the newest older version first, and erasing the number makes it the
    // only one taken. With the trailer at 1000 and page 4 at 200, 600 and an unfinished 1500, the
    // one at 600 wins. Numbers that stay in the set wait for RegisterMembersOf.
    for (const FileScanner::Object& object : scan.objects | std::views::reverse)
        if (object.offset < update_offset && m_unfinished.erase(object.obj_num) > 0)
            TakeOlderPage(object.obj_num, {Indirect::e_in_use, object.offset, object.gen_num});
}

void XRefRebuilder::ChooseTrailer(const FileScanner::Result& scan, bool has_obj_streams) {
    const std::vector<Candidate> candidates = ReadTrailers(m_doc, scan.trailers);
    const Candidate* winner = nullptr;
    // The last candidate without /Prev wins, but a table never displaces a stream. Of a table, a
    // stream and another table, all without /Prev, the stream is chosen. The first candidate
    // stands in until a better one comes.
    for (const Candidate& candidate : candidates)
        if (!winner || (!candidate.dict->HasKey("Prev") && (candidate.is_stream || !winner->is_stream)))
            winner = &candidate;

    const auto has = [has_obj_streams](const Dict& dict, DictKey key) {
        if (!dict.HasKey(key))
            return false;
        // With object streams, a free record may still be filled by RegisterMembers, so the
        // reference is accepted. A direct value must be a container, which rules out a bare
        // number.
        const Obj* value = dict.GetValue(key);
        return value->IsIndirect() ? has_obj_streams || !value->IsFree() : value->IsContainer();
    };
    // The last trailer of a linearized file may hold nothing but /Size.
    auto trailer = winner ? std::make_unique<Dict>(*winner->dict) : std::make_unique<Dict>();
    for (const DictKey key : {"Root", "Info", "ID", "Encrypt"}) {
        for (const Candidate& other : candidates | std::views::reverse)
            if (!has(*trailer, key) && has(*other.dict, key))
                trailer->Put(key, other.dict->GetValue(key));
        if (!has(*trailer, key))
            trailer->Erase(key);  // of "/Root 1 0 R" the end of the file may have left "/Root 1"
    }

    // A file that lost its end may be encrypted all the same. Else what we read is noise, and would be saved as such.
    const bool may_lack_key =
        !trailer->HasKey("Encrypt") && (!trailer->HasKey("Root") || (winner && winner->ends_file));
    // An encryption dictionary that a later object of the same number replaced is passed over; of
    // several that remain, the last in the file is used.
    for (const FileScanner::Object& object : scan.objects)
        if (may_lack_key && object.kind == FileScanner::Object::e_encryption)
            if (Indirect* record = m_doc.GetXRef().Find(object.obj_num); record->GetOffset() == object.offset)
                trailer->Put("Encrypt", record);

    m_doc.GetFileInfo().has_xref_streams = has_obj_streams || (winner && winner->is_stream);
    XRefParser::BindTrailer(m_doc.GetXRef(), std::move(trailer)).NotifyModified(true);
}

// The number must have a record already. Those in m_unfinished do, as they come from scanned
// objects.
void XRefRebuilder::TakeOlderPage(uint32_t obj_num, const Indirect::Location& location) {
    Indirect* page = m_doc.GetXRef().Find(obj_num);
    page->SetLocation(location);
    NoteDamage(*page, {"An update of the page broke off, and it is shown as it was before"});
}

void XRefRebuilder::RegisterMembers(std::span<const uint32_t> obj_streams) {
    for (const uint32_t stream_num : obj_streams)
        SurviveDamage([&] { RegisterMembersOf(*m_doc.GetXRef().Find(stream_num)); });
}

void XRefRebuilder::RegisterMembersOf(const Indirect& stream) {
    XRefTable& table = m_doc.GetXRef();
    std::optional<bool> is_damaged;
    const auto is_newest = [&](uint32_t obj_num) {
        const Indirect* known = table.Find(obj_num);
        // Equal offsets count as newer too, so a stream that lists its own number can't replace
        // itself.
        if (known && known->GetState() == Indirect::e_in_use && known->GetOffset() >= stream.GetOffset())
            return false;
        // A plausible number without an object has nothing to lose, so even a damaged stream may
        // fill it. An object at 300 gives way to a stream at 800 only if that stream is whole.
        if ((!known || known->IsFree()) && obj_num < m_doc.GetInputSize())
            return true;
        // The list of a damaged stream may name objects that it never had.
        if (!is_damaged)
            is_damaged = IsCutShort(stream);
        return !*is_damaged;
    };
    const std::vector<ObjStmParser::Member> members = ObjStmParser(&stream).ListMembers();
    for (uint32_t i = 0; i < members.size(); ++i) {
        const uint32_t obj_num = members[i].obj_num;
        const Indirect::Location location{Indirect::e_compressed, stream.GetObjNum(), i};
        if (m_unfinished.erase(obj_num) > 0) {
            TakeOlderPage(obj_num, location);
        } else if (is_newest(obj_num)) {
            Indirect& record = table.FindOrCreate(obj_num);
            // The object may have been read from its older place already. The record gives it up
            // before the location changes, and the document takes it over.
            m_doc.KeepRemoved(record.TakeObj());
            record.SetLocation(location);
            record.NotifyModified(true);
        }
    }
}

}  // namespace vnx::SDF
