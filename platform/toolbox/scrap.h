#pragma once

#include "platform/toolbox/types.h"

// The clipboard. It holds one set of data, in several types at once: 'utxt' is UTF-16 with a final 0, 'TEXT' 8-bit
// text without one, 'PICT' a picture. Other programs see UTF-8 text and PNG.

struct ScrapRecord {
    int32_t scrapSize;
    int16_t scrapCount; // moves whenever the contents change, also by other programs
    int16_t scrapState;
};

// Sizes, or below 0 when that failed.
int32_t ZeroScrap();
int32_t PutScrap(int32_t size, OSType type, const void* data);

// Instead of both, for a picture that takes long to make: once another program waits for it, it has to be put there.
int32_t PromiseScrapPicture();
bool ScrapPictureIsWanted();

int32_t GetScrap(Handle to_or_null, OSType type, int32_t* offset);

ScrapRecord* InfoScrap();
int32_t LoadScrap();
int32_t UnloadScrap();
