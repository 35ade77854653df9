/*
 * Builds a document with one annotation and reads back its entries and appearance as text that
 * tests can compare. `Annotated` owns the document and keeps a `Kind` made from object 5.
 */
#pragma once

#include <gmock/gmock.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "PDF/Annot.h"
#include "SDF/Describe.h"
#include "Support/Expect.h"
#include "Support/MakeDoc.h"

namespace vnx::Test {

using testing::HasSubstr;
using testing::Not;

inline std::string EntryOf(const PDF::Annot& annot, const char* key) {
    const SDF::Obj* value = annot.GetSDFObj()->FindObj(key);
    return value ? Describe(*value) : "none";
}

/// Refreshes the appearance and returns its content on one line; "none" when there is none.
inline std::string Refreshed(PDF::Annot annot, bool prepare = false) {
    annot.RefreshAppearance(prepare);
    std::string content = annot.GetAppearance() ? Describe(*annot.GetAppearance()) : "none";
    std::ranges::replace(content, '\r', ' ');
    return content;
}

/// A page with one annotation, object 5.
template <class Kind = PDF::Annot>
struct Annotated {
    explicit Annotated(const std::string& entries, std::vector<std::string> more = {}, const std::string& page = "") {
        // The annotation goes in front of `more`, since the first extra object gets number 5, the
        // one that /Annots names; the others follow from 6.
        more.insert(more.begin(), "/P 3 0 R " + entries);
        doc = MakeDoc(OnePage("", "", more, "/Annots [5 0 R] " + page));
        annot = Kind(doc->GetSDFDoc().GetObj(5));
    }
    std::string Entry(const char* key) const { return EntryOf(annot, key); }

    // Declared before `annot`, so it is destroyed after the annotation that points into it.
    std::unique_ptr<PDF::PDFDoc> doc;
    Kind annot;
};

}  // namespace vnx::Test
