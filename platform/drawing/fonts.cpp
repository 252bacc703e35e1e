#include "platform/drawing/fonts.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/text.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include <harfbuzz/hb-ft.h>

#include <algorithm>
#include <cmath>
#include <cwctype>
#include <map>
#include <memory>
#include <mutex>
#include <tuple>

namespace
{
std::wstring lower(std::wstring text)
{
    std::transform(text.begin(), text.end(), text.begin(), [](wchar_t c) { return wchar_t(std::towlower(wint_t(c))); });
    return text;
}

std::string text_of(FcPattern* font, const char* property)
{
    FcChar8* text = nullptr;
    return FcPatternGetString(font, property, 0, &text) == FcResultMatch ? reinterpret_cast<char*>(text) : "";
}

int number_of(FcPattern* font, const char* property, int otherwise)
{
    int number = otherwise;
    FcPatternGetInteger(font, property, 0, &number);
    return number;
}

FontFace face_of(FcPattern* font)
{
    FontFace face;
    const std::string family = text_of(font, FC_FAMILY), style = text_of(font, FC_STYLE);
    std::string full = text_of(font, FC_FULLNAME);
    if (full.empty())
        full = family + " " + style;
    face.full_name = utf8_to_wide(full);
    face.family_name = utf8_to_wide(family);
    face.style_name = utf8_to_wide(style);
    double weight = FC_WEIGHT_REGULAR;
    FcPatternGetDouble(font, FC_WEIGHT, 0, &weight);
    face.weight = std::clamp(int32_t(std::lround(FcWeightToOpenTypeDouble(weight))), 100, 900);
    face.italic = number_of(font, FC_SLANT, FC_SLANT_ROMAN) != FC_SLANT_ROMAN;
    face.fixed_pitch = number_of(font, FC_SPACING, FC_PROPORTIONAL) >= FC_MONO;
    face.file = text_of(font, FC_FILE);
    face.index = number_of(font, FC_INDEX, 0);
    return face;
}

std::vector<FontFace> installed_fonts()
{
    std::vector<FontFace> faces;
    FcPattern* outlines = FcPatternBuild(nullptr, FC_OUTLINE, FcTypeBool, FcTrue, FC_SCALABLE, FcTypeBool, FcTrue,
                                         FC_VARIABLE, FcTypeBool, FcFalse, nullptr);
    FcObjectSet* properties =
        FcObjectSetBuild(FC_FAMILY, FC_STYLE, FC_FULLNAME, FC_WEIGHT, FC_SLANT, FC_SPACING, FC_FILE, FC_INDEX, nullptr);
    if (FcFontSet* set = FcFontList(nullptr, outlines, properties)) {
        for (int i = 0; i < set->nfont; ++i)
            faces.push_back(face_of(set->fonts[i]));
        FcFontSetDestroy(set);
    }
    FcObjectSetDestroy(properties);
    FcPatternDestroy(outlines);
    name_styles_apart(faces);
    std::sort(faces.begin(), faces.end(), [](const FontFace& a, const FontFace& b) {
        const std::wstring first = lower(a.full_name), second = lower(b.full_name);
        return first != second ? first < second : a.file < b.file;
    });
    return faces;
}

const std::vector<FontFace>& known_fonts()
{
    static const std::vector<FontFace> fonts = installed_fonts();
    return fonts;
}

// Faces stay open: outlines are read glyph by glyph.
class OpenFaces
{
public:
    OpenFaces() { FT_Init_FreeType(&m_library); }

    // Calls `use(face)` while nobody else does; false when the file cannot be read.
    template <class Use>
    bool With(const FontFace& font, Use use)
    {
        const std::lock_guard lock(m_mutex);
        const auto key = std::pair{font.file, font.index};
        auto found = m_faces.find(key);
        if (found == m_faces.end()) {
            FT_Face face = nullptr;
            if (font.file.empty() || FT_New_Face(m_library, font.file.c_str(), font.index, &face) != 0)
                return false;
            found = m_faces.emplace(key, face).first;
        }
        return use(found->second);
    }

private:
    std::mutex m_mutex;
    FT_Library m_library = nullptr;
    std::map<std::pair<std::string, int32_t>, FT_Face> m_faces;
};

OpenFaces& open_faces()
{
    static OpenFaces& faces = *new OpenFaces; // outlives everything that still draws at exit
    return faces;
}

// Collects an outline while it is decomposed.
struct OutlineReader {
    GlyphOutline& outline;
    float scale;

