#include "tavolin/palettes/palette_title.h"

#include "platform/drawing/control_parts.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/interface/palette_menu.h"

#include <algorithm>

namespace
{

constexpr int arrow_size = 16;

std::wstring title_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Palette Titles", key);
}

} // namespace

// The name, behind an arrow that tells whether the palette is folded.
class PaletteTitle::NameItem : public PaletteItem
{
public:
    NameItem(const std::wstring& name, const Actions& actions) : m_name(name), m_actions(actions) {}

    std::wstring HelpText() const override { return title_text(L"Name"); }

    void Draw(Graphics& graphics) override
    {
        const RECT& place = Place();
        const RECT arrow = {place.left, place.top, ArrowEnd(), place.bottom};
        draw_arrow(graphics, arrow, folded ? Direction::Right : Direction::Down, theme::text);
        graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
        graphics.DrawString(
            m_name,
            {float(arrow.right), float(place.top), float(place.right - arrow.right), float(place.bottom - place.top)},
            theme::text, {Align::Near, Align::Centre, false, true, false});
    }

    void Click(const EventRecord& event) override
    {
        const bool again = is_double_click(std::exchange(m_last_press, event), event);
        if (event.where.h < ArrowEnd() || again) {
            m_last_press = {};
            if (event.message != kTipBounced)
                m_actions.fold();
        } else {
            m_actions.drag(event);
        }
    }

    bool folded = false;

private:
    int ArrowEnd() const { return Place().left + theme::scaled(arrow_size); }

    const std::wstring m_name;
    const Actions& m_actions;
    EventRecord m_last_press = {};
};

class PaletteTitle::CloseItem : public ButtonItem
{
public:
    explicit CloseItem(const Actions& actions)
        : ButtonItem("", title_text(L"Close"), [&actions](const EventRecord&) { actions.close(); })
    {
    }

    void Draw(Graphics& graphics) override
    {
        ButtonItem::Draw(graphics);
        draw_close_glyph(graphics, Place(), theme::text);
    }
};

class PaletteTitle::GripItem : public PaletteItem
{
public:
    explicit GripItem(const Actions& actions) : m_actions(actions) {}

    std::wstring HelpText() const override { return title_text(L"Grip"); }
    void Click(const EventRecord& event) override { m_actions.drag(event); }

    void Draw(Graphics& graphics) override
    {
        constexpr int dots = 5, step = 4, size = 2;
        const RECT& place = Place();
        const int h = (place.left + place.right) / 2, v = (place.top + place.bottom) / 2,
                  half = theme::scaled(size) / 2;
        const bool upright = place.bottom - place.top > place.right - place.left;
        for (int i = 0; i < dots; ++i) {
            const int away = theme::scaled((i - dots / 2) * step);
            const int left = h + (upright ? 0 : away) - half, top = v + (upright ? away : 0) - half;
            graphics.FillRect({left, top, left + theme::scaled(size), top + theme::scaled(size)}, theme::thumb);
        }
    }

private:
    const Actions& m_actions;
};

PaletteTitle::PaletteTitle(const PaletteDescription& palette, Actions wanted) : m_actions(std::move(wanted))
{
    WorkDuringPlayback();
    if (palette.shape != PaletteShape::Panel) {
        m_grip = Add(std::make_unique<GripItem>(m_actions));
        return;
    }
    m_name = Add(std::make_unique<NameItem>(palette.title, m_actions));
    m_menu_button = Add(std::make_unique<PaletteMenuButton>(palette.menu_help));
    m_close_button = Add(std::make_unique<CloseItem>(m_actions));
}

void PaletteTitle::ShowFolded(bool folded)
{
    if (m_name && std::exchange(m_name->folded, folded) != folded)
        m_name->Redraw(false);
}

int PaletteTitle::HeightFor(int) const
{
    return theme::scaled(theme::caption_height);
}

void PaletteTitle::Layout(int width, int height)
{
    if (m_grip) {
        m_grip->SetPlace({0, 0, width, height});
        return;
    }
    int right = width - 1;
    m_menu_button->SetShown(m_actions.menu() != nullptr);
    for (PaletteItem* const button : {m_close_button, m_menu_button})
        if (button->IsShown()) {
            button->SetPlace({right - height, 0, right, height});
            right -= height;
        }
    m_name->SetPlace({theme::scaled(2), 0, std::max(right, 0), height});
}

void PaletteTitle::DrawGround(Graphics& graphics, int width, int height)
{
    graphics.FillRect({0, 0, width, height}, theme::caption);
    graphics.FrameRect({0, 0, width, height}, theme::soft_border);
}
