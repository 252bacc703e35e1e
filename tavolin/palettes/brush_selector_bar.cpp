#include "tavolin/palettes/brush_selector_bar.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/brushes/brush_command.h"
#include "tavolin/brushes/brush_folders.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/interface/drop_down_list.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/palette_menu.h"
#include "tavolin/materials/paper_selector.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>
#include <tuple>

namespace
{

constexpr int bar_height = 44, margin = 4, gap = 6;
constexpr int category_width = 194, variant_width = 168, menu_width = 28, paper_width = 130;

std::wstring bar_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Brush Selector", key);
}

std::shared_ptr<const NativeBitmap> category_picture(const std::string& category)
{
    const std::string& library = current_brush().library;
    if (const auto own = brush_picture(category_icon_file(library, category, BrushRoot::User)))
        return own;
    return brush_picture(category_icon_file(library, category, BrushRoot::Program));
}

// A list whose looks the painter chooses; they are kept for the next start.
class BrushList : public CDropDownListControl
{
protected:
    BrushList(int16_t object_id, const char* setting)
        : CDropDownListControl(object_id), m_view(setting, int32_t(CellView::Everything), true)
    {
    }

    CellView View() const override
    {
        return CellView(std::clamp(m_view.GetValue(), int32_t(CellView::Names), int32_t(CellView::Everything)));
    }

    bool OpenMenu(Point) override
    {
        constexpr int16_t menu_id = 1501;
        const MenuHandle menu = NewMenuUnicode(menu_id, L"");
        for (const wchar_t* key : {L"Names", L"Pictures", L"Everything"}) {
            append_menu_text(menu, bar_text(key));
            CheckItem(menu, CountMenuItems(menu), CountMenuItems(menu) == int16_t(View()));
        }
        MacInsertMenu(menu, -1);
        Point mouse;
        GetMouse(&mouse);
        LocalToGlobal(&mouse);
        const auto chosen = int16_t(PopUpMenuSelect(menu, mouse.v, mouse.h, 0) & 0xFFFF);
        MacDeleteMenu(menu_id);
        DisposeMenu(menu);
        if (chosen > 0)
            m_view.SetValue(chosen);
        return true;
    }

private:
    DataBinding::DataSource<int32_t> m_view;
};

class CBrushCategorySelector : public BrushList
{
public:
    CBrushCategorySelector() : BrushList(objects::brush_category, "brush-category-view") {}
    std::wstring HelpText() const override { return bar_text(L"Category"); }

protected:
    CellInfo CurrentCell() const override
    {
        const std::vector<CellInfo> cells = Cells();
        const auto found = std::ranges::find(cells, current_brush().category, &CellInfo::name);
        return found == cells.end() ? CellInfo{} : *found;
    }

    std::vector<CellInfo> Cells() const override
    {
        std::vector<CellInfo> cells;
        for (const BrushListItem& item : current_brush_categories())
            cells.push_back({item.name, TNxStringUTF8(item.label).GetWide(), category_picture(item.name), nullptr});
        return cells;
    }

    void SelectionChanged(const CellInfo& chosen) override
    {
        select_brush_variant(chosen.name);
        take_up_brush();
    }

    // The brush that was used last there.
    PaletteCommand MakeCommand(const CellInfo& cell) const override
    {
        const std::string& library = current_brush().library;
        if (cell.name == current_brush().category)
            return std::make_unique<Mivex::Daubery::Commands::CCmdSetBrush>(library, cell.name, current_brush_label(),
                                                                            current_brush().variant);
        std::string brush = read_category_data(library, cell.name);
        if (const std::vector<std::string> all = list_brush_variants(library, cell.name);
            std::ranges::count(all, brush) == 0)
            brush = all.empty() ? std::string() : all.front();
        return brush.empty() ? nullptr
                             : std::make_unique<Mivex::Daubery::Commands::CCmdSetBrush>(library, cell.name, "", brush);
    }
    CellOrder Order() const override { return {"brushlibrary", current_brush().library}; }
};

class CVariantSelector : public BrushList
{
public:
    CVariantSelector() : BrushList(objects::current_variant, "brush-variant-view") {}
    std::wstring HelpText() const override { return bar_text(L"Variant"); }

protected:
    CellInfo CurrentCell() const override { return CellOf({current_brush().variant, current_brush_label()}); }

    std::vector<CellInfo> Cells() const override
    {
        std::vector<CellInfo> cells;
        for (const BrushListItem& item : current_brush_variants())
            cells.push_back(CellOf(item));
        return cells;
    }

    void SelectionChanged(const CellInfo& chosen) override
    {
        select_brush_variant(current_brush().category, chosen.name);
        take_up_brush();
    }
    PaletteCommand MakeCommand(const CellInfo& cell) const override
    {
        return std::make_unique<Mivex::Daubery::Commands::CCmdSetBrush>(
            current_brush().library, current_brush().category, w_to_utf8(cell.label), cell.name);
    }
    CellOrder Order() const override
    {
        return {"brushcategory", make_workspace_key(current_brush().library, current_brush().category)};
    }

private:
    static CellInfo CellOf(const BrushListItem& item)
    {
        const BrushName brush = {current_brush().library, current_brush().category, item.name};
        return {item.name, TNxStringUTF8(item.label).GetWide(),
                brush_picture(variant_preview(brush, VariantFile::DabPreview)),
                brush_picture(variant_preview(brush, VariantFile::StrokePreview))};
    }
};

} // namespace

BrushSelectorBar::BrushSelectorBar()
    : m_category(Add(std::make_unique<CBrushCategorySelector>())),
      m_variant(Add(std::make_unique<CVariantSelector>())),
      m_menu(Add(std::make_unique<PaletteMenuButton>(bar_text(L"Menu"), objects::brushes_palette_menu))),
      m_paper(Add(make_paper_selector())),
      m_listener(listen_to_brush_selection([] {
          for (const int16_t object : {objects::brush_category, objects::current_variant})
              RedrawObjects(object, false);
      }))
{
}

BrushSelectorBar::~BrushSelectorBar()
{
    stop_listening_to_brush_selection(m_listener);
}

int BrushSelectorBar::HeightFor(int) const
{
    return theme::scaled(bar_height);
}

int BrushSelectorBar::WidthFor(int) const
{
    return theme::scaled(category_width + variant_width + menu_width + paper_width + 5 * gap);
}

MenuHandle BrushSelectorBar::Menu() const
{
    return find_menu_item("MenuPalettes|Brush_Palette").menu;
}

void BrushSelectorBar::Layout(int width, int height)
{
    // In a narrow window the paper loses its name first, then the lists become narrower, the wider one first.
    constexpr int pictures_width = 60;
    int missing = std::max(WidthFor(height) - width, 0);
    const int paper_loses = std::min(missing, theme::scaled(paper_width - pictures_width));
    missing -= paper_loses;
    const int category_loses = std::min(missing, (missing + theme::scaled(category_width - variant_width)) / 2);

    const int edge = theme::scaled(margin);
    int left = theme::scaled(gap);
    for (const auto& [item, wanted, lost] :
         {std::tuple{m_category, category_width, category_loses},
          std::tuple{m_variant, variant_width, missing - category_loses}, std::tuple{m_menu, menu_width, 0},
          std::tuple{m_paper, paper_width, paper_loses}}) {
        const int right = left + theme::scaled(wanted) - lost;
        item->SetPlace({left, edge, right, height - edge});
        left = right + theme::scaled(gap);
    }
}
