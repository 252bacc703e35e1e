#include "tavolin/framework/widgets/palette_place.h"

#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/palettes/drawer.h"
#include "tavolin/framework/widgets/palette.h"
#include "tavolin/palettes/palette_table.h"

#include <algorithm>

namespace Framework
{

namespace
{

class LayoutPaletteContent : public PaletteContent
{
public:
    explicit LayoutPaletteContent(Palette& palette) : m_palette(palette), m_designed(palette.GetBounds()) {}

    HWND NativeWindow() const override { return m_palette.GetWindow(); }
    void SetBounds(const RECT& on_screen) override { m_palette.PlaceNativeWindow(on_screen); }
    bool IsShown() const override { return IsWindowVisible(m_palette.GetWindow()); }
    void Show(bool show) override
    {
        if (show == IsShown())
            return;
        m_palette.ShowNativeWindow(show);
        if (!show && !is_palette_shown(palette_id_of(m_palette.GetId())))
            m_palette.HideThroughBinding();
    }

    int HeightFor(int /*width*/) const override { return std::max(m_designed.height, 1); }
    int UsualWidth() const override { return std::max(m_designed.width, 0); }
    int LeastHeight() const override
    {
        return m_palette.GetWindowStyle() & Palette::Resize ? std::min(m_palette.GetNormalHeight(), HeightFor(0)) : 0;
    }

private:
    Palette& m_palette;
    const Utility::Bounds m_designed;
};

} // namespace

void join_palettes(Palette& palette)
{
    PaletteDescription description;
    description.id = palette_id_of(palette.GetId());
    description.title = palette.GetCaption();
    description.stored_name = palette.GetId() + "-shown";
    description.shown_at_first = palette.IsVisibleByDefault();
    description.make = [&palette] { return std::make_unique<LayoutPaletteContent>(palette); };
    add_palette(std::move(description));
}

void leave_palettes(Palette& palette)
{
    remove_palette(palette_id_of(palette.GetId()));
}

void show_among_palettes(Palette& palette, bool show)
{
    show_palette(palette_id_of(palette.GetId()), show);
}

RECT area_beside_docked_elements(RECT area)
{
    for (Object* element : ItemFactory::Instance().TopLevelElements()) {
        if (const auto* const drawer = dynamic_cast<Drawer*>(element))
            area.left += drawer->GetStrip();
        auto* const palette = dynamic_cast<Palette*>(element);
        if (!palette || !palette->IsShown() || !palette->GetWindow())
            continue;
        const Utility::Bounds place = palette->GetBounds();
        switch (palette->GetDock()) {
        case kDockTop:
            area.top = std::max(area.top, place.y + place.height);
            break;
        case kDockBottom:
            area.bottom = std::min(area.bottom, place.y);
            break;
        case kDockLeft:
            area.left = std::max(area.left, place.x + place.width);
            break;
        case kDockRight:
            area.right = std::min(area.right, place.x);
            break;
        default:
            break;
        }
    }
    return area;
}

} // namespace Framework
