#include "tavolin/brushes/tracker_palette.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/theme.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/brush_tracker.h"
#include "tavolin/brushes/variant_menu.h"
#include "tavolin/interface/icons.h"
#include "tavolin/interface/list_menu.h"
#include "tavolin/interface/number_scale.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/panel.h"
#include "tavolin/interface/scroll_bar_item.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>

namespace
{

constexpr char list_name[] = "main", source_name[] = "brush-tracker-source";
constexpr int margin = 8, height = 132, least_height = 70, lock_size = 14, inset = 3;

std::wstring tracker_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Tracker Palette", key);
}

BLTrackerBuddy& tracker()
{
    return *get_tracker_buddy(list_name);
}

DataBinding::DataSource<int16_t>& view_source()
{
    // As long as the program: sources end with their registry.
    static auto* const source =
        new DataBinding::DataSource<int16_t>("tracker-view", int16_t(TrackerView::Thumbnails), true);
    return *source;
}

const BLTrackerItem* selected = nullptr; // only compared
int first_row = 0;

int selected_index() // 0: none
{
    for (int index = 1; index <= int(tracker().Count()); ++index)
        if (tracker().Item(index) == selected)
            return index;
    return 0;
}

// How the items stand in a list of some width.
struct Grid {
    explicit Grid(const RECT& place) : place(place)
    {
        const int width = place.right - place.left;
        if (tracker_view_mode() == TrackerView::Thumbnails) {
            columns = std::max(1, width / theme::scaled(36));
            row_height = cell_width = theme::scaled(36);
        } else {
            row_height = theme::scaled(28);
            cell_width = width;
        }
    }

    int Rows() const { return (int(tracker().Count()) + columns - 1) / columns; }
    int RowsSeen() const { return std::max(1, (place.bottom - place.top) / row_height); }
    int LastFirstRow() const { return std::max(0, Rows() - RowsSeen()); }
    int FirstRow() const { return std::clamp(first_row, 0, LastFirstRow()); }

    RECT CellOf(int index) const // from 1
    {
        const int row = (index - 1) / columns - FirstRow(), column = (index - 1) % columns;
        const int left = place.left + column * cell_width, top = place.top + row * row_height;
        return {left, top, left + cell_width, top + row_height};
    }
    int ItemAt(Point point) const // 0: none
    {
        const int row = (point.v - place.top) / row_height + FirstRow(), column = (point.h - place.left) / cell_width;
        const int index = row * columns + column + 1;
        return column < columns && index <= int(tracker().Count()) ? index : 0;
    }

    const RECT place;
    int columns = 1;
    int row_height, cell_width;
};

RECT shrunk(const RECT& place, int by)
{
    return {place.left + by, place.top + by, place.right - by, place.bottom - by};
}

void draw_picture(Graphics& graphics, BLTrackerItem& item, const RECT& place)
{
    const BrushImage& image = item.Picture(place.right - place.left, place.bottom - place.top);
    std::vector<uint32_t> pixels = image.pixels;
    for (uint32_t& pixel : pixels)
        pixel |= 0xFF000000;
    if (!pixels.empty())
        graphics.CopyPixels(place.left, place.top, image.width, image.height, pixels.data(), image.width);
}

// Pictures alone do not tell sizes that are too large for them.
std::wstring label_of(const BLTrackerItem& item)
{
    return utf8_to_w(item.label) + L"  " + number_text(2 * item.variant.radius, NumberForm::Number) + L"  " +
           number_text(item.variant.opacity, NumberForm::Percent);
}

void draw_item(Graphics& graphics, BLTrackerItem& item, const RECT& cell, bool is_selected)
{
    if (is_selected)
        graphics.FillRect(cell, theme::accent);
    const RECT inside = shrunk(cell, theme::scaled(inset));
    if (tracker_view_mode() == TrackerView::Strokes) {
        draw_picture(graphics, item, inside);
    } else {
        const int side = inside.bottom - inside.top;
        draw_picture(graphics, item, {inside.left, inside.top, inside.left + side, inside.bottom});
        if (tracker_view_mode() == TrackerView::List) {
            const int left = inside.left + side + theme::scaled(margin);
            graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
            graphics.DrawString(
                label_of(item),
                {float(left), float(cell.top), float(inside.right - left), float(cell.bottom - cell.top)},
                is_selected ? theme::accent_text : theme::text, {Align::Near, Align::Centre, false, true, false});
        }
    }
    if (item.locked) {
        const bool on_accent = is_selected && tracker_view_mode() != TrackerView::Thumbnails;
        const int size = theme::scaled(lock_size);
        draw_icon(graphics, "Locked", {cell.right - size, cell.bottom - size, cell.right, cell.bottom},
                  on_accent ? IconLook::OnAccent : IconLook::Plain);
    }
}

