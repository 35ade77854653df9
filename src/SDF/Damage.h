#pragma once

#include "Common/Exception.h"

namespace vnx::SDF {

/// Runs work that reads a file, and answers false if the file turns out to be damaged. A failing disk and exhausted
/// memory say nothing about the file, so those exceptions pass.
template <class Work>
bool SurviveDamage(Work&& work) {
    try {
        work();
        return true;
    } catch (const Common::IOException&) {
        throw;
    } catch (const Common::BadAllocException&) {
        throw;
    } catch (const Common::Exception&) {
        return false;
    }
}

}  // namespace vnx::SDF
