#include "tavolin/text/text_object.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/shapes/coverage_bitmap.h"
#include "tavolin/text/text_fonts.h"

#include <atomic>
#include <numbers>
#include <utility>

namespace
{

constexpr float least_change = 0.005f;
constexpr double points_per_inch = 72.27;
constexpr double size_factor = 2.05 / 3;

bool is_usable(float value)
{
    return std::abs(value) < 1e6f; // and a number
}

void take(float& value, float wanted, float tolerance = 0)
{
    if (is_usable(wanted) && std::abs(wanted - value) > tolerance)
        value = wanted;
}

void take(TextEffect& effect, const TextEffect& wanted)
{
    effect.colour = wanted.colour & 0xFFFFFF;
    take(effect.opacity, std::clamp(wanted.opacity, 0.0f, 1.0f),
         wanted.opacity == 0 || wanted.opacity == 1 ? 0 : least_change);
    take(effect.blur, wanted.blur, wanted.blur == 0 ? 0 : least_change);
    take(effect.motion_direction, wanted.motion_direction, least_change);
    effect.blur_method = wanted.blur_method;
    effect.composite_method = wanted.composite_method;
}

TextJustification justification_of(int32_t stored)
{
    return stored == 0 || stored == 1 ? TextJustification(stored) : TextJustification::Right;
}

CurveMode curve_mode_of(CurveMode stored)
{
    return stored == CurveMode::Upright || stored == CurveMode::Turning ? stored : CurveMode::Straight;
}

void place_letters(text_block& text)
{
    text.drawn.clear();
    text.outline_bounds = {};
    if (!text.style.font)
        return;
    const DrawingTransform matrix = text_matrix(text);
    const std::vector<PlacedLetter>& letters = text.placement.Letters();
    size_t last = letters.size();
    for (const PlacedGlyph& glyph : text.placement.Glyphs()) {
        const LetterOutline& outline = outline_of_glyph(*text.style.font, glyph.number);
        if (outline.contours.empty())
            continue;
        const PlacedLetter& letter = letters[glyph.letter];
        const PlanePoint reference = transformed(matrix, letters[glyph.carrier].Centre());
        if (std::exchange(last, glyph.letter) != glyph.letter)
            text.drawn.emplace_back().code = letter.code;
        DrawnLetter& drawn = text.drawn.back();
        const auto placed = [&](PlanePoint point) {
            const PlanePoint in_text = letter.position + glyph.offset + point;
            const PlanePoint at = text.curve.CurvePointAt(transformed(matrix, in_text), reference);
            drawn.bounds.Add(at);
            return at;
        };
        for (const LetterContour& contour : outline.contours) {
            LetterContour& made = drawn.contours.emplace_back();
            made.start = placed(contour.start);
            for (const OutlinePiece& piece : contour.pieces)
                made.pieces.push_back({placed(piece.c1), placed(piece.c2), placed(piece.end)});
        }
        text.outline_bounds.Add(drawn.bounds);
    }
}

TextRect grown_for_blur(const TextRect& bounds, const TextEffect& effect)
{
    const BlurMargins margins = effect.blur_method == 0 ? blur_extent(std::abs(effect.blur))
                                                        : directional_blur_extent(effect.blur, effect.motion_direction);
    return bounds.Grown(margins.h, margins.v);
}

// An empty text keeps a place in the stack of layers, and something to point at.
void update_text_bounds(text_block& text)
{
    TextRect bounds = text_fill_bounds(text);
    bounds.Add(text_shadow_bounds(text));
    if (bounds.IsEmpty())
        for (const PlanePoint corner : text.placement.CellBounds().Corners()) // wherever the caret stands
            bounds.Add(place_in_document(text, corner));
    const Rect pixels = bounds.Grown(1, 1).Pixels();
    cruiser& layer = *text.layer;
    layer.bounds = pixels;
    layer.origin_h = pixels.left;
    layer.origin_v = pixels.top;
    set_layer_panel_flag(layer, true);
    forget_thumbnails(&layer);
    if (text.document && text.document->thumbnails)
        thumbnail_cache_clear(*text.document->thumbnails);
}

bool ends_line(wchar_t code)
{
    return (code >= L'\n' && code <= L'\r') || code == 0x85 || code == 0x2028 || code == 0x2029;
}

// They tell others where lines may end, and how letters look. Marks for the way in which letters run stay: lines are
// laid out by them.
bool is_never_seen(wchar_t code)
{
    constexpr std::pair<wchar_t, wchar_t> ranges[] = {{0xAD, 0xAD},     {0x200B, 0x200B}, {0x2060, 0x2065},
                                                      {0x206A, 0x206F}, {0xFE00, 0xFE0F}, {0xFEFF, 0xFEFF}};
    return std::ranges::any_of(ranges, [=](const auto& range) { return code >= range.first && code <= range.second; });
}

} // namespace

