#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>

struct TNxPlatformUtilities {
    // Ticks of 16 milliseconds, 28 bits wide.
    static uint32_t TickCount();

    // Opens web and mail addresses and the program's own pages, nothing else; kNxCannotOpen when it did not.
    static int32_t OpenURLInBrowser(const TNxStringUTF8& url);
};
