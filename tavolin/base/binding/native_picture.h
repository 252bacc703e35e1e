#pragma once

#include "platform/drawing/bitmap.h"

// A picture that sources hand to the interface.
class NativePicture : public NativeBitmap
{
public:
    explicit NativePicture(NativeBitmap bitmap) : NativeBitmap(std::move(bitmap)) {}
};
