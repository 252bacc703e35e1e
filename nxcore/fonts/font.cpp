#include "nxcore/fonts/font.h"

#include "platform/drawing/fonts.h"

#include <algorithm>
#include <map>

namespace
{

constexpr std::pair<uint32_t, int32_t> kWeights[] = {
    {kNxFontWeight900, 900}, {kNxFontWeight800, 800}, {kNxFontBold, 700},      {kNxFontWeight600, 600},
    {kNxFontWeight500, 500}, {kNxFontWeight200, 200}, {kNxFontWeight100, 100},
};

TOutlinePoint point(const OutlinePoint& at)
{
    return {at.x, at.y};
}

int32_t trace_segment(const OutlineSegment& segment, const TNxOutlineCallbacks& trace, void* user)
{
    switch (segment.kind) {
    case OutlineSegment::Kind::Line:
        return trace.lineTo(point(segment.points[0]), user);
    case OutlineSegment::Kind::Quadratic:
        return trace.quadraticTo(point(segment.points[0]), point(segment.points[1]), user);
    case OutlineSegment::Kind::Cubic:
        return trace.cubicTo(point(segment.points[0]), point(segment.points[1]), point(segment.points[2]), user);
    }
    return 0;
}

// The first answer other than 0 ends the contour.
void trace_contour(const OutlineContour& contour, const TNxOutlineCallbacks& trace, void* user)
{
    trace.moveTo(point(contour.start), false, user);
    OutlinePoint end = contour.start;
    for (const OutlineSegment& segment : contour.segments) {
        if (trace_segment(segment, trace, user) != 0)
            return;
        end = segment.points[int(segment.kind)];
    }
    if ((end.x != contour.start.x || end.y != contour.start.y) && trace.lineTo(point(contour.start), user) != 0)
        return;
    trace.close(user);
}

void trace(const GlyphOutline& outline, const TNxOutlineCallbacks& callbacks, TNxCharacterMetrics& metrics, void* user)
{
    for (const OutlineContour& contour : outline.contours)
        trace_contour(contour, callbacks, user);
    metrics.horizontalAdvance = outline.advance;
    metrics.verticalAdvance = 0;
}

// A family may have several faces of one weight, such as a condensed one: the full name tells which is meant.
FontFace installed_face(const std::wstring& fullName, const std::wstring& family, int32_t weight, bool italic)
{
    for (const FontFace& face : enumerate_fonts())
        if (face.full_name == fullName && face.family_name == family && face.weight == weight && face.italic == italic)
            return face;
    return find_font(family, weight, italic);
}

} // namespace

// Pairs of characters with what they add to the distance, in parts of the size.
class TNxKerning
{
public:
    explicit TNxKerning(const FontFace& face)
    {
        for (const KernPair& pair : kerning_pairs(face, 1))
            m_pairs.emplace(std::pair(pair.first, pair.second), pair.amount);
    }

    float Amount(char32_t first, char32_t second) const
    {
        const auto pair = m_pairs.find({first, second});
        return pair == m_pairs.end() ? 0 : pair->second;
    }

private:
    std::map<std::pair<char32_t, char32_t>, float> m_pairs;
};

// The face that was found last, and for what.
struct TNxFont::Realised {
    TNxStringUTF8 fullName;
    TNxStringUTF8 faceName;
    int32_t weight;
    bool italic;
    FontFace face;
};

uint32_t nx_font_style_from_weight(int32_t weight)
{
    if (weight == 400)
        return 0;
    const auto found = std::ranges::find(kWeights, weight, &std::pair<uint32_t, int32_t>::second);
    return found == std::end(kWeights) ? uint32_t(kNxFontOtherWeight) : found->first;
}

int32_t nx_font_weight_from_style(uint32_t style, int32_t otherWeight)
{
    if (style & kNxFontOtherWeight)
        return otherWeight;
    const auto found = std::ranges::find_if(kWeights, [style](const auto& weight) { return style & weight.first; });
    return found == std::end(kWeights) ? 400 : found->second;
}

TNxFont::TNxFont() = default;
TNxFont::~TNxFont() = default;

const FontFace& TNxFont::Face() const
{
    const int32_t wanted = nx_font_weight_from_style(style, weight);
    const bool italic = style & kNxFontItalic;
    if (!m_realised || m_realised->fullName != fullName || m_realised->faceName != faceName ||
        m_realised->weight != wanted || m_realised->italic != italic)
        m_realised.reset(
            new Realised{fullName, faceName, wanted, italic, installed_face(fullName, faceName, wanted, italic)});
    return m_realised->face;
}

int32_t TNxFont::BuildOutline(wchar_t character, TNxCharacterMetrics& metrics, void* user)
{
    if (kind != kNxOutlineFontKind || type != kNxFontTypeSystem)
        return kNxNoOutlineFont;
    GlyphOutline outline;
    glyph_outline(Face(), char32_t(character), size, &outline);
    trace(outline, m_callbacks, metrics, user);
    return kNxGood;
}

int32_t TNxFont::BuildOutlineWith(const TNxOutlineCallbacks& callbacks, wchar_t character, TNxCharacterMetrics& metrics,
                                  void* user)
{
    SetCallBacks(callbacks);
    const int32_t result = BuildOutline(character, metrics, user);
    SetCallBacks({});
    return result;
}

std::vector<LaidGlyph> TNxFont::LayLine(std::u32string_view line) const
{
    return kind == kNxOutlineFontKind && type == kNxFontTypeSystem ? lay_line(Face(), line, size)
                                                                   : std::vector<LaidGlyph>();
}

bool TNxFont::BuildGlyphWith(const TNxOutlineCallbacks& callbacks, uint32_t number, TNxCharacterMetrics& metrics,
                             void* user) const
{
    GlyphOutline outline;
    const bool is_whole = numbered_glyph_outline(Face(), number, size, &outline);
    trace(outline, callbacks, metrics, user);
    return is_whole;
}

float TNxFont::FindKerning(wchar_t first, wchar_t second)
{
    if (!m_kerning)
        m_kerning = std::make_unique<TNxKerning>(Face());
    return m_kerning->Amount(char32_t(first), char32_t(second)) * size;
}

int32_t TNxFont::GetMetrics(TNxFontMetrics& out) const
{
    const FontMetrics metrics = font_metrics(Face(), float(int32_t(size)));
    if (metrics.em != 0)
        out = {int32_t(metrics.ascent + 0.5f), int32_t(metrics.descent + 0.5f), int32_t(metrics.widest + 0.5f),
               int32_t(metrics.leading + 0.5f)};
    return kNxGood;
}

void TNxFont::Clone(TNxFont** out) const
{
    if (*out)
        (*out)->Release();
    *out = new TNxFont;
    CopyInto(*out);
}

void TNxFont::CopyInto(TNxFont* target) const
{
    target->number = number;
    target->type = type;
    target->kind = kind;
    target->size = size;
    target->style = style;
    target->weight = weight;
    target->pitchAndFamily = pitchAndFamily;
    target->fullName = fullName;
    target->faceName = faceName;
    target->m_kerning.reset();
}
