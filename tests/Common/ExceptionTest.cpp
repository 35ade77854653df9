#include <vector>

#include "Common/Exception.h"
#include "Support/Expect.h"

namespace vnx::Common {

TEST(Exception, DescribesItself) {
    EXPECT_EQ(Exception("a < b", 50, "c:\\src/Common\\File.cpp", "vnx::F", "Too big", 7).ToString(),
              "Exception: \n\t Message: Too big\n\t Conditional expression: a < b\n\t Filename   : File.cpp"
              "\n\t Function   : vnx::F\n\t Linenumber : 50\n");
}

TEST(Exception, NamesTheFunctionWithoutItsTypes) {
    const struct {
        const char *signature, *expected;
    } cases[] = {
        {"void vnx::A::F(int) const",                                                 "vnx::A::F"                    },
        {"virtual const std::map<int, void (*)(int)>& vnx::A<T>::F() [with T = int]", "vnx::A<T>::F"                 },
        {"vnx::Obj *vnx::(anonymous namespace)::F(int)",                              "vnx::(anonymous namespace)::F"},
        {"bool vnx::A::operator<(const vnx::A&) const",                               "vnx::A::operator<"            },
        {"int vnx::A::operator()(int)",                                               "vnx::A::operator()"           },
        {"vnx::A::F(int)::<lambda()>",                                                "vnx::A::F"                    },
    };
    for (const auto& c : cases)
        EXPECT_EQ(GetQualifiedName(c.signature), c.expected);
}

TEST(Exception, TakesThePlaceOfTheStandardOnes) {
    EXPECT_THROW(TranslateExceptions([] { throw std::bad_alloc(); }), BadAllocException);
    EXPECT_THROW(TranslateExceptions([] { VNX_THROW_AS(IOException, "Disk full"); }), IOException);
    EXPECT_FAILS(TranslateExceptions([] { return std::vector<int>().at(1); }), "range");
}

}  // namespace vnx::Common
