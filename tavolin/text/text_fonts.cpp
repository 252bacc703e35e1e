#include "tavolin/text/text_fonts.h"

#include "nxcore/fonts/font_list.h"
#include "nxcore/strings/characters.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/code_page.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/text/text_object.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <set>

namespace
{

constexpr int16_t never_default_list = 3006;

std::vector<TNxFont*> installed_fonts()
{
    const TFontList& installed = *TFontList::GetFontList();
    std::vector<TNxFont*> fonts;
    for (uint32_t i = 0; i < installed.GetCount(); ++i) {
        TNxFont* font = nullptr;
        installed.GetFont(i, &font); // the list keeps it, so this use may go
        if (!font)
            continue;
        font->Release();
        fonts.push_back(font);
    }
    return fonts;
}

// Some fonts are no start for a text.
bool may_be_first(const TNxFont& font)
{
    TNxStringUTF8 name;
    for (int16_t item = 1; has_ind_string(never_default_list, item); ++item)
        if (get_ind_string_utf8(name, never_default_list, item) && name == font.fullName)
            return false;
    return true;
}

struct FontMenu {
    FontMenu() : fonts(offered_fonts())
    {
        fonts.resize(std::min(fonts.size(), most_menu_fonts));
        const auto first = std::ranges::find_if(fonts, [](const TNxFont* font) { return may_be_first(*font); });
        current = first != fonts.end() ? *first : fonts.empty() ? nullptr : fonts.front();
        if (TNxFont* const usual = default_text_font(); usual && may_be_first(*usual))
            Choose(usual);
        Publish();
    }

    void Choose(TNxFont* font)
    {
        current = font;
        if (std::ranges::find(fonts, font) != fonts.end())
            return;
        fonts.insert(fonts.begin(), font);
        fonts.resize(std::min(fonts.size(), most_menu_fonts));
        Publish();
    }

    std::vector<TNxFont*> fonts;
    TNxFont* current = nullptr;

private:
    // For controls that layouts describe.
    void Publish() const
    {
        using Names = std::vector<TNxStringUTF8>;
        // As long as the program: sources end with their registry.
        static auto* const source = new DataBinding::DataSource<Names>("text-font-source", {});
        Names names;
        for (const TNxFont* const font : fonts)
            names.push_back(font->fullName);
        source->SetValue(names);
    }
};

FontMenu& menu()
{
    static FontMenu menu;
    return menu;
}

using StandIns = std::map<std::string, NxRef<TNxFont>>; // by name

StandIns& stand_ins()
{
    static StandIns& fonts = *new StandIns; // texts have them until the end
    return fonts;
}

} // namespace

const std::vector<TNxFont*>& text_fonts()
{
    static const std::vector<TNxFont*> fonts = installed_fonts();
    return fonts;
}

const std::vector<TNxFont*>& offered_fonts()
{
    static const std::vector<TNxFont*> fonts = [] {
        std::vector<TNxFont*> offered;
        std::set<std::pair<std::wstring, std::wstring>> names;
        std::ranges::copy_if(text_fonts(), std::back_inserter(offered), [&](const TNxFont* font) {
            return names.emplace(font->faceName, font->styleName).second;
        });
        return offered;
    }();
    return fonts;
}

TNxFont* find_text_font(const TNxStringUTF8& full_name)
{
    const std::vector<TNxFont*>& fonts = text_fonts();
    const auto same = std::ranges::find_if(
        fonts, [&](const TNxFont* font) { return font->fullName.IsEqualNotCaseSensitive(full_name); });
    if (same != fonts.end())
        return *same;
    const auto missing = stand_ins().find(full_name.GetUTF8());
    return missing != stand_ins().end() ? missing->second.get() : default_text_font();
}

std::string stored_font_name(const std::string& full_name)
{
    return std::string(cut_to_bytes(to_code_page_or_utf8(full_name), longest_stored_font));
}

TNxFont* find_stored_font(const std::string& stored)
{
    constexpr size_t longest_letter = 4;
    const std::string name = code_page_or_utf8(stored);
    const bool may_be_cut = stored.size() + longest_letter > longest_stored_font;
    const std::vector<TNxFont*>& fonts = text_fonts();
    const auto meant = std::ranges::find_if(fonts, [&](const TNxFont* font) {
        return font->fullName.IsEqualNotCaseSensitive(name) ||
               (may_be_cut && std::string_view(font->fullName.GetUTF8()).starts_with(name));
    });
    return meant != fonts.end() ? *meant : nullptr;
}

TNxFont* stand_in_for_stored_font(const std::string& stored)
{
    const std::string name = code_page_or_utf8(stored);
    const TNxFont* const usual = default_text_font();
    if (name.empty() || !usual)
        return default_text_font();
    NxRef<TNxFont>& made = stand_ins()[name];
    if (!made) {
        TNxFont* copy = nullptr;
        usual->Clone(&copy);
        copy->styleName = usual->styleName;
        copy->fullName = name;
        made = NxRef<TNxFont>(copy);
    }
    return made.get();
}

void tell_missing_fonts(canvas& opened)
{
    static std::set<std::string> told;
    std::wstring names;
    for_each_layer_in(opened, [&](const cruiser& object) {
        const text_block* const text =
            object.type == CruiserType::Text ? static_cast<const text_cruiser&>(object).text : nullptr;
        if (!text || !text->style.font)
            return;
        const TNxStringUTF8& name = text->style.font->fullName;
        if (stand_ins().contains(name.GetUTF8()) && told.insert(name.GetUTF8()).second)
            names += std::wstring(L"\n") + name.GetWide();
    });
    if (!names.empty())
        show_message_box(StringTable::Instance().Lookup(L"Message Boxes", L"Fonts Not Installed") + names);
}

TNxFont* default_text_font()
{
    static TNxFont* const font = [] {
        const std::vector<TNxFont*>& fonts = text_fonts();
        TNxStringUTF8 wanted;
        if (get_ind_string_utf8(wanted, 400, 125)) {
            const auto named = std::ranges::find(fonts, wanted, &TNxFont::fullName);
            if (named != fonts.end())
                return *named;
        }
        TNxFont* usual = nullptr;
        TFontList::GetFontList()->GetDefaultFont(&usual);
        if (usual)
            usual->Release();
        return usual && std::ranges::find(fonts, usual) != fonts.end() ? usual
               : fonts.empty()                                         ? nullptr
                                                                       : fonts.front();
    }();
    return font;
}

const std::vector<TNxFont*>& font_menu()
{
    return menu().fonts;
}

TNxFont* current_font_entry()
{
    return menu().current;
}

void select_font_in_menu(TNxFont* font)
{
    if (font)
        menu().Choose(font);
}
