#include <functional>

#include "Convert/OutputOptions.h"
#include "SDF/ObjSet.h"
#include "Support/Expect.h"

namespace vnx::PDF::convert_detail {
namespace {

using Put = void (*)(SDF::Obj&);

TEST(OutputOptions, ReadWhatIsThereAndKeepTheRest) {
    const struct {
        const char* what;
        Put put;
        std::function<bool(const XpsOptions&)> holds;
    } cases[] = {
  // clang-format off
        {"fractions are cut off", [](SDF::Obj& o) { o.PutNumber("DPI", 150.9); },
         [](const XpsOptions& x) { return x.flatten.dpi == 150 && x.thumbnail_size == 400; }},
        {"numbers beyond the range", [](SDF::Obj& o) { o.PutNumber("DPI", -3), o.PutNumber("THUMB_SIZE", 1e12); },
         [](const XpsOptions& x) { return x.flatten.dpi == 0 && x.thumbnail_size == UINT32_MAX; }},
        {"the writer's own quality", [](SDF::Obj& o) { o.PutNumber("JPEG_QUALITY", -1); },
         [](const XpsOptions& x) { return x.jpeg_quality == UINT32_MAX; }},
        {"a key that says the opposite", [](SDF::Obj& o) { o.PutBool("NOTHUMBS", true); },
         [](const XpsOptions& x) { return !x.thumbnails; }},
        {"names", [](SDF::Obj& o) { o.PutName("OVERPRINT_MODE", "ON"), o.PutName("ANNOTATION_OUTPUT", "FLATTEN"); },
         [](const XpsOptions& x) {
             return x.overprint == RasterizerOptions::e_op_on && x.annotation_output == XpsOptions::e_flatten;
         }},
        {"flattening by name", [](SDF::Obj& o) { o.PutName("FLATTEN_CONTENT", "SIMPLE"); },
         [](const XpsOptions& x) { return x.flatten.content == FlattenOptions::e_simple; }},
        {"flattening as a switch", [](SDF::Obj& o) { o.PutBool("FLATTEN_CONTENT", false); },
         [](const XpsOptions& x) { return x.flatten.content == FlattenOptions::e_off; }},
        {"a name in lower case", [](SDF::Obj& o) { o.PutName("FLATTEN_CONTENT", "simple"); },
         [](const XpsOptions& x) { return x.flatten.content == FlattenOptions::e_fast; }},
  // clang-format on
    };
    for (const auto& c : cases) {
        SDF::ObjSet objects;
        SDF::Obj* record = objects.CreateDict();
        c.put(*record);
        EXPECT_TRUE(c.holds(ReadXpsOptions(record))) << c.what;
    }
    EXPECT_TRUE(ReadXpsOptions(nullptr).render);
}

TEST(OutputOptions, OnlyThoseForSvgPassOverAWrongKind) {
    SDF::ObjSet objects;
    SDF::Obj* record = objects.CreateDict();
    record->PutNumber("NOTHUMBS", 1);
    EXPECT_TRUE(ReadSvgOptions(record).thumbnails);
    EXPECT_FAILS(ReadXpsOptions(record), "GetBool() can't be invoked on Obj of this type.");
}

}  // namespace
}  // namespace vnx::PDF::convert_detail
