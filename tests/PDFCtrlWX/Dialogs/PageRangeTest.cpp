#include <gtest/gtest.h>

#include "PDFCtrlWX/Dialogs/PageRange.h"

namespace vnx::PDF {
namespace {

TEST(PageRangeTest, ListsTakeWhatUsersType) {
    const struct {
        const char* text;
        SortedPageList pages;  // of ten
    } cases[] = {
        {"1-3, 7",      {1, 2, 3, 7} },
        {"8-20",        {8, 9, 10}   },
        {"5-2",         {2, 3, 4, 5} },
        {"-3",          {1, 2, 3}    },
        {"7-",          {7, 8, 9, 10}},
        {"1 - 2 , 4 ",  {1, 2, 4}    },
        {"12",          {}           },
        {"0",           {}           },
        {"",            {}           },
        {"1-3, 0-2, 9", {}           }, // rather none than some of them
        {"1, 3 5",      {1, 3, 5}    },
        {"1;3",         {}           },
        {"even",        {}           },
    };
    for (const auto& entry : cases) {
        PageRange range;
        range.m_kind = PageRange::e_list;
        range.m_text = entry.text;
        EXPECT_EQ(range.GetPages(10), entry.pages) << entry.text;
    }
}

TEST(PageRangeTest, QuestionsNameTheChoice) {
    const struct {
        PageRange range;
        const char *description, *question;
    } cases[] = {
        {{PageRange::e_all, 1, 1, "", PageSet::e_all},           "all pages",             "all pages?"                 },
        {{PageRange::e_all, 1, 1, "", PageSet::e_odd},           "all odd pages",         "all odd pages?"             },
        {{PageRange::e_from_to, 3, 8, "", PageSet::e_all},       "pages 3 to 8",          "pages 3 to 8?"              },
        {{PageRange::e_from_to, 3, 8, "", PageSet::e_odd},       "odd pages from 3 to 8", "all odd pages from 3 to 8?" },
        {{PageRange::e_list, 1, 1, "1-10, 14", PageSet::e_all},  "pages 1-10, 14",        "pages 1-10, 14?"            },
        {{PageRange::e_list, 1, 1, "1-10, 14", PageSet::e_even},
         "even pages in 1-10, 14",                                                        "all even pages in 1-10, 14?"},
    };
    for (const auto& entry : cases) {
        EXPECT_EQ(entry.range.Describe(), entry.description);
        EXPECT_EQ(entry.range.AskWhetherTo("crop", {1, 2}),
                  wxString("Are you sure you want to crop ") + entry.question);
    }
    PageRange list{PageRange::e_list, 1, 1, "1", PageSet::e_all};
    for (int page = 3; page < 1000; page += 2)
        list.m_text << ", " << page;
    EXPECT_EQ(list.Describe(),
              "pages 1, 3, 5, 7, 9, 11, 13, 15, 17, 19, 21, 23, 25, 27, 29, 31, 33, 35, 37, 39, 41, ...");
    list.m_text.Replace(",", "");
    EXPECT_EQ(list.Describe(),
              "pages 1 3 5 7 9 11 13 15 17 19 21 23 25 27 29 31 33 35 37 39 41 43 45 47 49 51 53 55 ...");

    const PageRange range{PageRange::e_from_to, 3, 9, "", PageSet::e_even};
    EXPECT_EQ(range.AskWhetherTo("rotate", {4, 6}, "portrait"),
              "Are you sure you want to rotate all even, portrait pages from 3 to 9?");
    EXPECT_EQ(range.AskWhetherTo("rotate", {4}, "portrait"), "Are you sure you want to rotate page 4?");
}

}  // namespace
}  // namespace vnx::PDF
