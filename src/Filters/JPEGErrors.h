#pragma once

#include <jerror.h>
#include <jpeglib.h>

#include <cstdio>  // jpeglib.h needs it first

#include "Filters/JumpGuard.h"

namespace vnx::Filters {

/// The error manager of one libjpeg object: silent, and failing through its guard.
struct JPEGErrors : jpeg_error_mgr {
    JPEGErrors() {
        jpeg_std_error(this);
        emit_message = [](j_common_ptr info, int level) {
            auto* const self = static_cast<JPEGErrors*>(info->err);
            const bool is_warning = level < 0;  // others tell of bytes too many, and the like
            self->is_damaged |=
                is_warning && (self->msg_code == JWRN_HIT_MARKER || self->msg_code == JWRN_HUFF_BAD_CODE ||
                               self->msg_code == JWRN_MUST_RESYNC);
        };
        output_message = [](j_common_ptr) {};
        error_exit = [](j_common_ptr info) {
            auto* const self = static_cast<JPEGErrors*>(info->err);
            self->format_message(info, self->message);
            self->guard.Fail();
        };
    }

    JumpGuard guard;
    char message[JMSG_LENGTH_MAX] = "";
    bool is_damaged = false;  ///< pixels were made up
};

}  // namespace vnx::Filters
