#include "PDF/Shading/Patches/Folds.h"
#include "PDF/Shading/Patches/PatchShading.h"
#include "Support/Expect.h"
#include "Support/Resources.h"

namespace vnx::PDF::Shd {
namespace {

using namespace Test;
using Common::Matrix2D;

const Rect everything(-1e5, -1e5, 1e5, 1e5);
const std::string square =
    Bytes({0, 0, 0, 30, 0, 60, 0, 90, 30, 90, 60, 90, 90, 90, 90, 60, 90, 30, 90, 0, 60, 0, 30, 0});
const std::string bulging =
    Bytes({0, 0, 40, 30, 0, 60, 0, 90, 30, 140, 60, 90, 90, 90, 90, 60, 90, 30, 90, 0, 60, 0, 30, 0});

Resources Patches(const std::string& data, int type = 6, const std::string& decode = "0 255 0 255 0 1") {
    return {Stream("/ShadingType " + std::to_string(type) +
                       " /ColorSpace /G /BitsPerCoordinate 8 /BitsPerComponent 8 /BitsPerFlag 8 /Decode [" + decode +
                       "]",
                   data)};
}

std::string Record(const std::string& points, std::initializer_list<int> colors) {
    return '\0' + points + Bytes(colors);
}

GouraudMeshes MeshesOf(const Resources& resources, const Matrix2D& matrix = {}, const Rect& clip = everything) {
    return Shading(resources.First()).GetGouraudMeshes(matrix, clip, 2, true);
}

/// The gray of the triangle that is painted last at a point; -1 where there is none.
double GrayAt(const GouraudMesh& mesh, Point p) {
    double gray = -1;
    for (const auto [a, b, c] : mesh.triangles) {
        const auto area = [&](uint32_t i, uint32_t j) { return Cross(mesh.vertices[i] - p, mesh.vertices[j] - p); };
        const double total = area(b, c) + area(c, a) + area(a, b);
        const double weights[] = {area(b, c) / total, area(c, a) / total, area(a, b) / total};
        if (std::ranges::all_of(weights, [](double weight) { return weight >= 0; }))
            gray = weights[0] * mesh.colors[a] + weights[1] * mesh.colors[b] + weights[2] * mesh.colors[c];
    }
    return gray;
}

TEST(PatchShading, CutsOnlyWhereShapeOrColorAsksForIt) {
    const std::string twisted = Record(square, {0, 255, 0, 255});
    // clang-format off
    const struct {
        const char* what;
        std::string data;
        double scale;
        size_t triangles, outline;
    } cases[] = {
        {"flat", Record(square, {0, 100, 200, 100}) + "\n", 1, 2, 4},
        {"twisted colours", twisted, 1, 128, 32},
        {"no finer than pixels", twisted, 0.02, 8, 8},
        {"a speck", Record(bulging, {0, 255, 0, 255}), 0.003, 2, 4},
    };
    // clang-format on
    for (const auto& c : cases) {
        const auto mesh = MeshesOf(Patches(c.data), {c.scale, 0, 0, c.scale, 0, 0}).at(0);
        EXPECT_EQ(mesh->triangles.size(), c.triangles) << c.what;
        EXPECT_EQ(mesh->boundary.size(), c.outline) << c.what;
    }
}

TEST(PatchShading, FlagsTakeOverASide) {
    const std::string rest(16, '\xC8');
    const struct {
        int flag;
        Point first, second;
        float first_gray, second_gray;
    } cases[] = {
        {1, {0, 90},  {90, 90}, 0.2f, 0.4f},
        {2, {90, 90}, {90, 0},  0.4f, 0.6f},
        {3, {90, 0},  {0, 0},   0.6f, 0   },
    };
    for (const auto& c : cases) {
        const auto patches = Patches(Record(square, {0, 51, 102, 153}) + Bytes({c.flag}) + rest + Bytes({255, 255}));
        const auto mesh = MeshesOf(patches, {0.001, 0, 0, 0.001, 0, 0}).at(1);
        const auto gray_of = [&](Point p) {
            return mesh->colors.at(std::ranges::find(mesh->vertices, p) - mesh->vertices.begin());
        };
        EXPECT_EQ(mesh->vertices[0], c.first) << c.flag;
        EXPECT_FLOAT_EQ(gray_of(c.first), c.first_gray) << c.flag;
        EXPECT_FLOAT_EQ(gray_of(c.second), c.second_gray) << c.flag;
    }
    EXPECT_FAILS(MeshesOf(Patches(Bytes({1}) + rest + "ab")), "Invalid edge flag in type 6 shading");
    EXPECT_FAILS(MeshesOf(Patches(Bytes({4}) + square + rest, 7)), "Invalid edge flag in type 7 shading");
    EXPECT_EQ(MeshesOf(Patches(Record(square, {0, 0, 0, 0}) + Bytes({4}) + square + rest)).size(), 1u);
}

TEST(PatchShading, AnswersAsIfItHadNeverBeenAsked) {
    const std::string data = Record(bulging, {0, 255, 0, 255});
    const auto used = Patches(data);
    const struct {
        const char* what;
        Matrix2D matrix;
        Rect clip;
    } requests[] = {
        {"a turned thumbnail", {0, 0.1, -0.1, 0, 0, 0}, everything      },
        {"zoomed",             {0, 8, -8, 0, 0, 0},     everything      },
        {"partly shown",       {0, 8, -8, 0, 400, 0},   {0, 0, 300, 300}},
        {"scrolled into view", {0, 8, -8, 0, 9, 9},     everything      },
    };
    for (const auto& r : requests) {
        const auto mesh = MeshesOf(used, r.matrix, r.clip).at(0),
                   fresh = MeshesOf(Patches(data), r.matrix, r.clip).at(0);
        EXPECT_EQ(mesh->vertices, fresh->vertices) << r.what;
        EXPECT_EQ(mesh->triangles, fresh->triangles) << r.what;
    }
    const auto before = MeshesOf(used, {0, 8, -8, 0, 9, 9});
    EXPECT_EQ(MeshesOf(used, {0, 8, -8, 0, 50, 50}), before) << "scrolling keeps the meshes";
    EXPECT_TRUE(MeshesOf(used, {}, {500, 500, 600, 600}).empty());
}

TEST(PatchShading, InAFoldTheLargerVLiesOnTop) {
    // x runs forth and back with u; v rises to the left of the fold and so covers what has a smaller v on the right.
    std::vector<Point> points = {
        {0,   0  },
        {0,   30 },
        {0,   60 },
        {0,   90 },
        {200, 100},
        {200, 110},
        {0,   130},
        {0,   100},
        {0,   70 },
        {0,   40 },
        {200, 20 },
        {200, 10 }
    };
    const ShadingPatch patch(points, {0, 0, 0, 0});
    ASSERT_TRUE(IsFolded(patch));

    std::string data;
    for (const Point& p : points)
        data += Bytes({int(p.x), int(p.y)});
    const auto mesh = MeshesOf(Patches(Record(data, {0, 0, 255, 255})), {4, 0, 0, 4, 0, 0}).at(0);  // the gray is u
    for (const double u : {0.05, 0.2, 0.35, 0.45})
        for (const double v : {0.3, 0.61, 0.9})
            EXPECT_NEAR(GrayAt(*mesh, patch.Evaluate(u, v)), u, 0.03) << u << ' ' << v;
}

TEST(PatchShading, HugeNumbersDoNotMakeEndlessMeshes) {
    const auto patches =
        Patches(Record(bulging, {0, 255, 0, 255}), 6, "0 100000000000 0 100000000000 -1000000 1000000");
    EXPECT_LE(MeshesOf(patches, {}, {0, 0, 1e12, 1e12}).at(0)->triangles.size(), 2u << 20);
    EXPECT_TRUE(MeshesOf(patches, {NAN, 0, 0, 1, 0, 0}).empty());
}

}  // namespace
}  // namespace vnx::PDF::Shd
