#include "tavolin/palettes/brush_selector_bar.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/drop_down_list.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/palette_menu.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/materials/paper_selector.h"
#include "tavolin/painting/brush_values.h"
#include "tavolin/palettes/property_bar.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>
#include <cmath>
#include <cwchar>

namespace
{

enum BarObject : int16_t { kOpacity = 75, kSize = 80, kCategory = 134, kVariant = 353, kMenu = 366 };

constexpr int bar_height = 44, margin = 4, gap = 12;
constexpr int category_width = 190, variant_width = 220, menu_width = 28, slider_width = 160, paper_width = 200;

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
        : CDropDownListControl(object_id), view(setting, int32_t(CellView::Everything), true)
    {
    }

    CellView View() const override
    {
        return CellView(std::clamp(view.GetValue(), int32_t(CellView::Names), int32_t(CellView::Everything)));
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
            view.SetValue(chosen);
        return true;
    }

private:
    DataBinding::DataSource<int32_t> view;
};

class CBrushCategorySelector : public BrushList
{
public:
    CBrushCategorySelector() : BrushList(kCategory, "brush-category-view") {}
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
};

class CVariantSelector : public BrushList
{
public:
    CVariantSelector() : BrushList(kVariant, "brush-variant-view") {}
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

private:
    static CellInfo CellOf(const BrushListItem& item)
    {
        const BrushName brush = {current_brush().library, current_brush().category, item.name};
        return {item.name, TNxStringUTF8(item.label).GetWide(),
                brush_picture(variant_preview(brush, VariantFile::DabPreview)),
                brush_picture(variant_preview(brush, VariantFile::StrokePreview))};
    }
};

// Moves through sizes by factors: small ones need finer steps.
class SizeSlider : public SliderItem
{
public:
    SizeSlider() : SliderItem(bar_text(L"Size"), kSize) {}

protected:
    float Position() const override { return std::log(std::max(brush_radius(), least) / least) / Range(); }
    std::wstring ValueText() const override
    {
        const float diameter = 2 * brush_radius();
        wchar_t text[32];
        std::swprintf(text, std::size(text), diameter < 10 ? L"%.1f" : L"%.0f", double(diameter));
        return text;
    }
    void MoveTo(float position) override { set_brush_radius(least * std::exp(position * Range())); }
    void Finish() override { commit_brush_radius(); }

private:
    static constexpr float least = 0.5f, greatest = 500;
    static float Range() { return std::log(greatest / least); }
};

class OpacitySlider : public SliderItem
{
public:
    OpacitySlider() : SliderItem(bar_text(L"Opacity"), kOpacity) {}

protected:
    float Position() const override { return brush_opacity(); }
    std::wstring ValueText() const override { return std::to_wstring(std::lround(brush_opacity() * 100)) + L"%"; }
    void MoveTo(float position) override { set_brush_opacity(std::round(position * 100) / 100); }
    void Finish() override { commit_brush_opacity(); }
};

BrushSelectorBar* bar = nullptr;

} // namespace

int16_t show_property_section(int16_t section)
{
    RedrawObjects(kOpacity, false); // some tools bring a brush of their own
    return bar ? bar->ShowSection(section) : 0;
}

BrushSelectorBar::BrushSelectorBar()
    : category(Add(std::make_unique<CBrushCategorySelector>())),
      variant(Add(std::make_unique<CVariantSelector>())),
      menu(Add(std::make_unique<PaletteMenuButton>(bar_text(L"Menu"), kMenu))),
      size(Add(std::make_unique<SizeSlider>())),
      opacity(Add(std::make_unique<OpacitySlider>())),
      paper(Add(make_paper_selector())),
      listener(listen_to_brush_selection([] {
          for (const int16_t object : {kCategory, kVariant, kSize, kOpacity})
              RedrawObjects(object, false);
      }))
{
    for (PropertyItem& made : make_property_items())
        options.push_back({Add(std::move(made.item)), made.width, std::move(made.sections)});
    bar = this;
}

BrushSelectorBar::~BrushSelectorBar()
{
    bar = nullptr;
    stop_listening_to_brush_selection(listener);
}

int BrushSelectorBar::Height()
{
    return theme::scaled(bar_height);
}

MenuHandle BrushSelectorBar::Menu() const
{
    return find_menu_item("MenuPalettes|Brush_Palette").menu;
}

int16_t BrushSelectorBar::ShowSection(int16_t wanted)
{
    const int16_t before = std::exchange(section, wanted);
    if (before != wanted)
        Rearrange();
    return before;
}

void BrushSelectorBar::Layout(int, int height)
{
    const int edge = theme::scaled(margin);
    int left = theme::scaled(gap) / 2;
    const auto place = [&](PaletteItem* item, int width, int space, bool shown = true) {
        item->SetShown(shown);
        item->SetPlace(shown ? RECT{left, edge, left + theme::scaled(width), height - edge} : RECT{});
        if (shown)
            left += theme::scaled(width) + theme::scaled(space);
    };
    const bool of_brush = shows_brush_controls(section);
    place(category, category_width, gap / 2);
    place(variant, variant_width, gap / 2);
    place(menu, menu_width, gap);
    place(size, slider_width, 2 * gap, of_brush);
    place(opacity, slider_width, 2 * gap, of_brush);
    place(paper, paper_width, 2 * gap, of_brush);
    for (const Option& option : options)
        place(option.item, option.width, 2 * gap,
              std::ranges::find(option.sections, PropertySection(section)) != option.sections.end());
}
