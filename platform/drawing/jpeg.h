#pragma once

#include "platform/drawing/bitmap.h"

std::unique_ptr<NativeBitmap> decode_jpeg(std::span<const uint8_t> bytes);
