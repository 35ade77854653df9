#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "PDF/Color/ColorSpace.h"
#include "PDF/Color/DeviceModel.h"
#include "SDF/SharedResource.h"

namespace vnx::PDF::Color {

/// What all kinds of colour space have in common. Nothing that a caller can see changes after construction.
class ColorSpaceImpl : public SDF::SharedResource {
public:
    static std::unique_ptr<ColorSpaceImpl> Create(SDF::Obj* cs_obj);

    SDF::Obj* GetSDFObj() const override { return mp_obj; }
    ColorSpace::Type GetType() const { return m_type; }
    int GetComponentNum() const { return m_component_num; }

    /// Writes GetComponentNum() values.
    virtual void InitColor(double* out_colorants) const;
    virtual void InitComponentRanges(std::vector<double>& out_decode_low, std::vector<double>& out_decode_range) const;

    /// One colour: reads GetComponentNum() values and writes Channels(target). `in` and `out` may be the same.
    virtual void Convert(DeviceModel target, const double* in, double* out) const = 0;

    /// Pixels of one byte per component, which spans the component's range (in an Indexed space: is the index).
    /// `in` and `out` may be the same unless a pixel grows.
    virtual void ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const;

    /// ConvertRow for `in_size` bytes of input.
    void Convert2Gray(const uint8_t* in, size_t in_size, uint8_t* out) const;
    void Convert2RGB(const uint8_t* in, size_t in_size, uint8_t* out) const;
    void Convert2CMYK(const uint8_t* in, size_t in_size, uint8_t* out) const;

    virtual ColorSpace GetAlternateColorSpace() const { return {}; }
    virtual ColorSpace GetBaseColorSpace() const { return {}; }
    /// A copy over another base or alternate space with as many components. Null if this kind doesn't follow defaults.
    virtual std::unique_ptr<ColorSpaceImpl> CopyOver(const ColorSpace& underlying) const;

    virtual int GetHighVal() const;
    virtual const uint8_t* GetLookupTable() const;
    /// An index above GetHighVal() leaves `out_color` as it is.
    virtual void GetBaseColor(uint8_t index, ColorPt& out_color) const;
    virtual int GetBaseCompNum() const;
    virtual Function GetTintFunction() const;
    virtual bool IsAll() const;
    virtual bool IsNone() const;

    /// Of Separation and DeviceN spaces; otherwise none.
    virtual std::span<const std::string> GetColorantNames() const { return {}; }
    /// Where Cyan, Magenta, Yellow and Black stand among the colourants, counted from 1; 0: not there.
    /// Null if none of the four is there.
    virtual const int* GetProcessColorants() const { return nullptr; }
    /// For each colourant 0 (Cyan) to 3 (Black), or -1 for a spot colour. Null if there are only spot colours.
    virtual const int* GetProcessColorantIndices() const { return nullptr; }

protected:
    ColorSpaceImpl(SDF::Obj* cs_obj, ColorSpace::Type type, int component_num)
        : mp_obj(cs_obj), m_type(type), m_component_num(component_num) {}

    /// Builds the base or alternate of a space: one that has colours, and doesn't make the chain of spaces too long.
    static ColorSpace ReadUnderlying(SDF::Obj* cs_obj);

    /// One pixel of a row, by way of Convert.
    void ConvertPixel(DeviceModel target, const uint8_t* in, uint8_t* out) const;

    /// The value that a byte of a row stands for.
    virtual double DecodeSample(int component, uint8_t sample) const;

private:
    SDF::Obj* mp_obj;
    ColorSpace::Type m_type;
    int m_component_num;
};

}  // namespace vnx::PDF::Color
