#pragma once

#include <optional>
#include <span>

#include "PDFCtrlWX/Dialogs/Fields/WidgetDialogData.h"

namespace vnx::PDF {

/// The scripts that format, check and calculate a field's value. None: there is no such action.
struct FieldScripts {
    std::optional<wxString> format, keystroke, validation, calculation;
    bool operator==(const FieldScripts&) const = default;
};

/// A script that is one call of a standard function fills the members for that; any other is a custom one.
void ReadFieldScripts(const FieldScripts& scripts, WidgetDialogData& data);
FieldScripts MakeFieldScripts(const WidgetDialogData& data);

/// An entry of the lists that `m_date_format` and `m_time_format` count, and what it makes of an example. The last is
/// for a format that the user types.
struct ListedFormat {
    const char *format, *example;
};
std::span<const ListedFormat> GetDateFormats();
std::span<const ListedFormat> GetTimeFormats();

/// What `m_currency` counts.
struct Currency {
    const char *name, *sign;  ///< The sign with the blank that parts it from the number.
    bool is_in_front;         ///< Usually.
};
std::span<const Currency> GetCurrencies();

}  // namespace vnx::PDF
