#include "platform/toolbox/text_field.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/regions.h"

#include <algorithm>
#include <cstring>
#include <vector>

// The record's port is current, with the record's font, while a field is at work.

TextField::TextField(TEHandle handle)
    : m_record(**handle),
      m_current(m_record.inPort ? m_record.inPort : qd.thePort),
      m_port(current_port()),
      m_kept(m_port)
{
    m_port.textFont = m_record.txFont;
    m_port.textSize = m_record.txSize;
    m_port.textFace = m_record.txFace;
    m_port.textMode = srcOr;
}

TextField::~TextField()
{
    m_kept.clipRgn = m_port.clipRgn;
    m_port = m_kept;
}

std::string_view TextField::Text() const
{
    return {reinterpret_cast<const char*>(*m_record.hText), size_t(m_record.teLength)};
}

namespace
{
bool continues(char byte)
{
    return (byte & 0xC0) == 0x80;
}

bool is_blank(char byte)
{
    return byte == ' ' || byte == '\r' || byte == '\t';
}
} // namespace

int32_t TextField::Before(int32_t position) const
{
    const std::string_view text = Text();
    do
        --position;
    while (position > 0 && continues(text[size_t(position)]));
    return std::max(position, 0);
}

int32_t TextField::After(int32_t position) const
{
    const std::string_view text = Text();
    const auto end = int32_t(text.size());
    do
        ++position;
    while (position < end && continues(text[size_t(position)]));
    return std::min(position, end);
}

int32_t TextField::WordBefore(int32_t position) const
{
    const std::string_view text = Text();
    while (position > 0 && is_blank(text[size_t(position) - 1]))
        --position;
    while (position > 0 && !is_blank(text[size_t(position) - 1]))
        --position;
    return position;
}

int32_t TextField::WordAfter(int32_t position) const
{
    const std::string_view text = Text();
    while (size_t(position) < text.size() && !is_blank(text[size_t(position)]))
        ++position;
    while (size_t(position) < text.size() && is_blank(text[size_t(position)]))
        ++position;
    return position;
}

// Lines

bool TextField::Wraps() const
{
    return m_record.viewRect.bottom - m_record.viewRect.top >= 2 * m_record.lineHeight;
}

int16_t TextField::Width(int32_t from, int32_t to) const
{
    return TextWidth(*m_record.hText + from, 0, int16_t(std::clamp(to - from, 0, 32767)));
}

// Where the line that begins at `start` ends: behind its CR, or behind the last word that fits.
int32_t TextField::BreakAfter(int32_t start) const
{
    const std::string_view text = Text();
    const int room = m_record.destRect.right - m_record.destRect.left;
    int32_t last_word = start;
    int width = 0;
    for (int32_t at = start; size_t(at) < text.size();) {
        if (text[size_t(at)] == '\r')
            return at + 1;
        const int32_t next = After(at);
        width += Width(at, next);
        const bool blank = text[size_t(at)] == ' ';
        if (Wraps() && width > room && !blank && at > start)
            return last_word > start ? last_word : at;
        at = next;
        if (blank)
            last_word = at;
    }
    return int32_t(text.size());
}

void TextField::LayOut()
{
    FontInfo info;
    GetFontInfo(&info);
    m_record.fontAscent = info.ascent;
    m_record.lineHeight = int16_t(info.ascent + info.descent + info.leading);
    m_record.teLength = int32_t(GetHandleSize(m_record.hText));
    m_record.selStart = std::min(m_record.selStart, m_record.teLength);
    m_record.selEnd = std::min(m_record.selEnd, m_record.teLength);

    std::vector<int32_t> starts = {0};
    while (starts.back() < m_record.teLength)
        starts.push_back(BreakAfter(starts.back()));
    const bool open_line = m_record.teLength == 0 || Text().back() == '\r'; // the caret may stand behind the last CR
    if (open_line)
        starts.push_back(m_record.teLength);
    m_record.nLines = int16_t(std::min<size_t>(starts.size() - 1, 32000));
    SetHandleSize(m_record.lineStarts, int64_t(starts.size() * sizeof(int32_t)));
    std::memcpy(*m_record.lineStarts, starts.data(), starts.size() * sizeof(int32_t));
}

int32_t TextField::LineStart(int line) const
{
    return reinterpret_cast<const int32_t*>(*m_record.lineStarts)[line];
}

