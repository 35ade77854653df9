#pragma once

#include "Common/Export.h"
#include "Common/UString.h"
#include "PDF/Date.h"

namespace vnx::PDF {

/// Title, author and the other entries of a document's information dictionary.
/// Reading never changes the document; setters create what is missing. The next save tells XMP metadata what they set.
class VNX_API PDFDocInfo {
public:
    explicit PDFDocInfo(SDF::Obj* trailer) : mp_trailer(trailer) {}

    /// The trailer, not the information dictionary, which need not exist.
    SDF::Obj* GetSDFObj() const { return mp_trailer; }

    SDF::Obj* GetEntry(const char* key) const;
    /// A missing entry is created as an empty string.
    SDF::Obj* GetOrCreateEntry(const char* key);
    /// Empty for null and for anything but a string.
    static UString GetAsText(SDF::Obj* entry);

    UString GetTitle() const { return GetAsText(GetTitleObj()); }
    SDF::Obj* GetTitleObj() const { return GetEntry("Title"); }
    void SetTitle(const UString& title) { SetText("Title", title); }

    UString GetAuthor() const { return GetAsText(GetAuthorObj()); }
    SDF::Obj* GetAuthorObj() const { return GetEntry("Author"); }
    void SetAuthor(const UString& author) { SetText("Author", author); }

    UString GetSubject() const { return GetAsText(GetSubjectObj()); }
    SDF::Obj* GetSubjectObj() const { return GetEntry("Subject"); }
    void SetSubject(const UString& subject) { SetText("Subject", subject); }

    UString GetKeywords() const { return GetAsText(GetKeywordsObj()); }
    SDF::Obj* GetKeywordsObj() const { return GetEntry("Keywords"); }
    void SetKeywords(const UString& keywords) { SetText("Keywords", keywords); }

    UString GetCreator() const { return GetAsText(GetCreatorObj()); }
    SDF::Obj* GetCreatorObj() const { return GetEntry("Creator"); }
    void SetCreator(const UString& creator) { SetText("Creator", creator); }

    UString GetProducer() const { return GetAsText(GetProducerObj()); }
    SDF::Obj* GetProducerObj() const { return GetEntry("Producer"); }
    void SetProducer(const UString& producer) { SetText("Producer", producer); }

    UString GetPDFXConformance() const { return GetAsText(GetEntry("GTS_PDFXConformance")); }

    Date GetCreationDate() const { return GetDate("CreationDate"); }
    void SetCreationDate(Date creation_date) { creation_date.Update(GetOwnString("CreationDate")); }

    Date GetModDate() const { return GetDate("ModDate"); }
    void SetModDate(Date mod_date) { mod_date.Update(GetOwnString("ModDate")); }

private:
    Date GetDate(const char* key) const;
    void SetText(const char* key, const UString& text);
    SDF::Obj* GetOwnString(const char* key);
    SDF::Obj* PutEmptyString(const char* key);

    SDF::Obj* mp_trailer;
};

}  // namespace vnx::PDF
