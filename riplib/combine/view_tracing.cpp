#include "riplib/rip.h"

namespace
{

// Two frames are averaged. Of more, the first counts half and the others come scaled by the caller.
template <int frames>
void trace(const uint32_t* const tiles[5], uint32_t* out, int source_stride, int out_stride, int sampling,
           const Rect* area)
{
    const auto half = [](uint32_t pixel) { return pixel >> 1 & 0x7F7F7F7F; };
    const int rows = (area->bottom - area->top) / sampling;
    const int columns = (area->right - area->left) / sampling;
    for (int i = 0; i < rows; i++) {
        const ptrdiff_t from = ptrdiff_t(area->top + i * sampling) * source_stride + area->left;
        uint32_t* to = out + ptrdiff_t(area->top / sampling + i) * out_stride + area->left / sampling;
        for (int j = 0; j < columns; j++) {
            const ptrdiff_t place = from + j * sampling;
            uint32_t sum = half(tiles[0][place]);
            if constexpr (frames == 2)
                sum += half(tiles[1][place]);
            else
                for (int frame = 1; frame < frames; frame++)
                    sum += tiles[frame][place];
            to[j] = sum;
        }
    }
}

} // namespace

ViewTracingProc IRIP::get_view_tracing(int frames)
{
    switch (frames) {
    case 2:
        return trace<2>;
    case 3:
        return trace<3>;
    case 4:
        return trace<4>;
    case 5:
        return trace<5>;
    }
    return nullptr;
}