int32_t TextField::LineEnd(int line) const
{
    const int32_t end = LineStart(line + 1);
    return end > LineStart(line) && Text()[size_t(end) - 1] == '\r' ? end - 1 : end;
}

int TextField::LineOf(int32_t position) const
{
    int line = 0;
    while (line + 1 < m_record.nLines && LineStart(line + 1) <= position)
        ++line;
    return line;
}

Point TextField::PlaceOf(int32_t position) const
{
    const int line = LineOf(position);
    return {int16_t(m_record.destRect.top + line * m_record.lineHeight),
            int16_t(m_record.destRect.left + Width(LineStart(line), position))};
}

int32_t TextField::PositionAt(Point point) const
{
    const int row = (point.v - m_record.destRect.top) / std::max<int>(m_record.lineHeight, 1);
    const int line = std::clamp(point.v < m_record.destRect.top ? 0 : row, 0, m_record.nLines - 1);
    int32_t position = LineStart(line);
    const int32_t end = LineEnd(line);
    int left = m_record.destRect.left;
    while (position < end) {
        const int32_t next = After(position);
        const int width = Width(position, next);
        if (point.h < left + width / 2)
            break;
        left += width;
        position = next;
    }
    return position;
}

// Drawing

void TextField::Draw() const
{
    constexpr uint32_t selection = 0xB7C9DD;
    const RgnHandle clip = NewRgn(), view = NewRgn();
    GetClip(clip);
    RectRgn(view, &m_record.viewRect);
    SectRgn(clip, view, view);
    SetClip(view);

    m_port.backColor = m_record.backColor;
    EraseRect(&m_record.viewRect);
    const int first =
        std::max(0, (m_record.viewRect.top - m_record.destRect.top) / std::max<int>(m_record.lineHeight, 1));
    for (int line = first; line < m_record.nLines; ++line) {
        const auto top = int16_t(m_record.destRect.top + line * m_record.lineHeight);
        if (top >= m_record.viewRect.bottom)
            break;
        const int32_t start = LineStart(line), end = LineEnd(line);
        const int32_t from = std::clamp(m_record.selStart, start, end), to = std::clamp(m_record.selEnd, start, end);
        if (m_record.active && from < to) {
            const auto left = int16_t(m_record.destRect.left + Width(start, from));
            const Rect lit = {top, left, int16_t(top + m_record.lineHeight), int16_t(left + Width(from, to))};
            m_port.backColor = rgb_colour(selection);
            EraseRect(&lit);
        }
        MoveTo(m_record.destRect.left, int16_t(top + m_record.fontAscent));
        DrawText(*m_record.hText + start, 0, int16_t(std::min(end - start, 32767)));
    }
    if (m_record.active && m_record.caretVisible && m_record.selStart == m_record.selEnd) {
        const Point place = PlaceOf(m_record.selStart);
        const auto left = int16_t(std::max<int>(place.h - 1, m_record.viewRect.left));
        const Rect caret = {place.v, left, int16_t(place.v + m_record.lineHeight), int16_t(left + 1)};
        FillRect(&caret, &qd.black);
    }
    SetClip(clip);
    DisposeRgn(clip);
    DisposeRgn(view);
}

void TextField::KeepCaretInView()
{
    const Point caret = PlaceOf(m_record.selEnd == m_record.selAnchor ? m_record.selStart : m_record.selEnd);
    const Rect& view = m_record.viewRect;
    const auto shift = [](int start, int end, int from, int to) { // moves [start, end) into [from, to)
        return start < from || end - start > to - from ? from - start : end > to ? to - end : 0;
    };
    int dh = 0;
    if (!Wraps()) {
        dh = shift(caret.h - 1, caret.h + 1, view.left, view.right);
        const int text_end =
            m_record.destRect.left + Width(0, LineEnd(0)) + dh; // no gap while there is more to the left
        if (text_end < view.right && m_record.destRect.left + dh < view.left && dh <= 0)
            dh += std::min(view.right - text_end, view.left - m_record.destRect.left - dh);
    }
    const int dv = Wraps() ? shift(caret.v, caret.v + m_record.lineHeight, view.top, view.bottom) : 0;
    MacOffsetRect(&m_record.destRect, int16_t(dh), int16_t(dv));
}
