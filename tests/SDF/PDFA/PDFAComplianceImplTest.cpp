/*
 * Opens small files with PDF/A checking switched on and compares the error codes that are recorded
 * on the way. MakeChecked writes a sound file around one object, and FindErrors opens it, reads
 * that object and lists the codes. The last test fills the error list by hand to show how much it
 * keeps.
 */
#include "SDF/PDFA/PDFAComplianceImpl.h"
#include "SDF/Parser/FileParts.h"
#include "Support/Expect.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::SDF {
namespace {

using namespace Test;

std::string MakeChecked(const std::string& object, const std::string& header = "%PDF-1.4\n%\xE2\xE3\xCF\xD3\n") {
    // The table places object 1 right behind the header, so `object` must begin with it. Headers
    // of other lengths still give a true offset.
    const std::string file = header + object;
    return WithSection(file, "xref\n0 2\n0 65535 f\n" + std::to_string(header.size()) + " 0 n\ntrailer<</ID[(a)(a)]>>");
}

std::vector<int> FindErrors(const std::string& file) {
    const SDFDoc doc(AsBytes(file), false, PDFA::e_Level2B);
    // Mistakes within the object come to light when it is parsed, so it has to be asked for.
    doc.GetObj(1)->Resolve();
    std::vector<int> codes;
    for (size_t i = 0; i < PDFA::GetErrors(&doc)->GetErrorCount(); ++i)
        codes.push_back(PDFA::GetErrors(&doc)->GetError(i));
    return codes;
}

TEST(PDFAComplianceImpl, RecordsWhatTheParsersNotice) {
    // Most cases alter one detail of this file. The array near the end has four faults at once: an
    // odd number of hexadecimal digits, an integer just above 2147483647, a name that isn't UTF-8
    // and a name of 128 bytes.
    const std::string clean = MakeChecked(Object(1, "1"));
    // clang-format off
    const std::pair<std::string, std::vector<int>> cases[] = {
        {clean, {}},
        {clean + "x", {133}},
        {Replaced(clean, "/ID", "/XX"), {131}},
        {Replaced(clean, "xref\n0 2", "xref 0\t2"), {141, 142}},
        {Replaced(clean, "startxref", "startxxxx"), {11}},
        {MakeChecked(Object(1, "1"), "%PDF-1.9\n%abcd\n"), {122, 123}},
        {MakeChecked("1  0\tobj 1 endobj "), {181, 182, 184, 185, 186}},
        {MakeChecked(Object(1, "<</Length 0>>stream \nendstream")), {171}},
        {MakeChecked(Object(1, "[<123> 2147483648 /#FF /" + std::string(128, 'a') + "]")), {161, 187, 1123, 1124}},
    };
    // clang-format on
    for (const auto& [file, expected] : cases)
        EXPECT_EQ(FindErrors(file), expected) << file;
    // Without a PDF/A level there is no list, even for a file that has an error.
    EXPECT_FALSE(PDFA::GetErrors(OpenSDFDoc(clean + "x").get()));
}

TEST(PDFAComplianceImpl, NamesTheObjectWhoseTextIsWrong) {
    const std::string file = MakeChecked(Object(1, "[(" + std::string(40000, 'a') + ") /#FF]"));
    const SDFDoc doc(AsBytes(file), false, PDFA::e_Level2B);
    doc.GetObj(1)->Resolve();
    // The string and the name are direct and have no number, so the errors refer to object 1,
    // which holds them.
    for (const int32_t code : {PDFA::e_invalid_structure, int32_t{PDFA::e_PDFA1_8_7}})
        EXPECT_EQ(PDFA::GetErrors(&doc)->GetRefObj(code, 0), 1u) << code;
}

TEST(PDFAComplianceImpl, KeepsTheFirstObjectsOfEachCode) {
    SDFDoc doc;
    PDFAComplianceImpl errors(PDFA::e_Level1B);
    for (int i = 0; i < 12; ++i)
        errors.AddErrorRef(5343, doc.CreateIndirectDict()->PutDict("Inner"));
    errors.ClearFlags();
    errors.AddError(11);

    // Ten of the twelve references are kept. The dictionaries have the numbers 2 to 13, so the
    // tenth is object 11, although the error was reported for the dictionary inside it.
    EXPECT_EQ(errors.GetRefObjCount(5343), 10u);
    EXPECT_EQ(errors.GetRefObj(5343, 9), 11u);
    // ClearFlags forgets that a code was flagged but keeps the code and its references.
    EXPECT_TRUE(errors.IsFlagged(11) && !errors.IsFlagged(5343));
    EXPECT_FAILS(errors.GetError(2), "Bad error index");
    EXPECT_FAILS(errors.GetRefs(12), "Bad error id");
    EXPECT_STREQ(PDFA::GetPDFAErrorMessage(5340), "Annotation is missing AP entry");
    EXPECT_STREQ(PDFA::GetPDFAErrorMessage(PDFA::e_PDFA_LAST), "Bad id");
}

}  // namespace
}  // namespace vnx::SDF
