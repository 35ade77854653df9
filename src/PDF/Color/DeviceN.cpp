#include "PDF/Color/DeviceN.h"

#include <algorithm>

#include "Common/Exception.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Color {

namespace {

std::vector<std::string> ReadNames(const SDF::Obj& array) {
    VNX_CHECK(array.Size() <= ColorSpace::e_max_components, "Corrupt DeviceN ColorSpace - too many channels");
    std::vector<std::string> names;
    for (const SDF::Obj* name : array.Elements())
        names.emplace_back(name->IsName() ? name->GetNameView() : "None");
    return names;
}

}  // namespace

DeviceN::DeviceN(SDF::Obj* cs_obj) : TintSpace(cs_obj, ColorSpace::e_device_n, ReadNames(*cs_obj->GetAt(1))) {}

void DeviceN::ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const {
    const size_t in_size = GetComponentNum(), out_size = Channels(target);
    if (in_size == 0 || in_size > sizeof(uint64_t))
        return ColorSpaceImpl::ConvertRow(target, in, pixel_count, out);

    // A calculator function costs a hundred times as much as this look at recent pixels.
    constexpr int e_cache_bits = 9;
    struct {
        uint64_t key;
        uint8_t pixel[4];
        bool is_used;
    } cache[1 << e_cache_bits] = {};

    for (; pixel_count > 0; --pixel_count, in += in_size, out += out_size) {
        uint64_t key = 0;
        for (size_t i = 0; i < in_size; ++i)
            key = key << 8 | in[i];
        auto& entry = cache[key * 0x9E3779B97F4A7C15 >> (64 - e_cache_bits)];
        if (!entry.is_used || entry.key != key) {
            ConvertPixel(target, in, entry.pixel);
            entry.key = key;
            entry.is_used = true;
        }
        for (size_t i = 0; i < out_size; ++i)
            out[i] = entry.pixel[i];
    }
}

std::unique_ptr<ColorSpaceImpl> DeviceN::CopyOver(const ColorSpace& alternate) const {
    return std::make_unique<DeviceN>(*this, alternate);
}

SDF::Obj* DeviceN::FindAttribute(const char* key) const {
    return GetSDFObj()->Size() > 4 ? GetSDFObj()->GetAt(4)->FindDict(key) : nullptr;
}

SDF::Obj* DeviceN::GetColorants() const { return FindAttribute("Colorants"); }

SDF::Obj* DeviceN::GetProcessDict() const {
    SDF::Obj* process = FindAttribute("Process");
    return process && process->FindObj("ColorSpace") && process->FindObj("Components") ? process : nullptr;
}

bool DeviceN::IsProcessColorant(std::string_view name) const {
    if (GetProcessIndex(name) >= 0)
        return true;
    const SDF::Obj* process = GetProcessDict();
    const SDF::Obj* components = process ? process->FindArray("Components") : nullptr;
    return components &&
           std::ranges::any_of(components->Elements(), [&](const SDF::Obj* other) { return other->IsName(name); });
}

}  // namespace vnx::PDF::Color