    OutlinePoint Point(const FT_Vector* at) const { return {float(at->x) * scale, float(at->y) * scale}; }

    static int Move(const FT_Vector* to, void* reader)
    {
        auto& self = *static_cast<OutlineReader*>(reader);
        self.outline.contours.push_back({self.Point(to), {}});
        return 0;
    }

    int Add(OutlineSegment::Kind kind, std::initializer_list<const FT_Vector*> points)
    {
        OutlineSegment segment{kind, {}};
        std::transform(points.begin(), points.end(), segment.points, [&](auto* at) { return Point(at); });
        outline.contours.back().segments.push_back(segment);
        return 0;
    }

    static int Line(const FT_Vector* to, void* reader)
    {
        return static_cast<OutlineReader*>(reader)->Add(OutlineSegment::Kind::Line, {to});
    }
    static int Quadratic(const FT_Vector* control, const FT_Vector* to, void* reader)
    {
        return static_cast<OutlineReader*>(reader)->Add(OutlineSegment::Kind::Quadratic, {control, to});
    }
    static int Cubic(const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* reader)
    {
        return static_cast<OutlineReader*>(reader)->Add(OutlineSegment::Kind::Cubic, {first, second, to});
    }
};

struct KernCharacter {
    char32_t character;
    FT_UInt glyph;
};

// The letters and signs of a font among which pairs are looked for.
std::vector<KernCharacter> kern_characters(FT_Face face, char32_t last)
{
    std::vector<KernCharacter> characters;
    FT_UInt glyph = 0;
    for (FT_ULong c = FT_Get_First_Char(face, &glyph); glyph != 0 && c <= last; c = FT_Get_Next_Char(face, c, &glyph))
        if (c > 0x20 && (c < 0x250 || (c >= 0x370 && c < 0x460) || c >= 0x2010))
            characters.push_back({char32_t(c), glyph});
    return characters;
}

void read_kern_table(FT_Face face, float scale, std::vector<KernPair>& pairs)
{
    const auto characters = kern_characters(face, 0x2122);
    for (const KernCharacter& first : characters)
        for (const KernCharacter& second : characters) {
            FT_Vector amount{};
            FT_Get_Kerning(face, first.glyph, second.glyph, FT_KERNING_UNSCALED, &amount);
            if (amount.x != 0)
                pairs.push_back({first.character, second.character, float(amount.x) * scale});
        }
}

// Fonts without a kerning table say it in their layout rules, which only shaping reads.
void shape_pairs(FT_Face face, float scale, std::vector<KernPair>& pairs)
{
    const std::unique_ptr<hb_face_t, decltype(&hb_face_destroy)> shapes(hb_ft_face_create_referenced(face),
                                                                        hb_face_destroy);
    const std::unique_ptr<hb_font_t, decltype(&hb_font_destroy)> font(hb_font_create(shapes.get()), hb_font_destroy);
    const std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> buffer(hb_buffer_create(), hb_buffer_destroy);
    const hb_feature_t only_kerning[] = {{HB_TAG('l', 'i', 'g', 'a'), 0, 0, unsigned(-1)},
                                         {HB_TAG('c', 'l', 'i', 'g'), 0, 0, unsigned(-1)}};
    for (const KernCharacter& first : kern_characters(face, 0xFF))
        for (const KernCharacter& second : kern_characters(face, 0xFF)) {
            const uint32_t text[] = {first.character, second.character};
            hb_buffer_clear_contents(buffer.get());
            hb_buffer_add_utf32(buffer.get(), text, 2, 0, 2);
            hb_buffer_guess_segment_properties(buffer.get());
            hb_shape(font.get(), buffer.get(), only_kerning, 2);
            unsigned count = 0;
            const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), &count);
            const int amount =
                count == 2 ? places[0].x_advance - hb_font_get_glyph_h_advance(font.get(), first.glyph) : 0;
            if (amount != 0)
                pairs.push_back({first.character, second.character, float(amount) * scale});
        }
}
} // namespace

