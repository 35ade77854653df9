#include <gtest/gtest.h>

#include "PDF/PaperSize.h"

namespace vnx::PDF {
namespace {

TEST(PaperSize, IsNumberedAsPrintersNumberIt) {
    EXPECT_EQ(GetPaperSize(PaperSize{77}).width, 297);
    EXPECT_EQ(GetPaperSize(PaperSize{118}).size, PaperSize::e_prc_envelop_10_rotated);
    EXPECT_EQ(GetPaperSize(PaperSize{119}).size, PaperSize::e_letter);
}

}  // namespace
}  // namespace vnx::PDF
