#include "PDF/Function/Function.h"
#include "PDF/Shading/GouraudMesh.h"
#include "PDF/Shading/Shading.h"
#include "Support/Expect.h"
#include "Support/MakeDoc.h"
#include "Support/Resources.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using Triangles = std::vector<Shd::MeshTriangle>;

const std::string up = "<< /FunctionType 2 /Domain [0 1] /N 1 >>";
const std::string down = "<< /FunctionType 2 /Domain [0 1] /N 1 /C0 [1] /C1 [0] >>";
const std::string bits = " /BitsPerCoordinate 8 /BitsPerComponent 8 /BitsPerFlag 8 ";
const std::string gray = bits + "/ColorSpace /G /Decode [0 255 0 255 0 1] ";

Shd::GouraudMesh MeshOf(const std::string& entries, const std::string& data) {
    return *Shading(Resources{Stream(entries, data)}.First()).GetGouraudMesh();
}

// clang-format off

TEST(Shading, GradientTakesOneFunctionForEachComponent) {
    const Resources resources{
        "/ShadingType 3 /ColorSpace /RGB /Coords [1 2 3 4 5 6] /Extend [false true] "
        "/Background [1 0] /Function [" +
        up + down + up + "]"};
    const Shading shading(resources.First());
    ColorPt color;
    shading.GetColor(0.25, color);
    EXPECT_TRUE(AreNear(color.Values(), {0.25, 0.75, 0.25}));

    double c[6];
    shading.GetCoords(c[0], c[1], c[2], c[3], c[4], c[5]);
    EXPECT_TRUE(AreNear(c, {1, 2, 3, 4, 5, 6}));
    EXPECT_EQ(shading.GetParamEnd(), 1);
    EXPECT_FALSE(shading.IsExtendStart());
    EXPECT_TRUE(shading.IsExtendEnd());
    EXPECT_FAILS(shading.GetCoords(c[0], c[1], c[2], c[3]), "GetCoords() can't be applied to this shading type");
    EXPECT_FAILS(shading.GetBackground(), "Invalid background color in shading dictionary");
}

TEST(Shading, AnotherColorSpaceStaysWithItsHandle) {
    const Resources resources{"/ShadingType 2 /ColorSpace /G /Function " + up, "[/CalGray <</WhitePoint [1 1 1]>>]"};
    Shading on_page(resources[2]);
    on_page.SetBaseColorSpace(ColorSpace(resources[3]));
    EXPECT_EQ(on_page.GetBaseColorSpace().GetType(), ColorSpace::e_cal_gray);
    EXPECT_EQ(Shading(resources[2]).GetBaseColorSpace().GetType(), ColorSpace::e_device_gray);
}

TEST(Shading, CanBeItsOwnFunction) {
    const Resources resources{"/ShadingType 2 /ColorSpace /G /Function 2 0 R /FunctionType 2 /Domain [0 1] /N 2"};
    ColorPt color;
    Shading(resources.First()).GetColor(0.5, color);
    EXPECT_EQ(color.Get(0), 0.25);
    EXPECT_EQ(Function(resources.First()).GetType(), Function::e_exponential);
}

TEST(Shading, JoinsVerticesToTriangles) {
    const auto vertices = [](std::initializer_list<int> flags) {
        std::string data;
        for (const int flag : flags)
            data += Bytes({flag, 1, 2, 3});
        return data;
    };
    const struct {
        const char* what;
        std::string type, data;
        Triangles expected;
    } cases[] = {
        {"a strip and a fan", "4", vertices({0, 0, 0, 1, 2}) + "\r\n", {{0, 1, 2}, {1, 2, 3}, {1, 3, 4}}},
        {"flags within a triangle", "4", vertices({1, 2, 1, 0, 1, 1, 0, 0}), {{0, 1, 2}, {3, 4, 5}}},
        {"a lattice", "5 /VerticesPerRow 3", std::string(7 * 3, 'a'), {{0, 1, 3}, {1, 3, 4}, {1, 2, 4}, {2, 4, 5}}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(MeshOf("/ShadingType " + c.type + gray, c.data).triangles, c.expected) << c.what;
}

TEST(Shading, DecodesVertices) {
    // Flag, x, y and one value take 9 bits; the next vertex begins on a byte.
    const std::string packed = "/ShadingType 4 /BitsPerFlag 2 /BitsPerCoordinate 1 /BitsPerComponent 5 ";
    const std::string data = Bytes({0b00'1'0'0000, 0b0'1111111, 0b00'0'1'1111, 0b1'0000000});

    const Resources resources{
        Stream(packed + "/ColorSpace /RGB /Decode [5 6 7 8 0 0.5] /Function [" + up + down + up + "]", data)};
    const Shading by_function(resources.First());
    EXPECT_EQ(by_function.GetGouraudMesh()->vertices, std::vector<Point>({{6, 7}, {5, 8}}));
    EXPECT_EQ(by_function.GetGouraudMesh()->colors, std::vector<float>({0, 1}));
    ColorPt color;
    by_function.GetColor(by_function.GetParamEnd(), color);
    EXPECT_TRUE(AreNear(color.Values(), {0.5, 0.5, 0.5}));
    EXPECT_EQ(MeshOf(packed + "/ColorSpace [/I /RGB 1 <FF0000 0000FF>] /Decode [0 1 0 1 0 31]", data).colors,
              std::vector<float>({1, 0, 0, 0, 0, 1}));
    EXPECT_EQ(MeshOf(packed + "/ColorSpace /RGB /Decode [0 1 0 1 0 1 0]", data).colors,
              std::vector<float>({0, 0, 0, 1, 0, 0}));
}

TEST(Shading, RefusesWhatIsBroken) {
    const std::string decode = "/Decode [0 1 0 1 0 1] ";
    const struct {
        std::string entries;
        const char* message;
    } cases[] = {
        {"/ShadingType 8 /ColorSpace /G", "Unknown shading type."},
        {"/ShadingType 2 /ColorSpace /Pattern /Function " + up, "Bad cs"},
        {"/ShadingType 1 /ColorSpace /G /Function " + up, "Bad Function entry in Type 1 shading"},
        {"/ShadingType 2 /ColorSpace /G /Function " + up, "GetGouraudMesh() can't be applied to this shading type"},
        {"/ShadingType 5 /VerticesPerRow 1" + gray, "VerticesPerRow must be greater than 2"},
        {"/ShadingType 4 /ColorSpace /G /Decode [0 1 0 1 0]" + bits, "Bad Decode array"},
        {"/ShadingType 4 /ColorSpace /RGB /Function " + up + decode + bits, "Bad Function entry in Type 4 shading"},
        {"/ShadingType 4 /ColorSpace [/I /G 0 (a)] /Function " + up + decode + bits,
         "Indexed color space is not allowed"},
        {"/ShadingType 4 /ColorSpace /G /BitsPerCoordinate 0 /BitsPerComponent 0 /BitsPerFlag 0 " + decode,
         "Bad BitsPerCoordinate"},
    };
    for (const auto& c : cases)
        EXPECT_FAILS(MeshOf(c.entries, "data"), c.message) << c.entries;
    const auto doc = MakeDoc(OnePage("", "", {"/ShadingType 0", "/ShadingType 7", "/ShadingType 99"}));
    const auto type = [&](uint32_t number) { return Shading::GetType(doc->GetSDFDoc().GetObj(number)); };
    EXPECT_EQ(type(5), Shading::e_null);
    EXPECT_NE(type(6), Shading::e_null);
    EXPECT_EQ(type(7), Shading::e_null);
}

// clang-format on

}  // namespace
}  // namespace vnx::PDF
