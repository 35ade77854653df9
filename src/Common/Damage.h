#pragma once

#include <concepts>

#include "Common/Exception.h"

namespace vnx::Common {

/// Runs work that reads data, and answers false if the data turns out to be damaged; `report` learns how. A failing
/// disk, exhausted memory and what a host's callback threw say nothing about the data, so those exceptions pass.
template <std::invocable Work, std::invocable<const Exception&> Report>
bool SurviveDamage(Work&& work, Report&& report) {
    try {
        work();
        return true;
    } catch (const IOException&) {
        throw;
    } catch (const BadAllocException&) {
        throw;
    } catch (const Exception& error) {
        report(error);
        return false;
    }
}

template <std::invocable Work>
bool SurviveDamage(Work&& work) {
    return SurviveDamage(work, [](const Exception&) {});
}

}  // namespace vnx::Common
