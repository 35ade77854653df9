// Opens any bytes as a document and reads what a viewer lists: bookmarks, links and actions, comments, fields, layers,
// page labels and the structure tree.

#include "Document.h"
#include "PDF/Annot.h"
#include "PDF/Bookmark.h"
#include "PDF/Destination.h"
#include "PDF/FileSpec.h"
#include "PDF/OCG/Context.h"
#include "PDF/PDFDocViewPrefs.h"
#include "PDF/PageLabel.h"
#include "PDF/Struct/ContentItem.h"
#include "PDF/Struct/STree.h"
#include "PDF/Text/LinkifyPDF.h"
#include "SDF/Damage.h"

using namespace vnx;

namespace {

// Bounds the bookmarks and the structure elements separately, so that a huge or circular tree
// still ends.
constexpr int e_most_items = 1000;

// Results are dropped here and in the functions below: the calls are made only to run the code
// behind them.
void Read(const PDF::Action& action, PDF::OCG::Context& layers) {
    if (!action.IsValid())
        return;
    const PDF::Destination dest = action.GetDest();
    if (dest.IsValid()) {
        dest.GetFitType();
        dest.GetPage();
    }
    std::vector<UString> fields;
    action.GetFieldList(fields);
    if (action.GetType() != PDF::Action::e_ImportData)  // it would read a file
        action.Execute(&layers);
}

// The count is shared by siblings and children, so it bounds the whole tree and not one level. A
// chain whose next item leads back to an earlier one ends after 999 items, and then every outer
// loop stops at its next step as well.
void Read(const PDF::Bookmark& first, PDF::OCG::Context& layers, int& count) {
    for (PDF::Bookmark item = first; item.IsValid() && ++count < e_most_items; item = item.GetNext()) {
        item.GetTitle();
        item.GetIndent();
        item.IsOpen();
        double r = 0, g = 0, b = 0;
        item.GetColor(r, g, b);
        SDF::SurviveDamage([&] { Read(item.GetAction(), layers); });
        if (item.HasChildren())
            Read(item.GetFirstChild(), layers, count);
    }
}

// The depth bounds the recursion when a kid leads back to its ancestor, the count bounds wide
// trees. The root's kids have depth 0, so at most 51 levels are read. Invalid elements aren't
// counted.
void Read(const PDF::Struct::SElement& element, int depth, int& count) {
    if (!element.IsValid() || depth > 50 || ++count > e_most_items)
        return;
    element.GetType();
    element.GetTitle();
    element.GetActualText();
    element.GetAlt();
    element.GetParent();
    // Content items are leaves; only structure elements lead further down.
    for (int i = 0; i < element.GetNumKids(); ++i)
        if (element.IsContentItem(i))
            element.GetAsContentItem(i).GetMCID();
        else
            Read(element.GetAsStructElem(i), depth + 1, count);
}

void ReadAnnots(const PDF::Page& page, PDF::OCG::Context& layers) {
    // Each annotation is wrapped by itself, not the loop as a whole, so that a damaged one doesn't
    // keep the others from being read.
    for (size_t i = 0; i < page.GetNumAnnots(); ++i)
        SDF::SurviveDamage([&] {
            PDF::Annot annot(page.GetAnnot(i));
            // Leaves only the lambda; the loop goes on with the next annotation.
            if (!annot.IsValid())
                return;
            annot.GetContents();
            annot.GetVisibleContentBox();
            annot.GetBorderStyle();
            annot.GetColorAsRGB();
            annot.GetDate();
            if (SDF::Obj* action = annot.GetSDFObj()->FindObj("A"))
                Read(PDF::Action(action), layers);
            // Changes the annotation, so it comes after everything that reads it as the file has
            // it.
            annot.Resize(PDF::Rect(10, 10, 90, 50));
            annot.RefreshAppearance(true);
        });
}

void ReadField(PDF::Field field) {
    field.GetName();
    field.GetValueAsString();
    field.GetDefaultValueAsString();
    field.GetDefaultAppearance();
    field.GetUpdateRect();
    std::vector<int> indices;
    field.GetSelectedIndices(indices);
    field.GetOpt();
    // From here on the field is changed, so the file's own value and appearance have to be read
    // before.
    field.SetValue(u"A value");
    field.RefreshAppearance();
}

void ReadAll(PDF::PDFDoc& doc) {
    // One context serves the whole document: actions run with it, so the layers that one of them
    // switches stay that way for the later ones.
    PDF::OCG::Context layers(doc.GetOCGConfig());
    layers.ApplyAutoStates(PDF::OCG::Context::e_print);
    const PDF::PDFDocViewPrefs preferences = doc.GetViewPrefs();
    preferences.GetPageMode();
    preferences.GetLayoutMode();
    preferences.GetPrintArea();
    doc.GetDocInfo().GetCreationDate();
    SDF::SurviveDamage([&] { Read(doc.GetOpenAction(), layers); });
    int count = 0;
    SDF::SurviveDamage([&] { Read(doc.GetFirstBookmark(), layers, count); });

    SDF::SurviveDamage([&] {
        const PDF::Struct::STree tree = doc.GetStructTree();
        int elements = 0;
        // The validity of the tree is tested in the condition, before its kids are counted. The
        // limit also holds for kids that are invalid, which the count of elements leaves out.
        for (int i = 0; tree.IsValid() && i < std::min(tree.GetNumKids(), e_most_items); ++i)
            Read(tree.GetKid(i), 0, elements);
    });
    for (PDF::FieldIterator field = doc.FieldBegin(); field != doc.FieldEnd(); ++field)
        SDF::SurviveDamage([&] { ReadField(*field); });
    for (int number = 1; number <= doc.GetPageCount(); ++number) {
        // Not wrapped: an exception from a label ends the whole input in UseDocument.
        doc.GetPageLabel(number).GetLabelTitle(number);
        SDF::SurviveDamage([&] { ReadAnnots(doc.GetPage(number), layers); });
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) { return UseDocument(data, size, &ReadAll); }