void name_styles_apart(std::vector<FontFace>& faces)
{
    // Narrow and wide styles have longer names than the plain one.
    const auto distance = [](const FontFace& face) {
        return std::tuple(face.italic, std::abs(face.weight - 400), face.style_name.size(), face.style_name);
    };
    std::map<std::wstring, decltype(distance(faces.front()))> plainest;
    for (const FontFace& face : faces) {
        const auto [known, is_new] = plainest.emplace(face.full_name, distance(face));
        if (!is_new)
            known->second = std::min(known->second, distance(face));
    }
    for (FontFace& face : faces)
        if (distance(face) != plainest.at(face.full_name))
            face.full_name = face.family_name + L" " + face.style_name;
}

std::vector<FontFace> enumerate_fonts()
{
    return known_fonts();
}

FontFace find_font(const std::wstring& name, int32_t weight, bool italic)
{
    const std::wstring wanted = lower(name);
    const FontFace* best = nullptr;
    int best_distance = 0;
    for (const FontFace& face : known_fonts()) {
        if (!wanted.empty() && lower(face.full_name) == wanted && weight == 400 && !italic)
            return face;
        if (wanted.empty() || lower(face.family_name) != wanted)
            continue;
        const bool narrow = face.style_name.find(L"Condensed") != std::wstring::npos;
        const int distance = std::abs(face.weight - weight) + (face.italic != italic ? 1000 : 0) + (narrow ? 500 : 0);
        if (!best || distance < best_distance) {
            best = &face;
            best_distance = distance;
        }
    }
    if (best)
        return *best;

    const std::string families = wanted.empty() ? theme::interface_family : wide_to_utf8(name);
    FcPattern* pattern = FcPatternCreate();
    for (size_t start = 0; start < families.size();) {
        const size_t end = std::min(families.find(", ", start), families.size());
        const std::string family = families.substr(start, end - start);
        FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(family.c_str()));
        start = end + 2;
    }
    FcPatternAddInteger(pattern, FC_WEIGHT, FcWeightFromOpenType(weight));
    FcPatternAddInteger(pattern, FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcConfigSubstitute(nullptr, pattern, FcMatchPattern);
    FcDefaultSubstitute(pattern);
    FcResult result;
    FontFace face;
    if (FcPattern* match = FcFontMatch(nullptr, pattern, &result)) {
        face = face_of(match);
        FcPatternDestroy(match);
    }
    FcPatternDestroy(pattern);
    return face;
}

FontMetrics font_metrics(const FontFace& font, float size)
{
    FontMetrics metrics;
    open_faces().With(font, [&](FT_Face face) {
        const float scale = size / float(std::max<int>(face->units_per_EM, 1));
        metrics.ascent = float(face->ascender) * scale;
        metrics.descent = -float(face->descender) * scale;
        metrics.widest = float(face->max_advance_width) * scale;
        metrics.leading = std::max(0.f, float(face->height) * scale - metrics.ascent - metrics.descent);
        metrics.em = face->units_per_EM;
        return true;
    });
    return metrics;
}

bool glyph_outline(const FontFace& font, char32_t character, float size, GlyphOutline* outline)
{
    *outline = {};
    return open_faces().With(font, [&](FT_Face face) {
        const FT_UInt glyph = FT_Get_Char_Index(face, character);
        if (glyph == 0 || FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE) != 0 ||
            face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
            return false;
        const float scale = size / float(std::max<int>(face->units_per_EM, 1));
        outline->advance = float(face->glyph->metrics.horiAdvance) * scale;
        OutlineReader reader{*outline, scale};
        const FT_Outline_Funcs steps{
            OutlineReader::Move, OutlineReader::Line, OutlineReader::Quadratic, OutlineReader::Cubic, 0, 0};
        return FT_Outline_Decompose(&face->glyph->outline, &steps, &reader) == 0;
    });
}

std::vector<KernPair> kerning_pairs(const FontFace& font, float size)
{
    std::vector<KernPair> pairs;
    open_faces().With(font, [&](FT_Face face) {
        const float scale = size / float(std::max<int>(face->units_per_EM, 1));
        if (FT_HAS_KERNING(face))
            read_kern_table(face, scale, pairs);
        else
            shape_pairs(face, scale, pairs);
        return true;
    });
    return pairs;
}