void LetterStyle::Justify(int32_t how)
{
    justification = how;
    centering = float(justification_of(how)) / 2;
}

float LetterStyle::LetterSize() const
{
    return std::abs(point_size) * (IsMirrored() ? std::abs(ratio) + std::abs(1 - ratio) : 1);
}

void LetterStyle::SetLetterSize(float size)
{
    point_size = IsMirrored() ? point_size * size / LetterSize() : size;
}

bool set_text_style(text_block& text, const LetterStyle& wanted)
{
    LetterStyle style = text.style;
    if (wanted.font)
        style.font = wanted.font;
    style.justification = wanted.justification;
    if (wanted.point_size != 0)
        take(style.point_size, wanted.point_size);
    if (wanted.ratio != 0 && wanted.ratio != 1)
        take(style.ratio, wanted.ratio);
    take(style.angle, wanted.angle);
    take(style.slant, wanted.slant);
    take(style.tracking, wanted.tracking);
    take(style.leading, wanted.leading);
    style.shadow_method = wanted.shadow_method;
    style.curve_mode = curve_mode_of(wanted.curve_mode);
    take(style.centering, wanted.centering);
    take(style.fill, wanted.fill);
    take(style.shadow, wanted.shadow);
    take(style.shadow_x, wanted.shadow_x);
    take(style.shadow_y, wanted.shadow_y);
    if (style == text.style)
        return false;
    text.style = style;
    lay_text_out(text);
    return true;
}

void lay_text_out(text_block& text)
{
    const LetterStyle& style = text.style;
    text.placement.SetSpacing({style.font, style.tracking, style.leading, justification_of(style.justification)});
    text.curve.SetCurveMode(style.curve_mode);
    text.curve.SetCurveCentering(style.centering);
    text.curve.SetGlyphOrientationAngle(style.angle);
    place_letters(text);
    static std::atomic<uint64_t> layouts = 0;
    text.layout = ++layouts;
    update_text_bounds(text);
}

void move_text_to(text_block& text, PlanePoint origin)
{
    text.curve.TranslateCurve(origin - text.curve.Origin());
    lay_text_out(text);
}

double pixels_per_point(const text_block& text)
{
    const float resolution = text.document ? text.document->resolution : 0;
    return (resolution > 0 ? resolution : 72) / points_per_inch * size_factor;
}

// The ratio divides the size between width and height, so each unit gets half of a 12th.
DrawingTransform text_matrix(const text_block& text)
{
    const LetterStyle& style = text.style;
    const double size = style.point_size * pixels_per_point(text) / 12;
    const double width = style.ratio * size, height = (1 - style.ratio) * size;
    const double angle = text.curve.IsCurved() ? 0 : style.angle;
    const double s = std::sin(angle), c = std::cos(angle);
    return {c * width, -s * width, height * (s + c * style.slant), height * (c - s * style.slant), 0, 0};
}

PlanePoint place_in_document(const text_block& text, PlanePoint in_text, PlanePoint reference)
{
    const DrawingTransform matrix = text_matrix(text);
    return text.curve.CurvePointAt(transformed(matrix, in_text), transformed(matrix, reference));
}

bool has_shadow(const text_block& text)
{
    return text.style.shadow_method != TextShadow::None && text.style.shadow.opacity != 0;
}

TextRect layer_rect(const text_cruiser& layer)
{
    const Rect& bounds = layer.bounds;
    return {double(bounds.left), double(bounds.top), double(bounds.right), double(bounds.bottom)};
}

TextRect text_fill_bounds(const text_block& text)
{
    return grown_for_blur(text.outline_bounds, text.style.fill);
}

TextRect text_shadow_bounds(const text_block& text)
{
    if (!has_shadow(text))
        return {};
    const LetterStyle& style = text.style;
    return grown_for_blur(text.outline_bounds.Moved({style.shadow_x, style.shadow_y}), style.shadow);
}

std::wstring letters_of(std::wstring_view text)
{
    std::wstring letters;
    for (size_t i = 0; i < text.size(); ++i) {
        const wchar_t code = text[i];
        if (code == L'\n' && i > 0 && text[i - 1] == L'\r')
            continue;
        if (ends_line(code))
            letters += line_break;
        else if (code == L'\t')
            letters += L' ';
        else if (code >= L' ' && code != 0x7F && !is_never_seen(code))
            letters += code;
    }
    return letters;
}

std::wstring letters_of_stored_text(std::wstring text)
{
    constexpr wchar_t soft_hyphen = 0xAD;
    std::ranges::replace(text, soft_hyphen, L'-');
    std::erase_if(text, [](wchar_t code) { return code > L'\r' && ends_line(code); });
    return letters_of(text);
}
