#include "platform/drawing/bitmap.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "tavolin/brushes/control_items.h"
#include "tavolin/brushes/dab_preview.h"
#include "tavolin/interface/object_ids.h"

namespace
{

class DabPreview : public PaletteItem
{
public:
    DabPreview() : PaletteItem(objects::brush_dab_preview) {}

    void Draw(Graphics& graphics) override
    {
        const int margin = theme::scaled(4), side = int(Place().bottom - Place().top) - 2 * margin;
        if (side <= 0)
            return;
        std::vector<uint32_t> pixels(size_t(side) * size_t(side));
        draw_dab_preview(pixels.data(), int16_t(side), int16_t(side));
        for (uint32_t& pixel : pixels)
            pixel |= 0xFF000000;
        const float left = float(Place().left + Place().right - side) / 2, top = float(Place().top + margin);
        graphics.DrawBitmap(*bitmap_from_straight(side, side, pixels.data(), side), left, top);
        graphics.StrokePath(Path().Rectangle({left, top, float(side), float(side)}), {theme::border, 1, false, {}});
    }

    void Click(const EventRecord& event) override
    {
        if (event.message != kTipBounced)
            cycle_dab_preview_mode();
    }
};

} // namespace

std::unique_ptr<PaletteItem> make_dab_preview()
{
    return std::make_unique<DabPreview>();
}
