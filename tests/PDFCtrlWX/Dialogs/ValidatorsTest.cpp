#include <gtest/gtest.h>
#include <wx/textctrl.h>

#include "PDFCtrlWX/Bridges.h"
#include "PDFCtrlWX/Dialogs/Validators.h"
#include "PDFCtrlWX/Support/TestDialogView.h"

namespace vnx::PDF {
namespace {

class ValidatorsTest : public testing::Test {
public:
    TestDialogView m_view{nullptr};
    wxTextCtrl* const m_text = new wxTextCtrl(&m_view.GetWindow(), wxID_ANY);
};

TEST_F(ValidatorsTest, NumbersLieBetweenTheirBounds) {
    double value = 5;
    m_text->SetValidator(DoubleValidator(&value, 0, 100, "%"));
    const struct {
        const char* text;
        double value;  // 0: refused
    } cases[] = {
        {"0.5",   0.5  },
        {"99.99", 99.99},
        {"12.5%", 12.5 },
        {"0",     0    },
        {"100",   0    },
        {"-5",    0    },
        {"%12",   0    },
        {"",      0    },
        {"1,5",   0    },
    };
    for (const auto& entry : cases) {
        value = 7;
        m_text->SetValue(entry.text);
        EXPECT_EQ(m_text->GetValidator()->TransferFromWindow(), entry.value != 0) << entry.text;
        EXPECT_EQ(value, entry.value != 0 ? entry.value : 7) << entry.text;
    }
    value = 200;  // out of bounds: the last one that was accepted is shown
    m_text->GetValidator()->TransferToWindow();
    EXPECT_EQ(m_text->GetValue(), "12.50");
}

TEST_F(ValidatorsTest, PageListsHoldDigitsCommasAndHyphens) {
    wxString pages = "1";
    m_text->SetValidator(PagesValidator(&pages));
    m_text->SetValue("1-3, 5");
    EXPECT_TRUE(m_text->GetValidator()->TransferFromWindow());
    m_text->SetValue("1;3");
    EXPECT_FALSE(m_text->GetValidator()->TransferFromWindow());
    EXPECT_EQ(pages, "1-3, 5");
}

TEST(BridgesTest, TextsKeepTheirCharacters) {
    const UString text(u"Grüße, 日本 \U0001F600");
    EXPECT_EQ(ToUString(UStringToWxString(text)), text);
    EXPECT_EQ(UStringToWxString(text).length(), 11u);
    EXPECT_NO_THROW(UStringToWxString(UString(u"\xD800")));
}

TEST(BridgesTest, ColorsAreTruncated) {
    EXPECT_EQ(ColorPtToWxColour(ColorPt(0.999, 0.5, 0)), wxColour(254, 127, 0));
    EXPECT_EQ(ColorPtToWxColour(ColorPt(1.5, -1, 1)), wxColour(255, 0, 255));
    EXPECT_EQ(WxColourToColorPt(wxColour(255, 0, 51)), ColorPt(1, 0, 0.2));
}

}  // namespace
}  // namespace vnx::PDF
