// Blacks out every place of a word, in the text of the pages and in form fields and comments.

#include <algorithm>
#include <array>
#include <locale>

#include "CommandLine.h"
#include "Filters/FilterReader.h"
#include "PDF/Annot.h"
#include "PDF/Corvix.h"
#include "PDF/Field.h"
#include "PDF/PDFDoc.h"
#include "PDF/Redactor.h"
#include "PDF/TextSearch.h"
#include "SDF/NameText.h"

using namespace vnx;

namespace {

bool Holds(const UString& text, const std::string& word) {
    static const std::locale any_language("C.UTF-8");
    const auto is_same = [](wchar_t a, wchar_t b) {
        return std::toupper(a, any_language) == std::toupper(b, any_language);
    };
    const std::u32string characters = text.ConvertToUtf32(), wanted = UString::FromUtf8(word).ConvertToUtf32();
    return std::ranges::search(characters, wanted, is_same).begin() != characters.end();
}

/// In any of its own texts: comments, captions, addresses.
bool Holds(const SDF::Obj& obj, const std::string& word) {
    const auto holds_word = [&](const SDF::Obj* part) { return !part->IsIndirect() && Holds(*part, word); };
    if (obj.IsString())
        return Holds(obj.GetAsPDFText(), word);
    if (obj.IsName())
        return Holds(SDF::NameToText(obj.GetNameView()), word);
    if (obj.IsArray())
        return std::ranges::any_of(obj.Elements(), holds_word);
    if (!obj.IsDict())
        return false;
    // A dictionary that tells its kind has keys of the format, which are nobody's words.
    const bool has_kind = obj.FindObj("Type") || obj.FindObj("Subtype");
    for (const auto [key, value] : obj.Entries()) {
        const bool is_kind = key->IsName("Type") || key->IsName("Subtype");
        if ((!has_kind && holds_word(key)) || (!is_kind && holds_word(value)))
            return true;
    }
    return false;
}

void AddPlacesInText(const PDF::PDFDoc& doc, const std::string& word, std::vector<PDF::Redactor::Redaction>& places) {
    PDF::TextSearch search;
    search.SetScope(PDF::TextSearch::e_everything);  // what nobody sees is in the file, too
    search.Begin(doc, UString::FromUtf8(word), PDF::TextSearch::e_highlight);
    int page = 0;
    UString found, around;
    for (PDF::Highlights hit; search.Run(page, found, around, hit) == PDF::TextSearch::e_found;)
        for (hit.Begin(doc); hit.HasNext(); hit.Next())
            for (const PDF::QuadPoint& quad : hit.GetCurrentQuads()) {
                const auto [left, right] = std::minmax({quad.p1.x, quad.p2.x, quad.p3.x, quad.p4.x});
                const auto [bottom, top] = std::minmax({quad.p1.y, quad.p2.y, quad.p3.y, quad.p4.y});
                places.emplace_back(hit.GetCurrentPageNumber(), PDF::Rect(left, bottom, right, top));
            }
}

void AddAnnots(const PDF::PDFDoc& doc, const std::string& word, std::vector<PDF::Redactor::Redaction>& places) {
    for (int number = 1; number <= doc.GetPageCount(); ++number) {
        const PDF::Page page = doc.GetPage(number);
        for (size_t i = 0; i < page.GetNumAnnots(); ++i) {
            const PDF::Annot annot(page.GetAnnot(i));
            if (!annot.IsValid())
                continue;
            const PDF::Field field(annot.GetType() == PDF::Annot::e_Widget ? annot.GetSDFObj() : nullptr);
            if (!Holds(*annot.GetSDFObj()->Resolve(), word) &&
                !(field.IsValid() && Holds(field.GetValueAsString(), word)))
                continue;
            if (annot.GetType() == PDF::Annot::e_Link)  // what it stands on has the word or not
                for (const char* key : {"A", "Contents"})
                    annot.GetSDFObj()->Erase(key);
            else
                places.emplace_back(number, annot.GetRect());
        }
    }
}

/// In whatever encoding the data may have: scripts and metadata are streams, too.
bool StreamHolds(const SDF::Obj& stream, const std::string& word) {
    std::vector<uint8_t> data;
    try {
        if (stream.FindName("Subtype") != "Image")
            data = Filters::ReadAll(*stream.GetDecodedStream());
    } catch (const std::exception&) {  // what can't be read can't be told
    }
    std::string high_first, low_first;
    const UString text = UString::FromUtf8(word);
    for (const char16_t unit : text.View()) {
        const char high = static_cast<char>(unit >> 8), low = static_cast<char>(unit);
        high_first += {high, low};
        low_first += {low, high};
    }
    const auto fold = [](uint8_t byte) { return byte >= 'A' && byte <= 'Z' ? byte + 32 : byte; };
    return std::ranges::any_of(std::array{word, high_first, low_first}, [&](const std::string& bytes) {
        return !std::ranges::search(data, bytes, {}, fold, fold).empty();
    });
}

/// Whether bookmarks, properties or others that redactions don't reach have it.
bool IsLeftElsewhere(const SDF::SDFDoc& doc, const std::string& word) {
    for (uint32_t number = 1; number < doc.XRefSize(); ++number) {
        const SDF::Obj* obj = doc.GetObj(number);
        if (obj->IsFree())
            continue;
        if (Holds(*obj->Resolve(), word) || (obj->IsStream() && StreamHolds(*obj, word)))
            return true;
    }
    return false;
}

}  // namespace

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 3, "redact [--password P] WORD FILE.pdf OUT.pdf");
    Corvix::Initialize();

    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile(1)));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");

    std::vector<PDF::Redactor::Redaction> places;
    AddPlacesInText(doc, arguments.GetFile(0), places);
    AddAnnots(doc, arguments.GetFile(0), places);
    PDF::Redactor::Appearance black;
    black.PositiveOverlayColor = PDF::ColorPt(0, 0, 0);
    PDF::Redactor::Redact(doc, places, black, /*ext_neg_mode=*/false, /*page_coord_sys=*/false);

    doc.Save(UString::FromUtf8(arguments.GetFile(2)), SDF::SDFDoc::e_remove_unused);
    std::printf("%zu places\n", places.size());
    if (IsLeftElsewhere(doc.GetSDFDoc(), arguments.GetFile(0)))
        std::fprintf(stderr, "The word is still in bookmarks, properties or other texts that no page shows\n");
    PrintDamage(doc.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
