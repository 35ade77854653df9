#include <gtest/gtest.h>

#include "PDF/Font/Writing/CFFEncoder.h"

namespace vnx::CFF {
namespace {

TEST(CFFEncoder, WritesNumbers) {
    const auto in_dict = &CFFEncoder::WriteDictReal, in_charstring = &CFFEncoder::WriteCharStringNumber;
    const struct {
        void (CFFEncoder::*write)(double);
        double value;
        std::vector<uint8_t> bytes;
    } cases[] = {
        {in_dict,       0,     {0x8B}                                          },
        {in_dict,       1000,  {0xFA, 0x7C}                                    },
        {in_dict,       -1000, {0xFE, 0x7C}                                    },
        {in_dict,       -2000, {0x1C, 0xF8, 0x30}                              },
        {in_dict,       40000, {0x1D, 0x00, 0x00, 0x9C, 0x40}                  },
        {in_dict,       0.001, {0x1E, 0x0A, 0x00, 0x1F}                        },
        {in_dict,       -2.5,  {0x1E, 0xE2, 0xA5, 0xFF}                        },
        {in_dict,       1e-5,  {0x1E, 0x1C, 0x05, 0xFF}                        },
        {in_charstring, 40000, {0xB2, 0xFA, 0x94, 0x0C, 0x18, 0xCB, 0x0C, 0x0A}},
        {in_charstring, 500.5, {0xFF, 0x01, 0xF4, 0x80, 0x00}                  },
        {in_charstring, -0.5,  {0xFF, 0xFF, 0xFF, 0x80, 0x00}                  },
    };
    for (const auto& c : cases) {
        CFFEncoder encoder;
        (encoder.*c.write)(c.value);
        EXPECT_EQ(encoder.GetBytes(), c.bytes) << c.value;
    }
}

}  // namespace
}  // namespace vnx::CFF
