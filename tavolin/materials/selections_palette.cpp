#include "tavolin/materials/selections_palette.h"

#include "platform/drawing/bitmap.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/drop_frame.h"
#include "tavolin/document/frisket.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/drop_down_list.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/materials/path_library.h"
#include "tavolin/upcalls/command_menus.h"

#include <algorithm>

namespace
{

constexpr int margin = 10, selector_height = 36, button_size = 28;

const SelectionsPalette* open_palette = nullptr;

std::wstring palette_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Selections Palette", key);
}

DataBinding::DataSource<int32_t>& list_view()
{
    static DataBinding::DataSource<int32_t> view("selections-palette-view", int32_t(CellView::Everything), true);
    return view;
}

std::shared_ptr<const NativeBitmap> picture_of(const std::string& name)
{
    frisket_list paths;
    if (!load_library_path(name, paths))
        return nullptr;
    return path_picture(paths);
}

class PathSelector : public CDropDownListControl
{
public:
    PathSelector() : CDropDownListControl(objects::selection_list) {}
    std::wstring HelpText() const override { return palette_text(L"Selection"); }

protected:
    CellInfo CurrentCell() const override
    {
        const std::string& last = last_library_path();
        if (last.empty())
            return {{}, palette_text(L"Empty"), nullptr, nullptr};
        if (m_current.name != last)
            m_current = CellOf(last);
        return m_current;
    }
    std::vector<CellInfo> Cells() const override
    {
        std::vector<CellInfo> cells;
        for (const std::string& name : library_path_names())
            cells.push_back(CellOf(name));
        return cells;
    }
    void SelectionChanged(const CellInfo& chosen) override { choose_library_path(chosen.name); }
    bool ActsAgain() const override { return true; }
    CellView View() const override { return CellView(list_view().GetValue()); }

private:
    static CellInfo CellOf(const std::string& name) { return {name, utf8_to_wide(name), picture_of(name), nullptr}; }

    mutable CellInfo m_current; // drawn often
};

} // namespace

SelectionsPalette::SelectionsPalette()
    : m_selector(Add(std::make_unique<PathSelector>())),
      m_save_button(Add(std::make_unique<ButtonItem>("NewLayer", palette_text(L"Save"),
                                                     [](const EventRecord&) { save_paths_to_library(); })))
{
    RestDuringDialogs();
    open_palette = this;
}

SelectionsPalette::~SelectionsPalette()
{
    open_palette = nullptr;
}

int SelectionsPalette::HeightFor(int) const
{
    return theme::scaled(2 * margin + selector_height);
}

MenuHandle SelectionsPalette::Menu() const
{
    constexpr int16_t palette_kind = 226;
    return get_palette_menu(palette_kind);
}

void SelectionsPalette::Layout(int width, int)
{
    const int edge = theme::scaled(margin), button = theme::scaled(button_size);
    const int bottom = edge + theme::scaled(selector_height), right = width - edge;
    m_selector->SetPlace({edge, edge, right - button - edge, bottom});
    m_save_button->SetPlace({right - button, edge, right, bottom});
}

bool paths_are_thumbnails()
{
    return list_view().GetValue() == int32_t(CellView::Pictures);
}

void show_paths_as_thumbnails(bool thumbnails)
{
    list_view().SetValue(int32_t(thumbnails ? CellView::Pictures : CellView::Everything));
}

bool selections_palette_contains(Point screen_point)
{
    if (!open_palette || !open_palette->IsShown())
        return false;
    WindowPtr below = nullptr;
    MacFindWindow(screen_point, &below);
    return below == open_palette->Window();
}

void draw_list_drop_frame()
{
    if (open_palette)
        invert_drop_frame(open_palette->Window(), toolbox_rect(open_palette->ListPlace()));
}
