#include "tavolin/effects/vintrel/vintrel_lists.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/port_scopes.h"
#include "tavolin/base/dialogs/dialog_fonts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr uint32_t empty = 0xE0E0E0, lit = 0xC0C0C0, line = 0xA0A0A0;
constexpr uint32_t cell = 0xC6C6E8, lit_cell = 0x9494D2;
constexpr int row_height = 16, cell_bottom = 19, margin = 4, text_rise = 4, caret_rise = 22, note_rise = 5;

Rect place_of(DialogPtr dialog, int16_t item)
{
    Rect place = {};
    GetDialogItem(dialog, item, nullptr, nullptr, &place);
    return place;
}

void paint(const Rect& place, uint32_t colour)
{
    rgb_fore_color(colour);
    PaintRect(&place);
    rgb_fore_color(0);
}

void frame(const Rect& place)
{
    rgb_fore_color(theme::border & 0xFFFFFF);
    FrameRect(&place);
    rgb_fore_color(0);
}

void draw_text(const std::string& text, int left, int baseline)
{
    MoveTo(to_short(left), to_short(baseline));
    DrawString(PascalName(text).text);
}

} // namespace

int vintrel_token_width(DialogPtr dialog, const std::string& name)
{
    const CurrentPort port(dialog);
    use_ui_font();
    return StringWidth(PascalName(name).text) + theme::scaled(2 * margin);
}

// --- Lists

VintrelPalette::VintrelPalette(DialogPtr dialog, int16_t item, int palette)
    : m_dialog(dialog), m_place(place_of(dialog, item)), m_tokens(vintrel_palette(palette))
{
    const Rect bar = place_of(dialog, int16_t(item + 1));
    const int hidden = std::max(0, int(m_tokens.size()) - VisibleRows());
    m_scroll_bar = NewControl(dialog, &bar, PascalName("").text, true, 0, 0, int16_t(hidden), scrollBarProc, Ref(this));
    SetControlAction(m_scroll_bar, ScrollByPart);
    (*m_scroll_bar)->contrlPage = int16_t(VisibleRows());
    HiliteControl(m_scroll_bar, hidden > 0 ? int16_t(kNoPart) : int16_t(kDisabledPart));
}

int VintrelPalette::VisibleRows() const
{
    return (rect_height(m_place) - 1) / theme::scaled(row_height);
}

void VintrelPalette::Draw() const
{
    const CurrentPort port(m_dialog);
    const ClipScope clip(m_place);
    paint(m_place, empty);
    for (int row = 0; row * theme::scaled(row_height) < rect_height(m_place); ++row)
        DrawRow(row);
    frame(m_place);
}

void VintrelPalette::DrawRow(int row) const
{
    const int height = theme::scaled(row_height);
    Rect place = {to_short(m_place.top + row * height), to_short(m_place.left + 1),
                  to_short(m_place.top + (row + 1) * height), to_short(m_place.right - 1)};
    const size_t index = size_t(m_first + row);
    const VintrelToken* const token = index < m_tokens.size() ? &m_tokens[index] : nullptr;
    paint(place, token && token->selected ? lit : empty);
    if (row > 0) {
        const Rect top = {place.top, place.left, int16_t(place.top + 1), place.right};
        paint(top, line);
    }
    if (!token)
        return;
    use_ui_font();
    TextFace(token->selected ? int16_t(boldText) : int16_t(0));
    PascalName name(token->name);
    truncate_pstring_to_width(name.text, to_short(rect_width(m_place) - theme::scaled(5)));
    MoveTo(to_short(m_place.left + theme::scaled(margin)), to_short(place.bottom - theme::scaled(text_rise)));
    DrawString(name.text);
    TextFace(0);
}

const VintrelToken* VintrelPalette::TokenAt(Point place) const
{
    const size_t index = size_t(m_first + (place.v - m_place.top) / theme::scaled(row_height));
    return index < m_tokens.size() ? &m_tokens[index] : nullptr;
}

void VintrelPalette::Select(const VintrelToken* token)
{
    bool has_changed = false;
    for (VintrelToken& each : m_tokens)
        has_changed |= std::exchange(each.selected, &each == token) != each.selected;
    if (has_changed)
        Draw();
}

void VintrelPalette::ScrollTo(int row)
{
    const int first = std::clamp<int>(row, 0, GetControlMaximum(m_scroll_bar));
    if (first == std::exchange(m_first, first))
        return;
    SetControlValue(m_scroll_bar, int16_t(first));
    Draw();
}

void VintrelPalette::ScrollByPart(ControlRef control, int16_t part)
{
    VintrelPalette& palette = *reinterpret_cast<VintrelPalette*>(GetControlReference(control));
    const int rows = part == inUpButton     ? -1
                     : part == inDownButton ? 1
                     : part == inPageUp     ? -2
                     : part == inPageDown   ? 2
                                            : 0;
    palette.ScrollTo(palette.m_first + rows);
}

void VintrelPalette::ClickScrollBar(Point place)
{
    if (TrackControl(m_scroll_bar, place, ScrollByPart) == inThumb)
        ScrollTo(GetControlValue(m_scroll_bar));
}

