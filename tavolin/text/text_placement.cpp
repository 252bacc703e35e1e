#include "tavolin/text/text_placement.h"

#include <algorithm>
#include <cmath>

namespace
{

// Of a line, above and below its baseline.
constexpr double above_baseline = 0.75, below_baseline = 0.25;

bool divides_words(wchar_t code)
{
    return code == L' ' || code == line_break;
}

} // namespace

void CTextPlacement::SetSpacing(const Spacing& spacing)
{
    if (m_spacing == spacing)
        return;
    if (m_spacing.font != spacing.font)
        m_missing_is_told = false;
    m_spacing = spacing;
    Layout();
}

std::wstring CTextPlacement::Text(size_t from, size_t to) const
{
    std::wstring text;
    for (size_t i = from; i < to; ++i)
        text += m_letters[i].code;
    return text;
}

void CTextPlacement::Insert(size_t at, std::wstring_view codes)
{
    at = std::min(at, Count());
    codes = codes.substr(0, most_letters - std::min(Count(), most_letters));
    std::vector<PlacedLetter> added(codes.size());
    for (size_t i = 0; i < codes.size(); ++i)
        added[i].code = codes[i] == L'\n' ? line_break : codes[i];
    m_letters.insert(m_letters.begin() + ptrdiff_t(at), added.begin(), added.end());
    Layout();
    Select(at + codes.size(), at + codes.size());
}

void CTextPlacement::Erase(size_t from, size_t to)
{
    to = std::min(to, Count());
    from = std::min(from, to);
    m_letters.erase(m_letters.begin() + ptrdiff_t(from), m_letters.begin() + ptrdiff_t(to));
    Layout();
    Select(from, from);
}

bool CTextPlacement::TellMissingLetter()
{
    const bool tell = m_missing_letter && !m_missing_is_told;
    m_missing_is_told |= tell;
    return tell;
}

void CTextPlacement::Select(size_t start, size_t end)
{
    m_selection = {std::min(start, Count()), std::min(end, Count())};
}

void CTextPlacement::Layout()
{
    PlanePoint pen;
    wchar_t before = line_break;
    m_missing_letter = false;
    for (PlacedLetter& letter : m_letters) {
        if (before != line_break && !letter.IsBreak() && m_spacing.font)
            pen.x += kerning_between(*m_spacing.font, before, letter.code) * units_per_em;
        letter.position = pen;
        letter.advance = 0;
        before = letter.code;
        if (letter.IsBreak()) {
            pen = {0, pen.y + LineHeight()};
            continue;
        }
        if (!m_spacing.font)
            continue;
        const LetterOutline& outline = outline_of_letter(*m_spacing.font, letter.code);
        m_missing_letter |= outline.is_missing;
        letter.advance = outline.advance;
        if (!outline.is_missing)
            pen.x += AdvanceWithTracking(letter);
    }
    m_last_baseline = pen.y;
    Justify();
}

// A break belongs to the line that it ends.
void CTextPlacement::Justify()
{
    if (m_spacing.justification == TextJustification::Left)
        return;
    const double part = m_spacing.justification == TextJustification::Centre ? 0.5 : 1;
    for (size_t start = 0; start < Count();) {
        size_t end = start;
        while (end < Count() && !m_letters[end].IsBreak())
            ++end;
        if (end > start) {
            const double right = m_letters[end - 1].position.x + m_letters[end - 1].advance;
            const double by = -right * part;
            for (size_t i = start; i < std::min(end + 1, Count()); ++i)
                m_letters[i].position.x += by;
        }
        start = end + 1;
    }
}

double CTextPlacement::AdvanceWithTracking(const PlacedLetter& letter) const
{
    return letter.advance + m_spacing.tracking * units_per_em;
}

PlanePoint CTextPlacement::PlaceOf(size_t index) const
{
    if (index < Count())
        return m_letters[index].position;
    if (IsEmpty() || m_letters.back().IsBreak())
        return {0, m_last_baseline};
    const PlacedLetter& last = m_letters.back();
    return {last.position.x + AdvanceWithTracking(last), last.position.y};
}

CTextPlacement::Selection CTextPlacement::WordAround(size_t index) const
{
    size_t start = std::min(index, Count()), end = start;
    if (start > 0) {
        do
            --start;
        while (start > 0 && !divides_words(m_letters[start].code));
        if (divides_words(m_letters[start].code))
            ++start;
    }
    while (end < Count() && !divides_words(m_letters[end].code))
        ++end;
    return {std::min(start, end), end};
}

CTextPlacement::Selection CTextPlacement::LineAround(size_t index) const
{
    size_t start = std::min(index, Count()), end = start;
    while (start > 0 && !m_letters[start - 1].IsBreak())
        --start;
    while (end < Count() && !m_letters[end].IsBreak())
        ++end;
    return {start, end};
}

size_t CTextPlacement::NearestInLine(const Selection& line, double x) const
{
    size_t nearest = line.start;
    for (size_t i = line.start; i <= line.end; ++i)
        if (std::abs(PlaceOf(i).x - x) < std::abs(PlaceOf(nearest).x - x))
            nearest = i;
    return nearest;
}
size_t CTextPlacement::WordBefore(size_t index) const
{
    while (index > 0 && divides_words(m_letters[index - 1].code))
        --index;
    while (index > 0 && !divides_words(m_letters[index - 1].code))
        --index;
    return index;
}

size_t CTextPlacement::WordAfter(size_t index) const
{
    while (index < Count() && !divides_words(m_letters[index].code))
        ++index;
    while (index < Count() && divides_words(m_letters[index].code))
        ++index;
    return index;
}


TextRect CTextPlacement::Cell(size_t index) const
{
    const PlacedLetter& letter = m_letters[index];
    double width = letter.advance;
    if (!letter.IsBreak() && index + 1 < Count()) {
        const PlacedLetter& next = m_letters[index + 1];
        if (!next.IsBreak())
            width = next.position.x - letter.position.x;
    }
    const PlanePoint at = letter.position;
    return {at.x, at.y - above_baseline * LineHeight(), at.x + width, at.y + below_baseline * LineHeight()};
}

TextRect CTextPlacement::CellOfCaret() const
{
    const PlanePoint at = CaretPosition();
    return {at.x, at.y - above_baseline * LineHeight(), at.x, at.y + below_baseline * LineHeight()};
}

TextRect CTextPlacement::CellBounds() const
{
    TextRect bounds;
    for (size_t i = 0; i < Count(); ++i)
        bounds.Add(Cell(i));
    if (IsEmpty() || m_letters.back().IsBreak())
        bounds.Add(TextRect{0, m_last_baseline - above_baseline * LineHeight(), 0,
                            m_last_baseline + below_baseline * LineHeight()});
    return bounds;
}
