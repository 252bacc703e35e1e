#include "tavolin/text/font_selector.h"

#include "nxcore/fonts/font.h"
#include "nxcore/strings/letter_case.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_list.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/text/text_fonts.h"
#include "tavolin/text/text_settings.h"

#include <algorithm>
#include <memory>
#include <optional>

namespace
{

constexpr int16_t selector_dialog = 3002;
enum SelectorItem : int16_t { kFamilies = 3, kStyle = 4 };

// Each where its first font stands: between the fonts of a family there may be those of others, whose names begin
// alike.
std::vector<std::vector<TNxFont*>> font_families()
{
    std::vector<std::vector<TNxFont*>> families;
    for (TNxFont* const font : offered_fonts()) {
        const auto same = std::ranges::find_if(
            families, [font](const auto& family) { return family.front()->faceName == font->faceName; });
        (same != families.end() ? *same : families.emplace_back()).push_back(font);
    }
    return families;
}

class CFontSelector : public CDialogHandler
{
public:
    explicit CFontSelector(const std::optional<Point>& place)
        : CDialogHandler({.dialog = selector_dialog, .place = place ? &*place : nullptr}),
          m_families(font_families()),
          m_font_before(text_tool_style().font ? text_tool_style().font : current_font_entry()),
          m_chosen(m_font_before)
    {
        if (!IsOpen() || m_families.empty())
            return;
        for (size_t family = 0; family < m_families.size(); ++family) {
            const auto same = std::ranges::find_if(m_families[family], [this](const TNxFont* font) {
                return m_font_before && font->faceName == m_font_before->faceName &&
                       font->styleName == m_font_before->styleName;
            });
            if (same == m_families[family].end())
                continue;
            m_family = family;
            m_style = int16_t(same - m_families[family].begin() + 1);
        }
        FillStyles();
        m_style_choice = std::make_unique<PopupControl>(Dialog(), kStyle, m_styles, m_style);
        MakeList();
        InstallUserItem(kFamilies);
        MacShowWindow(Dialog());
    }
    ~CFontSelector() override
    {
        if (m_list)
            LDispose(m_list);
        m_style_choice.reset();
        DisposeMenu(m_styles);
    }

    TNxFont* ChosenFont() const { return m_chosen; }
    Point Place() const
    {
        Point corner = {0, 0};
        MacSetPort(Dialog());
        LocalToGlobal(&corner);
        return corner;
    }

protected:
    void DrawItem(int16_t) override { draw_dialog_list(Dialog(), m_list); }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        if (item == kStyle && m_style_choice->TrackClick())
            Apply();
        if (item == kFamilies) {
            Point place = event.where;
            GlobalToLocal(&place);
            LClick(place, int16_t(event.modifiers), m_list);
            TakeRow();
        }
        return Request::GoOn;
    }
    bool FilterKey(uint8_t character, const EventRecord& event) override
    {
        const bool taken = LKey(character, m_list) || TakeLetter(event);
        if (taken)
            TakeRow();
        return taken;
    }
    void Cancel() override
    {
        ShowFont(m_font_before);
        take_back_text_change();
    }

private:
    void MakeList()
    {
        m_list = new_dialog_list(Dialog(), kFamilies);
        LSetDrawingMode(false, m_list);
        LAddRow(int16_t(m_families.size()), 0, m_list);
        for (size_t row = 0; row < m_families.size(); ++row) {
            const std::string name = m_families[row].front()->faceName.GetUTF8();
            LSetCell(name.data(), int16_t(name.size()), {int16_t(row), 0}, m_list);
        }
        LSetSelect(true, {int16_t(m_family), 0}, m_list);
        LSetDrawingMode(true, m_list);
        LAutoScroll(m_list);
    }

    // The one that is called so, or else the first whose name begins so.
    std::optional<size_t> FamilyWith(const std::wstring& beginning) const
    {
        std::optional<size_t> found;
        for (size_t family = 0; family < m_families.size(); ++family) {
            const std::wstring name = lower_case(m_families[family].front()->faceName.GetWide());
            if (name == beginning)
                return family;
            if (!found && name.starts_with(beginning))
                found = family;
        }
        return found;
    }

    // Letters without a pause between them are one name.
    bool TakeLetter(const EventRecord& event)
    {
        constexpr uint32_t pause = 60; // ticks
        if (event.when - m_typed_at > pause)
            m_typed.clear();
        const auto letter = wchar_t(event.message >> 16);
        if (event.modifiers & (cmdKey | optionKey | controlKey) || letter < L' ' || letter == kDeleteCharacter ||
            (letter == L' ' && m_typed.empty()))
            return false;
        m_typed_at = event.when;
        m_typed += lower_case({&letter, 1});
        if (const std::optional<size_t> family = FamilyWith(m_typed)) {
            LSetSelect(false, {int16_t(m_family), 0}, m_list);
            LSetSelect(true, {int16_t(*family), 0}, m_list);
            LAutoScroll(m_list);
        }
        return true;
    }

    void FillStyles()
    {
        constexpr uint8_t placeholder[] = {1, ' '};
        clear_menu(m_styles);
        for (const TNxFont* const font : m_families[m_family]) {
            MacAppendMenu(m_styles, placeholder);
            SetMenuItemTextUnicode(m_styles, CountMenuItems(m_styles), font->styleName.GetWide());
        }
    }

    void TakeRow()
    {
        Point cell = {0, 0};
        if (!LGetSelect(true, &cell, m_list) || size_t(cell.v) == m_family)
            return;
        m_family = size_t(cell.v);
        const auto distance = [](const TNxFont* font) {
            const int32_t weight = nx_font_weight_from_style(font->style, font->weight);
            return std::abs(weight - 400) + (font->style & kNxFontItalic ? 1000 : 0);
        };
        const std::vector<TNxFont*>& family = m_families[m_family];
        m_style = int16_t(std::ranges::min_element(family, {}, distance) - family.begin() + 1);
        FillStyles();
        m_style_choice->Refresh();
        Apply();
    }

    void Apply()
    {
        const std::vector<TNxFont*>& family = m_families[m_family];
        m_chosen = family[std::min(size_t(m_style - 1), family.size() - 1)];
        ShowFont(m_chosen);
    }
    static void ShowFont(TNxFont* font)
    {
        change_text_style([=](LetterStyle& style) { style.font = font; }, ChangeStage::Live);
    }

    const std::vector<std::vector<TNxFont*>> m_families;
    TNxFont* const m_font_before;
    TNxFont* m_chosen;
    size_t m_family = 0;
    int16_t m_style = 1;
    const MenuHandle m_styles = NewMenuUnicode(selector_dialog, L"Style");
    std::unique_ptr<PopupControl> m_style_choice;
    ListHandle m_list = nullptr;
    std::wstring m_typed; // in small letters
    uint32_t m_typed_at = 0;
};

} // namespace

void choose_font_in_dialog()
{
    static std::optional<Point> last_place;
    if (text_fonts().empty())
        return;
    CFontSelector selector(last_place);
    if (!selector.IsOpen() || !selector.RunModal())
        return;
    last_place = selector.Place();
    finish_text_change();
    select_font_in_menu(selector.ChosenFont());
    show_text_controls();
}
