#include "Markup/LinkTarget.h"

#include <algorithm>

#include "Common/Ascii.h"
#include "Common/LinkAddress.h"
#include "Common/UString.h"
#include "PDF/Text/FindAddresses.h"

namespace vnx::pdf2html {
namespace {

constexpr std::string_view mail_scheme = "mailto:";

UString DecodePercent(std::string_view text) { return {Common::DecodeAddress(text), UString::e_bytes_sized}; }

/// "tel:+49...", as against "example.com:8080".
bool HasScheme(std::string_view address) {
    const size_t colon = address.find(':');
    return colon != address.npos && colon > 0 && std::ranges::all_of(address.substr(0, colon), Ascii::IsLetter) &&
           !(colon + 1 < address.size() && Ascii::IsDigit(address[colon + 1]));
}

}  // namespace

std::string CompleteLinkAddress(const std::string& address) {
    const std::string_view view = address;
    if (Ascii::EqualsIgnoringCase(view.substr(0, mail_scheme.size()), mail_scheme)) {
        const std::string_view rest = view.substr(mail_scheme.size());
        return PDF::IsMailAddress(DecodePercent(rest.substr(0, rest.find('?'))).View()) ? address : "";
    }
    if (view.find("://") != view.npos || HasScheme(view))
        return Common::IsSafeLinkAddress(view) ? address : "";
    if (PDF::IsMailAddress(DecodePercent(view).View()))
        return std::string(mail_scheme) + address;
    return view.empty() ? "" : "http://" + address;
}

}  // namespace vnx::pdf2html
