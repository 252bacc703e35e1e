#pragma once

#include "platform/toolbox/types.h"

#include <vector>

struct mask_channel;
struct picture;

// A round average whose weights fall off smoothly.
struct FalloffKernel {
    explicit FalloffKernel(Fixed radius);

    bool BuildWeights(); // false when memory runs out

    int Width() const { return right - left; }
    int Height() const { return bottom - top; }

    // The pixels under the kernel at a place of a picture, or of one of its masks.
    void GatherBlock(const picture& source, const mask_channel* mask, int v, int h, uint32_t* block) const;

    enum class Mode {
        Colour,       // weighed by coverage, the inverse of the top byte
        DirectColour, // the top byte is the coverage
        Mask,
        Transparency,
        PlainColour,
    };
    uint32_t Average(const uint32_t* block, Mode mode) const;

    int top, left, bottom, right;
    std::vector<int32_t> weights; // 16.16, row by row; their sum is 1.0
    Fixed radius;

private:
    uint32_t AverageColour(const uint32_t* block, bool direct) const;
};

// A run that may leave the picture: a pattern goes on there, others repeat their edge, clear.
void read_picture_row_wrapped(const picture& source, const mask_channel* mask, int row, int column, int count,
                              uint32_t* out);
