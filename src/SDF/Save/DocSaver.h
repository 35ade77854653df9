#pragma once

#include <span>

#include "SDF/Save/SaveRequest.h"
#include "SDF/Save/SavedFile.h"

namespace vnx::Filters {
class StdFile;
}

namespace vnx::SDF {

/// One save. It sees to it that a failure leaves both the target and the document as they were.
class DocSaver {
public:
    /// Without `can_linearize`, a request for a linearized file gives an ordinary one.
    DocSaver(DocImpl& doc, SaveRequest request, bool can_linearize);

    void Save(const UString& path);
    /// The bytes are those that the document reads afterwards.
    std::span<const uint8_t> SaveToMemory();

private:
    template <class Work>
    auto Attempt(Work work);
    void Prepare();
    void CheckLosses(const Obj& catalog);
    void PutFieldsInForm(const Obj& catalog);
    void PrepareEncryption();
    void AppendTo(const UString& path);
    void Replace(const UString& path, bool is_same_file);
    std::span<const uint8_t> WriteToMemory();
    void CopyInput(Filters::Filter& output) const;
    template <class OpenOutput>
    void Write(Filters::Filter& output, OpenOutput open_output);
    void WriteFile(Filters::StdFile& output);

    DocImpl& m_doc;
    SaveRequest m_request;
    const bool m_is_linearized;
    bool m_is_copy;  ///< Nothing has changed, and no other form is asked for.
    SavedFile m_file;
};

/// The next file is encrypted otherwise than the present one, or only one of them is.
bool ChangesKey(const DocImpl& doc);

/// Whether a save without options copies the file.
bool CanStayAsItIs(DocImpl& doc);

/// Throws for a document whose strings and streams can't be decrypted: rewritten, they never could be again.
void CheckUnlocked(const DocImpl& doc);

/// In a handler: throws what the caller of a failed save gets to see.
[[noreturn]] void RethrowAsSaveError(bool is_linearization);

}  // namespace vnx::SDF
