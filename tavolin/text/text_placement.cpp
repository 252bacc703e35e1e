#include "tavolin/text/text_placement.h"

#include "nxcore/fonts/font.h"
#include "platform/drawing/fonts.h"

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
    m_glyphs.clear();
    m_missing_letter = false;
    m_last_baseline = 0;
    for (size_t start = 0;; m_last_baseline += LineHeight()) {
        const Selection line = LineAround(start);
        LayLine(line, m_last_baseline);
        if (line.end == Count())
            break;
        start = line.end + 1;
    }
}

void CTextPlacement::LayLine(const Selection& line, double baseline)
{
    std::u32string codes;
    for (size_t i = line.start; i < line.end; ++i)
        codes += char32_t(m_letters[i].code);
    double pen = 0;
    std::vector<bool> is_placed(codes.size());
    const size_t first_glyph = m_glyphs.size();
    const double scale = m_spacing.font ? units_per_em / m_spacing.font->GetSize() : 0;
    if (m_spacing.font && !codes.empty())
        for (const LaidGlyph& laid : m_spacing.font->LayLine(codes)) {
            if (laid.number == 0 || outline_of_glyph(*m_spacing.font, laid.number).is_missing) {
                m_missing_letter = true;
                continue;
            }
            if (laid.advance == 0 && outline_of_glyph(*m_spacing.font, laid.number).contours.empty())
                continue; // a mark that tells which way letters run gets no tracking
            const size_t index = line.start + laid.letter, carrier = line.start + laid.carrier;
            if (m_glyphs.size() > first_glyph && m_glyphs.back().carrier != carrier)
                pen += Tracking();
            PlacedLetter& letter = m_letters[index];
            if (!is_placed[laid.letter])
                letter.position.x = pen;
            is_placed[laid.letter] = true;
            m_glyphs.push_back({index, carrier, laid.number,
                                PlanePoint{pen - letter.position.x + laid.offset.x * scale, -laid.offset.y * scale}});
            pen += laid.advance * scale;
            letter.advance = pen - letter.position.x;
            letter.leftwards = laid.leftwards;
        }
    std::stable_sort(m_glyphs.begin() + ptrdiff_t(first_glyph), m_glyphs.end(),
                     [](const PlacedGlyph& a, const PlacedGlyph& b) { return a.letter < b.letter; });

    // Letters without a glyph, and the break that ends the line, stand behind what is before them. Those that begin the
    // line stand before the first that has one.
    const double shift = -pen * int(m_spacing.justification) / 2;
    const size_t first_placed = line.start + size_t(std::ranges::find(is_placed, true) - is_placed.begin());
    PlacedLetter before_first;
    if (first_placed < line.end) {
        before_first.position.x = PlaceOf(first_placed).x;
        before_first.leftwards = m_letters[first_placed].leftwards;
    }
    before_first.position.x += shift;
    for (size_t i = line.start; i < std::min(line.end + 1, Count()); ++i) {
        PlacedLetter& letter = m_letters[i];
        letter.position.y = baseline;
        if (i < line.end && is_placed[i - line.start]) {
            letter.position.x += shift;
            continue;
        }
        const PlacedLetter& neighbour = i > line.start ? m_letters[i - 1] : before_first;
        letter.position.x = BehindLetter(neighbour);
        letter.leftwards = neighbour.leftwards;
        letter.advance = 0;
    }
}

double CTextPlacement::BehindLetter(const PlacedLetter& letter) const
{
    const double tracking = letter.advance != 0 ? Tracking() : 0;
    return letter.leftwards ? letter.position.x - tracking : letter.position.x + letter.advance + tracking;
}

PlanePoint CTextPlacement::PlaceOf(size_t index) const
{
    if (index < Count()) {
        const PlacedLetter& letter = m_letters[index];
        return {letter.position.x + (letter.leftwards ? letter.advance : 0), letter.position.y};
    }
    if (IsEmpty() || m_letters.back().IsBreak())
        return {0, m_last_baseline};
    return {BehindLetter(m_letters.back()), m_last_baseline};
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

TextRect CTextPlacement::Cell(size_t index) const
{
    const PlacedLetter& letter = m_letters[index];
    const bool is_last = index + 1 == Count() || m_letters[index + 1].IsBreak();
    const double start = PlaceOf(index).x;
    double end = BehindLetter(letter);
    if (is_last)
        end = letter.leftwards ? letter.position.x : letter.position.x + letter.advance;
    const double y = letter.position.y;
    return {std::min(start, end), y - above_baseline * LineHeight(), std::max(start, end),
            y + below_baseline * LineHeight()};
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
