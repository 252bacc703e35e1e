#include "nxcore/fonts/font_list.h"

#include "platform/drawing/fonts.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace
{

// A style of the search that no font list entry carries in these bits does not count.
constexpr uint32_t kSearchedStyle = 0xFF03;
constexpr int32_t kFixedPitch = 1;

const std::wstring& interface_font_name()
{
    static const std::wstring name = find_font(L"").family_name;
    return name;
}

NxRef<TNxFont> font_from(const FontFace& face)
{
    NxRef<TNxFont> font(new TNxFont);
    font->fullName = face.full_name;
    font->faceName = face.family_name;
    font->styleName = face.style_name;
    font->style = nx_font_style_from_weight(face.weight) | (face.italic ? uint32_t(kNxFontItalic) : 0);
    font->weight = face.weight;
    font->kind = kNxOutlineFontKind;
    font->type = kNxFontTypeSystem;
    font->pitchAndFamily = face.fixed_pitch ? kFixedPitch : 0;
    return font;
}

void store(const NxRef<TNxFont>& font, TNxFont** out)
{
    if (*out)
        (*out)->Release();
    *out = font.get();
    if (*out)
        (*out)->AddRef();
}

} // namespace

// Kept until the process ends: fonts of it may be in use until then.
TFontList* TFontList::GetFontList()
{
    static TFontList* const list = [] {
        auto* made = new TFontList;
        made->Enumerate();
        made->ChooseDefault();
        return made;
    }();
    return list;
}

void TFontList::Enumerate()
{
    // How far a face is from the family's regular one.
    const auto distance = [](const FontFace& face) { return std::abs(face.weight - 400) + (face.italic ? 1000 : 0); };
    int nearest = std::numeric_limits<int>::max();
    for (const FontFace& face : enumerate_fonts()) {
        const NxRef<TNxFont> font = font_from(face);
        font->number = uint16_t(m_fonts.size());
        if (Add(font) && font->faceName == interface_font_name() && distance(face) < nearest) {
            m_default = font;
            nearest = distance(face);
        }
    }
}

void TFontList::ChooseDefault()
{
    TNxFont* named = nullptr;
    if (m_default || m_fonts.empty())
        return;
    const int32_t position = FindFont(interface_font_name(), kNxFontTypeNone, 0, 0, named);
    m_default = m_fonts[position > 0 ? size_t(position) - 1 : 0];
}

bool TFontList::Add(const NxRef<TNxFont>& font)
{
    const auto sorts_before = [](const auto& a, const auto& b) { return a->fullName < b->fullName; };
    const auto [first, last] = std::equal_range(m_fonts.begin(), m_fonts.end(), font, sorts_before);
    const auto same = std::find_if(first, last, [&](const auto& each) { return each->styleName == font->styleName; });
    if (same == last) {
        m_fonts.insert(last, font);
        return true;
    }
    if (((*same)->style & kNxFontPreferred) && !(font->style & kNxFontPreferred))
        font->CopyInto(same->get());
    return false;
}

int32_t TFontList::FindFont(const TNxStringUTF8& name, NxFontType type, uint32_t style, int32_t pitch, TNxFont*& out,
                            int32_t /*unused*/) const
{
    const bool marked = name.GetChar(0) == L'_';
    const TNxStringUTF8 wanted = marked ? name.SubString(1, name.Length()) : name;
    const auto matches = [&](const NxRef<TNxFont>& font) {
        return font->fullName.IsEqualNotCaseSensitive(wanted) && (type == kNxFontTypeNone || font->type == type) &&
               (style == kNxFontAnyStyle || font->style == (style & kSearchedStyle)) &&
               (pitch == 0 || font->pitchAndFamily == pitch);
    };
    const auto found = std::ranges::find_if(m_fonts, matches);
    out = found == m_fonts.end() ? m_default.get() : found->get();
    return found == m_fonts.end() ? -1 : int32_t(found - m_fonts.begin()) + 1;
}

void TFontList::GetFont(uint32_t index, TNxFont** out) const
{
    store(index < m_fonts.size() ? m_fonts[index] : NxRef<TNxFont>(), out);
}

void TFontList::GetDefaultFont(TNxFont** out) const
{
    store(m_default, out);
}

int32_t TFontList::FindSystemFont(TNxFont** out) const
{
    return FindFontByName(interface_font_name(), out);
}

int32_t TFontList::FindFontEx(const TNxStringUTF8& name, NxFontType type, uint32_t style, int32_t pitch, TNxFont** out,
                              int32_t unused) const
{
    TNxFont* found = nullptr;
    const int32_t position = FindFont(name, type, style, pitch, found, unused);
    if (found)
        found->AddRef();
    if (*out)
        (*out)->Release();
    *out = found;
    return position;
}

int32_t TFontList::FindFontByName(const TNxStringUTF8& name, TNxFont** out) const
{
    return FindFontEx(name, kNxFontTypeNone, 0, 0, out);
}

int32_t TFontList::FindFontByNumber(int16_t number, TNxFont** out) const
{
    const auto found =
        std::ranges::find_if(m_fonts, [=](const auto& font) { return font->number == uint16_t(number); });
    store(found == m_fonts.end() ? m_default : *found, out);
    return found == m_fonts.end() ? 0 : int32_t(found - m_fonts.begin());
}