class TrackerList : public CPalettedBuddy
{
public:
    void Draw(Graphics& graphics, const RECT& place) override
    {
        graphics.FillRect(place, theme::field);
        const Grid grid(place);
        const int chosen = selected_index();
        for (int index = 1; index <= int(tracker().Count()); ++index) {
            const RECT cell = grid.CellOf(index);
            if (cell.bottom > place.top && cell.top < place.bottom)
                draw_item(graphics, *tracker().Item(index), cell, index == chosen);
        }
        graphics.FrameRect(place, theme::border);
    }

    void Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw) override
    {
        const int index = Grid(place).ItemAt(event.where);
        selected = tracker().Item(index);
        if (tracker().Select(index))
            take_up_brush();
        redraw();
    }

    bool OpenMenu(Point point, const RECT& place, const std::function<void()>& redraw) override
    {
        constexpr const char* menu[] = {"MenuTrackerPal|Clear_Selected", nullptr, "MenuTrackerPal|Lock_Variant",
                                        "MenuTrackerPal|Save_Variant"};
        selected = tracker().Item(Grid(place).ItemAt(point));
        redraw();
        run_list_menu(menu, point);
        return true;
    }

    void Scroll(int rows, const RECT& place) override
    {
        first_row = std::clamp(Grid(place).FirstRow() + rows, 0, Grid(place).LastFirstRow());
        RedrawObjects(objects::brush_tracker, true);
    }

    std::wstring HelpText() const override { return tracker_text(L"List"); }
    std::wstring HelpTextAt(Point point, const RECT& place) const override
    {
        const BLTrackerItem* const item = tracker().Item(Grid(place).ItemAt(point));
        return item ? label_of(*item) : HelpText();
    }
};

class TrackerScrollBar : public ScrollBarItem
{
public:
    explicit TrackerScrollBar(const PaletteItem& list) : ScrollBarItem(objects::brush_tracker), m_list(list) {}

protected:
    Range GetRange() const override
    {
        const Grid grid(m_list.Place());
        return {grid.Rows(), grid.RowsSeen(), grid.FirstRow()};
    }
    void MoveTo(int row) override
    {
        first_row = row;
        RedrawObjects(objects::brush_tracker, true);
    }

private:
    const PaletteItem& m_list;
};

} // namespace

TrackerPalette::TrackerPalette()
    : m_list(Add(std::make_unique<PanelItem>(objects::brush_tracker, std::make_unique<TrackerList>()))),
      m_scroll_bar(Add(std::make_unique<TrackerScrollBar>(*m_list)))
{
    tracker(); // made when it is first asked for
    if (DataBinding::IDataSource* const changes = DataBinding::find_source<int32_t>(source_name))
        changes->AddListener(this, false);
}

TrackerPalette::~TrackerPalette() = default;

int TrackerPalette::HeightFor(int) const
{
    return theme::scaled(height);
}

int TrackerPalette::LeastHeight() const
{
    return theme::scaled(least_height);
}

MenuHandle TrackerPalette::Menu() const
{
    constexpr int16_t palette_kind = 228;
    return get_palette_menu(palette_kind);
}

void TrackerPalette::Layout(int width, int all)
{
    const int edge = theme::scaled(margin), right = width - edge;
    const int bar = theme::scaled(theme::scroll_bar_width);
    m_list->SetPlace({edge, edge, right - bar, all - edge});
    m_scroll_bar->SetPlace({right - bar, edge, right, all - edge});
}

void TrackerPalette::OnDataChanged(DataBinding::IDataSource*)
{
    if (selected_index() == 0)
        selected = nullptr; // it has gone: a new one may take its place in memory
    RedrawObjects(objects::brush_tracker, false);
}

TrackerView tracker_view_mode()
{
    const auto view = TrackerView(view_source().GetValue());
    return view == TrackerView::List || view == TrackerView::Strokes ? view : TrackerView::Thumbnails;
}

void set_tracker_view_mode(TrackerView view)
{
    view_source().SetValue(int16_t(view));
    RedrawObjects(objects::brush_tracker, true);
}

bool tracker_has_selection()
{
    return selected_index() > 0;
}

bool tracker_selection_is_locked()
{
    const BLTrackerItem* const item = tracker().Item(selected_index());
    return item && item->locked;
}

void tracker_lock_variant()
{
    tracker().Lock(selected_index(), !tracker_selection_is_locked());
}

void tracker_clear_selected()
{
    tracker().Remove(selected_index());
}

void tracker_save_variant()
{
    if (tracker().Select(selected_index()))
        save_variant_command();
}
