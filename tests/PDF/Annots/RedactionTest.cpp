#include "PDF/Annots/Redaction.h"
#include "Support/Annotated.h"

namespace vnx::PDF::Annots {
namespace {

using namespace Test;

TEST(Redaction, ShadesItsRectangleAndKeepsQuadrilateralsAsGiven) {
    SDF::SDFDoc doc;
    Redaction mark = Redaction::Create(doc, {50, 50, 150, 80});
    EXPECT_EQ(mark.GetQuadPoint(3), QuadPoint(mark.GetRect()));
    const QuadPoint crossed({0, 9}, {9, 9}, {0, 0}, {9, 0});
    mark.SetQuadPoint(0, crossed);
    EXPECT_EQ(mark.GetQuadPoint(0), crossed);
    EXPECT_THAT(Refreshed(mark), testing::AllOf(HasSubstr("1 0 0 RG"), HasSubstr("50.5 50.5 99 29 re h B*")));
}

TEST(Redaction, ReadsItsAlignmentInEitherForm) {
    const struct {
        const char* entries;
        Redaction::QuadForm form;
    } cases[] = {
  // clang-format off
        {"",                Redaction::e_None},
        {"/Q /Centered",    Redaction::e_Centered},
        {"/Q /centered",    Redaction::e_None},
        {"/Q 2",            Redaction::e_RightJustified},
        {"/Q -1",           Redaction::e_None},
  // clang-format on
    };
    for (const auto& c : cases) {
        Annotated<Redaction> made(c.entries);
        EXPECT_EQ(made.annot.GetQuadForm(), c.form) << c.entries;
        made.annot.SetQuadForm();
        EXPECT_EQ(made.Entry("Q"), "/Left-justified");
    }
}

}  // namespace
}  // namespace vnx::PDF::Annots
