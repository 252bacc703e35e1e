#include "tavolin/brushes/captured_dab.h"

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/paths.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/painting/engine_state.h"

namespace
{

constexpr int greatest_side = 0x7FFF;

uint8_t grey(uint32_t pixel)
{
    return uint8_t(((pixel >> 16 & 0xFF) + (pixel >> 8 & 0xFF) + (pixel & 0xFF) + 1) / 3);
}

} // namespace

const uint8_t* captured_dab_in_use()
{
    const std::vector<uint8_t>& pixels = engine_state().captured_dab.pixels;
    return current_variant().dab_type == DabType::Captured && !pixels.empty() ? pixels.data() : nullptr;
}

void load_current_dab_image()
{
    CapturedDab& dab = engine_state().captured_dab;
    dab = {};
    const std::filesystem::path path = find_variant_file(current_brush(), VariantFile::CapturedDab);
    if (path.empty())
        return;
    const std::unique_ptr<NativeBitmap> image = load_bitmap(to_wide(path));
    if (!image || image->Empty() || image->Width() > greatest_side || image->Height() > greatest_side)
        return;
    dab.height = int16_t(image->Height());
    dab.width = int16_t(image->Width());
    for (int v = 0; v < dab.height; ++v)
        std::transform(image->Row(v), image->Row(v) + dab.width, std::back_inserter(dab.pixels), grey);
}