// --- The program

VintrelBar::VintrelBar(DialogPtr dialog, int16_t item) : m_dialog(dialog), m_place(place_of(dialog, item)) {}

void VintrelBar::Show(VintrelTokens tokens)
{
    m_tokens = std::move(tokens);
    m_scrolled = 0;
    Changed();
}

int VintrelBar::LeftOf(size_t token) const
{
    int left = m_place.left + theme::scaled(margin) - m_scrolled;
    for (size_t i = 0; i < token; ++i)
        left += vintrel_token_width(m_dialog, m_tokens[i].name);
    return left;
}

void VintrelBar::Draw() const
{
    const CurrentPort port(m_dialog);
    const ClipScope clip(m_place);
    paint(m_place, empty);
    use_ui_font();
    int left = LeftOf(0);
    const int top = m_place.top + theme::scaled(3), bottom = m_place.top + theme::scaled(cell_bottom);
    for (const VintrelToken& token : m_tokens) {
        const int right = left + vintrel_token_width(m_dialog, token.name);
        const Rect place = {to_short(top), to_short(left), to_short(bottom), to_short(right - theme::scaled(1))};
        paint(place, token.selected ? lit_cell : cell);
        draw_text(token.name, left + theme::scaled(margin), bottom - theme::scaled(text_rise));
        left = right;
    }
    int free_from = m_place.left + theme::scaled(margin);
    for (const Note& note : m_notes) {
        const int width = vintrel_token_width(m_dialog, note.text);
        const int wanted = LeftOf(std::min(note.token + note.behind, m_tokens.size()));
        const int start = std::max(free_from, std::min(wanted, m_place.right - theme::scaled(margin) - width));
        draw_text(note.text, start, m_place.bottom - theme::scaled(note_rise) - 1);
        free_from = start + width + theme::scaled(row_height);
    }
    frame(m_place);
}

size_t VintrelBar::InsertionAt(Point place) const
{
    int left = LeftOf(0);
    for (size_t i = 0; i < m_tokens.size(); ++i) {
        const int width = vintrel_token_width(m_dialog, m_tokens[i].name);
        if (left + width / 2 + 1 > place.h)
            return i;
        left += width;
    }
    return m_tokens.size();
}

void VintrelBar::InvertCaret(size_t insertion) const
{
    const CurrentPort port(m_dialog);
    const int left = LeftOf(insertion) - theme::scaled(1); // between the cells
    const Rect caret = {to_short(m_place.top + theme::scaled(2)), to_short(left),
                        to_short(m_place.bottom - theme::scaled(caret_rise)), to_short(left + theme::scaled(1))};
    InvertRect(&caret);
}

std::optional<size_t> VintrelBar::TokenAt(Point place) const
{
    int left = LeftOf(0);
    if (place.v > m_place.top + theme::scaled(cell_bottom) || place.h < left)
        return {};
    for (size_t i = 0; i < m_tokens.size(); ++i) {
        left += vintrel_token_width(m_dialog, m_tokens[i].name);
        if (place.h < left)
            return i;
    }
    return {};
}

void VintrelBar::Changed()
{
    m_notes.clear();
    Draw();
}

// Programs may be longer than the bar.
void VintrelBar::BringIntoView(size_t token)
{
    const int left = LeftOf(token), right = LeftOf(token + 1), room = theme::scaled(2 * margin);
    if (right > m_place.right - room)
        m_scrolled += right - (m_place.right - room);
    else if (left < m_place.left + room)
        m_scrolled = std::max(0, m_scrolled - (m_place.left + room - left));
}

void VintrelBar::SelectNone()
{
    for (VintrelToken& token : m_tokens)
        token.selected = false;
    Draw();
}

void VintrelBar::Insert(size_t insertion, VintrelToken token)
{
    SelectNone();
    token.selected = true;
    m_tokens.insert(m_tokens.begin() + ptrdiff_t(insertion), std::move(token));
    BringIntoView(insertion);
    Changed();
}

void VintrelBar::Move(size_t token, size_t insertion)
{
    VintrelToken moved = m_tokens[token];
    m_tokens.erase(m_tokens.begin() + ptrdiff_t(token));
    Insert(insertion > token ? insertion - 1 : insertion, std::move(moved));
}

void VintrelBar::Select(size_t token, bool others_stay)
{
    const bool selected = !others_stay || !m_tokens[token].selected;
    if (!others_stay)
        for (VintrelToken& each : m_tokens)
            each.selected = false;
    m_tokens[token].selected = selected;
    BringIntoView(token);
    Draw();
}

bool VintrelBar::DeleteSelected()
{
    if (std::erase_if(m_tokens, [](const VintrelToken& token) { return token.selected; }) == 0)
        return false;
    m_scrolled = 0;
    if (!m_tokens.empty())
        BringIntoView(m_tokens.size() - 1);
    Changed();
    return true;
}

void VintrelBar::ShowNotes(std::vector<Note> notes)
{
    m_notes = std::move(notes);
    Draw();
}
