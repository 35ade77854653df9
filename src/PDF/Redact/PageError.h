#pragma once

#include <string>

#include "Common/Damage.h"

namespace vnx::PDF::Redact {

/// Where the work fails since the page is damaged, the error says which page that is.
template <class Work>
void WorkOnPage(int number, Work&& work) {
    Common::SurviveDamage(work, [number](const Common::Exception& error) {
        VNX_THROW("Page " + std::to_string(number) + " can't be redacted: " + error.GetMessage());
    });
}

}  // namespace vnx::PDF::Redact
