#pragma once

#include <functional>
#include <vector>

#include "PDF/Field.h"

namespace vnx::PDF {

/// One text for each option, also for damaged ones: positions count them all.
std::vector<UString> ListOptions(const Field& field);

/// The positions of the options that a choice field's value names. Text that somebody has typed is none of them.
std::vector<int> GetChosenOptions(const Field& field);
void SetChosenOptions(Field& field, const std::vector<int>& positions);

/// Changes the list of options, and keeps what is chosen. Nothing else would: the value names options, and /I counts
/// them.
void EditOptions(Field& field, const std::function<void(Field&)>& edit);

}  // namespace vnx::PDF
