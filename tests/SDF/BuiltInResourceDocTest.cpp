#include <gtest/gtest.h>

#include "SDF/BuiltInResourceDoc.h"
#include "SDF/SDFDoc.h"
#include "Support/Files.h"
#include "Support/Run.h"

namespace vnx::SDF {
namespace {

using namespace Test;

TEST(BuiltInResourceDoc, HoldsTheStandardFontsAndCMaps) {
    const Obj* trailer = GetBuiltInResourceDoc()->GetTrailer();
    EXPECT_EQ(trailer->GetValue("F")->Size(), 14u);
    EXPECT_EQ(trailer->GetValue("C")->Size(), 121u);
    EXPECT_EQ(trailer->GetValue("F")->GetValue("Helvetica")->GetValue("Widths")->GetAt('A')->GetNumber(), 667);

    const TempFolder folder;
    const auto check =
        RunProgram({"qpdf", "--check", folder.Write("resources.pdf", AsText(GetBuiltInResourceImage()))});
    EXPECT_EQ(check.status, 0) << check.errors;
}

}  // namespace
}  // namespace vnx::SDF
