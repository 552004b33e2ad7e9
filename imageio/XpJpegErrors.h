#pragma once

#include "XpResult.h"

#include <cstdio>

#include <jerror.h>
#include <jpeglib.h>

// On errors, libjpeg ends the program. These handlers throw a result code instead, which the reader and the
// writer catch in each of their operations. The library's message goes to stderr.
struct XpJpegErrors : jpeg_error_mgr
{
    explicit XpJpegErrors(XpResult damaged) : m_damaged(damaged)
    {
        jpeg_std_error(this);
        error_exit = [](j_common_ptr info) {
            info->err->output_message(info);
            switch (info->err->msg_code) {
            case JERR_OUT_OF_MEMORY:
                throw XpErrNoMemory;
            case JERR_BAD_PRECISION:   // more than 8 bits
            case JERR_SOF_UNSUPPORTED: // such as lossless compression
                throw XpErrImageLayout;
            default:
                throw static_cast<XpJpegErrors*>(info->err)->m_damaged;
            }
        };
    }

    template <class Operation>
    static XpResult Catch(const Operation& operation)
    {
        try {
            operation();
            return XpOK;
        } catch (XpResult error) {
            return error;
        }
    }

private:
    const XpResult m_damaged;
};
