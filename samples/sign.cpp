// Signs a document with the key of a PKCS #12 file (.p12, .pfx).

#include "CommandLine.h"
#include "PDF/Annots/Widget.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"

using namespace vnx;

namespace {

/// The first that nobody has signed; else a new one, which doesn't show on the page.
PDF::Field GetFieldToSign(PDF::PDFDoc& doc) {
    for (PDF::FieldIterator field = doc.FieldBegin(); field != doc.FieldEnd(); ++field)
        if (field->IsSignature() && !field->GetValue())
            return *field;

    std::string name = "Signature1";
    for (int number = 2; doc.FieldFind(UString::FromUtf8(name)) != doc.FieldEnd(); ++number)
        name = "Signature" + std::to_string(number);
    const PDF::Field field = doc.FieldCreate(UString::FromUtf8(name), PDF::Field::e_signature);
    auto widget = PDF::Annots::Widget::Create(doc.GetSDFDoc(), PDF::Rect(), field);
    // PDF/A-1 wants an appearance of each field.
    widget.SetAppearance(PDF::Annot::AddDefaultApp(doc.GetSDFDoc().CreateIndirectStream(), PDF::Rect()));
    doc.GetPage(1).AnnotPushBack(widget.GetSDFObj());
    return field;
}

}  // namespace

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 3,
                                "sign [--key-password P] [--reason TEXT] [--password P] KEY.p12 FILE.pdf OUT.pdf");
    Corvix::Initialize();

    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile(1)));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");
    const auto signer = doc.AddStdSignatureHandler(UString::FromUtf8(arguments.GetFile(0)),
                                                   UString::FromUtf8(arguments.Get("--key-password")));

    SDF::Obj* signature = GetFieldToSign(doc).UseSignatureHandler(signer);
    signature->PutText("Reason", UString::FromUtf8(arguments.Get("--reason")));
    // The save signs. Any later one must be incremental too, or it breaks the signature.
    doc.Save(UString::FromUtf8(arguments.GetFile(2)), SDF::SDFDoc::e_incremental);
    PrintDamage(doc.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
