#pragma once

#include "Common/Exception.h"

namespace vnx::PDF {

/// Runs work that a damaged document may make fail, and tells whether it got through.
/// Failures of the system are no damage of the document: they go on up.
template <class Work>
bool Tolerate(Work&& work) {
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

}  // namespace vnx::PDF
