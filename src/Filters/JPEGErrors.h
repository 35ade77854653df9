#pragma once

#include <jpeglib.h>

#include <cstdio>  // jpeglib.h needs it first

#include "Filters/JumpGuard.h"

namespace vnx::Filters {

/// The error manager of one libjpeg object: silent, and failing through its guard.
struct JPEGErrors : jpeg_error_mgr {
    JPEGErrors() {
        jpeg_std_error(this);
        emit_message = [](j_common_ptr, int) {};
        output_message = [](j_common_ptr) {};
        error_exit = [](j_common_ptr info) {
            auto* const self = static_cast<JPEGErrors*>(info->err);
            self->format_message(info, self->message);
            self->guard.Fail();
        };
    }

    JumpGuard guard;
    char message[JMSG_LENGTH_MAX] = "";
};

}  // namespace vnx::Filters
