#pragma once

#include <cstring>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "Common/ColorPt.h"
#include "Common/Export.h"
#include "Common/UString.h"
#include "DotNet/Owners.h"
#include "PDF/Date.h"
#include "PDF/Font/Font.h"
#include "PDF/QuadPoint.h"
#include "SDF/NameText.h"

/// How the arguments and results of a call from C# travel. The exported functions are written from the tables in
/// Members.
namespace vnx::DotNet {

/// Why a call failed; the same as `Failure` in C#. It belongs to the thread, and is good until its next failure.
struct Failure {
    const char* message;  ///< this and the next in UTF-8
    const char* text;     ///< with the place, for developers
    int64_t code;
    void* thrown;  ///< what the host's own callback threw, or null
};

/// Of the exception at hand.
VNX_API const Failure* DescribeFailure() noexcept;

/// C++ exceptions would end the process if they got into the other runtime.
template <class Work>
const Failure* Run(Work&& work) noexcept {
    try {
        const CallScope scope;
        work();
        return nullptr;
    } catch (...) {
        return DescribeFailure();
    }
}

/// A list or text for C#; it belongs to the thread, and is good until its next call.
struct Data {
    const void* data = nullptr;
    int64_t size = 0;
};

VNX_API void KeepForThread(std::shared_ptr<const void> values);

template <class Values>
Data Lend(Values values) {
    const auto kept = std::make_shared<const Values>(std::move(values));
    KeepForThread(kept);
    return {kept->data(), static_cast<int64_t>(kept->size())};
}
template <class Value>
Data Lend(std::span<Value> values) {
    return Lend(std::vector<std::remove_const_t<Value>>(values.begin(), values.end()));
}
inline Data Lend(Data data) { return data; }
/// Memory of an object, which stays until C# has copied that and says so, or else until the thread's next call.
inline Data LendMemory(const void* data, int64_t size) {
    CallScope::KeepObjects();
    return {data, size};
}
inline Data Lend(const UString& text) { return Lend(text.ConvertToWString()); }
inline Data LendText(const UString& text) { return Lend(text); }
Data LendText(std::string_view bytes) = delete;  ///< that is `LendName`
inline Data LendName(std::string_view name) { return Lend(SDF::NameToText(name)); }

inline UString GetText(const char16_t* units, int length) { return units ? UString(units, length) : UString(); }

template <class T>
std::span<T> GetSpan(T* values, int64_t size) {
    return {values, values ? static_cast<size_t>(size) : 0};
}

// Points, rectangles and matrices are so many numbers.

template <class T, size_t... i>
T MakeOfNumbers(const double* values, std::index_sequence<i...>) {
    return T{values[i]...};
}
template <class T, size_t count>
std::optional<T> GetNumbers(const double* values) {
    if (!values)
        return std::nullopt;
    return MakeOfNumbers<T>(values, std::make_index_sequence<count>());
}
template <>
inline std::optional<PDF::Date> GetNumbers<PDF::Date, 9>(const double* values) {
    if (!values)
        return std::nullopt;
    const auto at = [values](int i) { return static_cast<uint8_t>(values[i]); };
    PDF::Date date(static_cast<uint16_t>(values[0]), at(1), at(2), at(3), at(4), at(5));
    date.UT = static_cast<char>(at(6));
    date.UT_hour = at(7);
    date.UT_minutes = at(8);
    return date;
}
template <>
inline std::optional<PDF::QuadPoint> GetNumbers<PDF::QuadPoint, 8>(const double* values) {
    if (!values)
        return std::nullopt;
    const auto at = [values](int i) { return Point{values[2 * i], values[2 * i + 1]}; };
    return PDF::QuadPoint(at(0), at(1), at(2), at(3));
}
inline void PutNumbers(double* out, const PDF::QuadPoint& quad) {
    for (const Point& point : {quad.p1, quad.p2, quad.p3, quad.p4}) {
        *out++ = point.x;
        *out++ = point.y;
    }
}
inline void PutNumbers(double* out, const PDF::Date& date) {
    for (const int value : {int{date.year}, int{date.month}, int{date.day}, int{date.hour}, int{date.minute},
                            int{date.second}, int{date.UT}, int{date.UT_hour}, int{date.UT_minutes}})
        *out++ = value;
}
inline void PutNumbers(double* out, const CommonRect& rect) { rect.Get(out[0], out[1], out[2], out[3]); }
inline void PutNumbers(double* out, const Point& point) { out[0] = point.x, out[1] = point.y; }
/// In C#, colours always have room for the most components.
template <>
inline std::optional<PDF::ColorPt> GetNumbers<PDF::ColorPt, 32>(const double* values) {
    if (!values)
        return std::nullopt;
    int count = 32;
    while (count > 4 && values[count - 1] == 0)
        --count;
    PDF::ColorPt color;
    color.SetColorantNum(count);
    std::memcpy(color.Data(), values, count * sizeof *values);
    return color;
}
inline void PutNumbers(double* out, const PDF::ColorPt& color) {
    std::memcpy(out, color.Data(), std::min(color.GetColorantNum(), 32) * sizeof *out);
}
inline void PutNumbers(double* out, const Common::Matrix2D& m) {
    const double values[] = {m.m_a, m.m_b, m.m_c, m.m_d, m.m_h, m.m_v};
    std::memcpy(out, values, sizeof values);
}

// Objects

/// A native object at its own address.
template <class T>
T* GetPointer(const Ref& ref) {
    Check(ref);
    return static_cast<T*>(ref.parts[0]);
}
/// Null for a null of C#'s.
template <class T>
T* FindPointer(const Ref& ref) {
    return ref.token ? GetPointer<T>(ref) : nullptr;
}
/// A handle over an object of the document, such as a page.
template <class T>
T GetView(const Ref& ref) {
    return T(GetPointer<SDF::Obj>(ref));
}
template <class T>
Ref GiveView(const T& view, const Ref& origin) {
    return GetObjRef(view.GetSDFObj(), origin);
}
/// A new font also goes by its handle: a save leaves its object only the letters that were written so far.
template <>
VNX_API PDF::Font GetView<PDF::Font>(const Ref& ref);
VNX_API Ref GiveView(const PDF::Font& font, const Ref& origin);

/// A small handle that is nothing but pointers.
template <class T>
T GetBits(const Ref& ref) {
    static_assert(std::is_trivially_copyable_v<T> && sizeof(T) <= sizeof ref.parts);
    T value{};
    if (ref.token) {
        Check(ref);
        std::memcpy(static_cast<void*>(&value), ref.parts, sizeof value);
    }
    return value;
}

template <class T>
Ref GiveBits(const T& value, const Ref& tool) {
    static_assert(std::is_trivially_copyable_v<T> && sizeof(T) <= sizeof tool.parts);
    Ref ref = GetResults(tool);
    std::memcpy(ref.parts, static_cast<const void*>(&value), sizeof value);
    return ref;
}
/// For what its tool uses again: an element, say.
inline Ref GivePointer(const void* object, const Ref& maker) {
    Ref ref = GetResults(maker);
    ref.parts[0] = const_cast<void*>(object);
    return ref;
}

/// For what goes with the document that it is in, though a tool has found it: an element's tag, say.
template <class T>
Ref GiveCopy(T value, const Ref& maker) {
    const Ref object = GetObjRef(value.GetSDFObj(), maker);
    return KeepIn(object, std::make_unique<Copy<T>>(std::move(value)));
}

/// For what lives as long as its document.
template <class T>
Ref GetInner(T& object, const Ref& document) {
    return {document.token, document.stamp, {&object}};
}

}  // namespace vnx::DotNet
