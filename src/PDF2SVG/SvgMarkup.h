#pragma once

#include <span>
#include <string>
#include <string_view>

#include "Common/CommonRect.h"
#include "Common/NumberText.h"
#include "PDF/PathData.h"

/// Pieces of SVG markup, appended to a text. Numbers that no reader accepts throw.
namespace vnx::pdf2svg {

void AppendNumber(double value, std::string& out, Common::Digits digits = Common::e_six_digits);

/// ` name="value"`. The value is written as it is.
void AppendAttribute(std::string_view name, std::string_view value, std::string& out);
void AppendAttribute(std::string_view name, double value, std::string& out);
/// Nothing for the identity.
void AppendTransform(const Common::Matrix2D& matrix, std::string& out, std::string_view name = "transform");
void AppendRect(const CommonRect& rect, std::string& out);
/// The attribute `d`. A rectangle without a width or a height gets one of `flat_rect_side`.
void AppendPath(std::span<const uint8_t> operators, std::span<const double> points, std::string& out,
                Common::Digits digits = Common::e_six_digits, double flat_rect_side = 0);

/// Within what the numbers of SVG pages can tell.
bool IsNearIdentity(const Common::Matrix2D& matrix);

}  // namespace vnx::pdf2svg
