#include "tavolin/materials/weaves_palette.h"

#include "platform/drawing/bitmap.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/text.h"
#include "tavolin/app/localization/string_table.h"
#include "tavolin/commands/command_menus.h"
#include "tavolin/interface/drop_down_list.h"
#include "tavolin/interface/palette_menu.h"
#include "tavolin/materials/weave_library.h"

#include <algorithm>

namespace
{

constexpr int16_t selector_object = 365;
constexpr int picture_side = 30, sample_width = 150;
constexpr int margin = 10, selector_height = 36, button_size = 28;

std::wstring weaves_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Weaves Palette", key);
}

std::shared_ptr<const NativeBitmap> picture_of(const Cloth& cloth, int width)
{
    auto picture = std::make_shared<NativeBitmap>(width, picture_side);
    for (int v = 0; v < picture_side; ++v) {
        uint32_t* const row = picture->Row(v);
        cloth.GetRun(v, 0, width, row);
        std::for_each_n(row, width, [](uint32_t& pixel) { pixel |= 0xFF000000; });
    }
    return picture;
}

class CWeaveSelector : public CDropDownListControl
{
public:
    CWeaveSelector() : CDropDownListControl(selector_object) {}
    std::wstring HelpText() const override { return weaves_text(L"Weave"); }

protected:
    CellInfo CurrentCell() const override
    {
        if (m_current.name != current_weave())
            m_current = CellOf(current_weave());
        return m_current;
    }

    std::vector<CellInfo> Cells() const override
    {
        std::vector<CellInfo> cells;
        for (const std::string& name : weave_names())
            cells.push_back(CellOf(name));
        return cells;
    }

    void SelectionChanged(const CellInfo& chosen) override { select_weave(chosen.name); }

private:
    static CellInfo CellOf(const std::string& name)
    {
        CellInfo cell = {name, utf8_to_wide(name), nullptr, nullptr};
        const std::optional<WeavingDraft> draft = load_weaving_draft(name);
        if (const std::optional<Cloth> cloth = draft ? Cloth::Weave(*draft) : std::nullopt) {
            cell.picture = picture_of(*cloth, picture_side);
            cell.sample = picture_of(*cloth, sample_width);
        }
        return cell;
    }

    mutable CellInfo m_current; // drawn often
};

} // namespace

std::unique_ptr<PaletteItem> make_weave_selector()
{
    return std::make_unique<CWeaveSelector>();
}

WeavesPalette::WeavesPalette()
    : selector(Add(make_weave_selector())), menu_button(Add(std::make_unique<PaletteMenuButton>(weaves_text(L"Menu"))))
{
}

int WeavesPalette::Height()
{
    return theme::scaled(2 * margin + selector_height);
}

MenuHandle WeavesPalette::Menu() const
{
    constexpr int16_t palette_kind = 22;
    return get_palette_menu(palette_kind);
}

void WeavesPalette::Layout(int width, int)
{
    const int edge = theme::scaled(margin), button = theme::scaled(button_size);
    const int bottom = edge + theme::scaled(selector_height), right = width - edge;
    selector->SetPlace({edge, edge, right - button - edge, bottom});
    menu_button->SetPlace({right - button, edge, right, bottom});
}
