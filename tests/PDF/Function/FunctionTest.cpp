#include "PDF/Function/Function.h"
#include "Support/Expect.h"
#include "Support/Repeated.h"
#include "Support/Resources.h"

namespace vnx::PDF {
namespace {

using namespace std::string_literals;
using namespace Test;

std::vector<double> Evaluate(const std::string& object, const std::vector<double>& in) {
    const Resources resources{object};
    const Function function(resources.First());
    std::vector<double> out(function.GetOutputCardinality());
    function.Eval(in.data(), out.data());
    return out;
}

std::string Sampled(const std::string& entries, const std::string& samples) {
    return Stream("/FunctionType 0 " + entries, samples);
}

std::string Calculator(const std::string& program, int outputs) {
    const std::string range = Repeated("-5000000000 5000000000 ", outputs);
    return Stream("/FunctionType 4 /Domain [0 1] /Range [" + range + "]", program);
}

const std::string unit = "/Domain [0 1] /Range [0 1] ";
const std::string ramp = "<< /FunctionType 2 /Domain [0 1] /N 1 >>";
const std::string two_ramps = "/FunctionType 3 /Domain [0 1] /Functions [" + ramp + ramp + "] /Encode [0 .2 .9 1] ";

TEST(Function, Evaluates) {
    const std::string black_white = Bytes({0, 255});
    // clang-format off
    const struct {
        const char* what;
        std::string object;
        std::vector<double> in, expected;
    } cases[] = {
        {"identity in any case", "/iDENTITY", {7}, {7}},
        {"between samples", Sampled(unit + "/Size [2] /BitsPerSample 8", black_white), {0.25}, {0.25}},
        {"beyond the table", Sampled(unit + "/Size [2] /BitsPerSample 8", black_white), {2}, {1}},
        {"not a number", Sampled(unit + "/Size [2] /BitsPerSample 8", black_white), {NAN}, {0}},
        {"encoded backwards", Sampled(unit + "/Size [2] /BitsPerSample 8 /Encode [1 0]", black_white), {0.25}, {0.75}},
        {"decoded and clipped", Sampled(unit + "/Size [2] /BitsPerSample 8 /Decode [0 4]", black_white), {0.5}, {1}},
        {"decoded in part", Sampled(unit + "/Size [2] /BitsPerSample 8 /Decode [.5]", black_white), {0.5}, {0.75}},
        {"domain without width",
         Sampled("/Domain [1 1] /Range [0 1] /Size [2] /BitsPerSample 8", black_white),
         {3},
         {0}},
        {"12 bits", Sampled(unit + "/Size [2] /BitsPerSample 12", Bytes({0x55, 0x5F, 0xFF})), {0.5}, {2 / 3.0}},
        {"32 bits", Sampled(unit + "/Size [1] /BitsPerSample 32", Bytes({255, 255, 255, 255})), {0}, {1}},
        {"first input runs fastest",
         Sampled("/Domain [0 1 0 1] /Range [0 1 0 1] /Size [2 2] /BitsPerSample 1", Bytes({0b00'10'01'11})),
         {0.25, 0.75},
         {0.25, 0.75}},
        {"power", "/FunctionType 2.9 /Domain [0 1] /N 2 /C0 [1] /C1 [5]", {0.5}, {2}},
        {"input clipped", "/FunctionType 2 /Domain [0 1 7] /N 1", {3}, {1}},
        {"C1 follows C0", "/FunctionType 2 /Domain [0 1] /N 1 /C0 [0 .5 1]", {0.5}, {0.5, 0.75, 1}},
        {"C0 padded", "/FunctionType 2 /Domain [0 1] /N 1 /C0 [1] /C1 [1 1]", {0.5}, {1, 0.5}},
        {"first piece", two_ramps + "/Bounds [.5]", {0.25}, {0.1}},
        {"a bound belongs to the upper piece", two_ramps + "/Bounds [.5]", {0.5}, {0.9}},
        {"piece without width", two_ramps + "/Bounds [1]", {1}, {0.9}},
        {"the pieces decide the outputs", two_ramps + "/Bounds [.5] /Range [0 0 0 0]", {1}, {1}},
    };
    // clang-format on
    for (const auto& c : cases) {
        const std::vector<double> out = Evaluate(c.object, c.in);
        EXPECT_EQ(out.size(), c.expected.size()) << c.what;
        EXPECT_TRUE(AreNear(out, c.expected)) << c.what;
    }
}

TEST(Function, Calculates) {
    // The input is 0.25.
    // clang-format off
    const struct {
        const char* program;
        std::vector<double> expected;
    } cases[] = {
        {"{ 2 mul 1 add 3 sub neg abs }", {1.5}},
        {"{ dup .5 gt { pop 1 } { 2 mul } ifelse 7 }", {0.5, 7}},
        {"{ dup .5 lt { dup 0 le { 1 } { 2 } ifelse } { 3 } ifelse 7 }", {2, 7}},
        {"{ true { 1 } if false { 2 } if }", {0.25, 1}},
        {"{ 1 0 div 7 0 idiv 7 0 mod -1 sqrt 0 ln }", {1, 7, 7, -1, 0}},
        {"{ -7 2 mod -7 2 idiv -2147483648 -1 idiv 9999999999 cvi }", {-1, -3, -2147483648, 2147483647}},
        {"{ 1 1 atan -1 0 atan 90 sin 180 cos 100 log 2 3 exp }", {45, 270, 1, -1, 2, 8}},
        {"{ 1 3 bitshift 8 -3 bitshift -1 -1 bitshift }", {8, 1, 2147483647}},
        {"{ -2.5 round 2.5 round -2.7 truncate -2.7 floor 2.1 ceiling }", {-3, 3, -2, -3, 3}},
        {"{ 1 2 3 3 1 roll }", {3, 1, 2}},
        {"{ 1 2 3 3 -4 roll }", {2, 3, 1}},
        {"{ 1 2 2 copy 3 index exch }", {1, 2, 1, 1, 2}},
        {"{ 5 3 and 5 3 xor 0 not true false or not { 1 } { 2 } ifelse }", {1, 6, -1, 2}},
        {"{ pop pop pop 4 % a comment }\n}", {4}},
        {"{1}2", {1}},
        {"{ true { 1 } if } bind endstr", {1}},
        {"{ 1 2 add", {3}},
    };
    // clang-format on
    for (const auto& c : cases)
        EXPECT_TRUE(AreNear(Evaluate(Calculator(c.program, c.expected.size()), {0.25}), c.expected)) << c.program;
}

TEST(Function, RefusesWhatIsBroken) {
    // clang-format off
    const struct {
        std::string object;
        const char* message;
    } cases[] = {
        {"/Other", "Unknown function type."},
        {"/FunctionType 1 /Domain [0 1]", "Unknown function type."},
        {"/FunctionType 2 /N 1", "required key: Domain"},
        {"/FunctionType 2 /N 1 /C0 [0 0] " + unit, "Invalid size of function's C0 array."},
        {two_ramps + "/Bounds []", "Invalid size of Stitching Bounds array"},
        {"/FunctionType 3 /Domain [0 1] /Functions [] /Bounds [] /Encode []", "Invalid size of Stitching Bounds array"},
        {"/FunctionType 3 /Domain [0 1] /Functions [2 0 R] /Bounds [] /Encode [0 1]", "Exceeds maximum nesting level"},
        {Sampled(unit + "/Size [0] /BitsPerSample 8", "ab"), "invalid sample size"},
        {Sampled(unit + "/Size [2] /BitsPerSample 0", "ab"), "BitsPerSample per sample is not valid."},
        {Sampled(unit + "/Size [2147483647] /BitsPerSample 32", "ab"), "BitsPerSample per sample is not valid."},
        {Calculator("1 { add }", 1), "Invalid PostScript function"},
        {Calculator("{ { 1 } }", 1), "don't match the procedure brackets"},
        {Calculator("{ 1 foo }", 1), "Unknown operator: foo encountered"},
        {Calculator("{ /x }", 1), "Invalid operand to a PostScript function"},
        {Calculator("{ add }", 1), "Stack underflow"},
        {Calculator("{ }", 2), "Stack underflow"},
        {Calculator("{ -1 index }", 1), "Stack underflow"},
        {Calculator("{ dup 2 copy 4 copy 8 copy 16 copy 32 copy 64 copy }", 1), "Stack overflow"},
    };
    // clang-format on
    for (const auto& c : cases)
        EXPECT_FAILS(Evaluate(c.object, {0}), c.message) << c.object;
}

}  // namespace
}  // namespace vnx::PDF
