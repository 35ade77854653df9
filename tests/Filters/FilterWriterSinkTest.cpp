#include <gtest/gtest.h>

#include "Filters/Base64Encode.h"
#include "Filters/FilterWriterSink.h"
#include "Filters/MemoryFilter.h"
#include "Support/Files.h"

namespace vnx::Filters {
namespace {

TEST(FilterWriterSink, WhatFollowsInTheWriterStandsBehind) {
    MemoryFilter memory;
    FilterWriter page(memory);
    page.WriteString("<");
    Base64Encode encoder(std::make_unique<FilterWriterSink>(page));
    FilterWriter picture(encoder);
    picture.WriteString(std::string(3000, '\0'));
    picture.FlushAll();
    page.WriteString(">");
    page.Flush();
    EXPECT_EQ(vnx::Test::AsText(memory.GetData()), '<' + std::string(4000, 'A') + '>');
}

}  // namespace
}  // namespace vnx::Filters
