#include "platform/drawing/fonts.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/text.h"

#include <fontconfig/fontconfig.h>
#include <fribidi.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_OUTLINE_H
#include <harfbuzz/hb-ft.h>

#include <algorithm>
#include <cmath>
#include <cwctype>
#include <map>
#include <memory>
#include <mutex>
#include <new>
#include <numeric>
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

bool outline_of(FT_Face face, FT_UInt glyph, float size, GlyphOutline& outline)
{
    if (glyph == 0 || FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE) != 0 ||
        face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return false;
    const float scale = size / float(std::max<int>(face->units_per_EM, 1));
    outline.advance = float(face->glyph->metrics.horiAdvance) * scale;
    OutlineReader reader{outline, scale};
    const FT_Outline_Funcs steps{
        OutlineReader::Move, OutlineReader::Line, OutlineReader::Quadratic, OutlineReader::Cubic, 0, 0};
    return FT_Outline_Decompose(&face->glyph->outline, &steps, &reader) == 0;
}

// --- What shaping asks of a face, in font units. By itself it reads no Type 1 fonts.

hb_bool_t glyph_of(hb_font_t*, void* face, hb_codepoint_t letter, hb_codepoint_t* glyph, void*)
{
    *glyph = FT_Get_Char_Index(static_cast<FT_Face>(face), letter);
    return *glyph != 0;
}

hb_position_t advance_of(hb_font_t*, void* face, hb_codepoint_t glyph, void*)
{
    FT_Fixed advance = 0;
    FT_Get_Advance(static_cast<FT_Face>(face), glyph, FT_LOAD_NO_SCALE, &advance);
    return hb_position_t(advance);
}

// Where the font doesn't tell the places of marks, they follow from these.
hb_bool_t extents_of(hb_font_t*, void* data, hb_codepoint_t glyph, hb_glyph_extents_t* extents, void*)
{
    const auto face = static_cast<FT_Face>(data);
    if (FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE) != 0)
        return false;
    const FT_Glyph_Metrics& metrics = face->glyph->metrics;
    *extents = {hb_position_t(metrics.horiBearingX), hb_position_t(metrics.horiBearingY), hb_position_t(metrics.width),
                -hb_position_t(metrics.height)};
    return true;
}

hb_font_funcs_t* shape_functions()
{
    static hb_font_funcs_t* const functions = [] {
        hb_font_funcs_t* const made = hb_font_funcs_create();
        hb_font_funcs_set_nominal_glyph_func(made, glyph_of, nullptr, nullptr);
        hb_font_funcs_set_glyph_h_advance_func(made, advance_of, nullptr, nullptr);
        hb_font_funcs_set_glyph_extents_func(made, extents_of, nullptr, nullptr);
        return made;
    }();
    return functions;
}

// Faces stay open, and so do these. Only while nobody else uses the face.
hb_font_t* shapes_of(FT_Face face)
{
    static auto& known = *new std::map<FT_Face, hb_font_t*>; // as long as the faces
    hb_font_t*& shapes = known[face];
    if (!shapes) {
        hb_face_t* const tables = hb_ft_face_create_referenced(face);
        shapes = hb_font_create(tables);
        hb_face_destroy(tables);
        if (const FT_Long style = face->face_index >> 16; style > 0) // of a variable font
            hb_font_set_var_named_instance(shapes, unsigned(style - 1));
        hb_font_set_funcs(shapes, shape_functions(), face, nullptr);
    }
    return shapes;
}

// Letters stay apart, so that each can be chosen, coloured and moved, and where no writing needs it, neighbours don't
// change them: "->" is no arrow.
constexpr hb_feature_t separate_letters[] = {{HB_TAG('l', 'i', 'g', 'a'), 0, 0, unsigned(-1)},
                                             {HB_TAG('c', 'l', 'i', 'g'), 0, 0, unsigned(-1)},
                                             {HB_TAG('c', 'a', 'l', 't'), 0, 0, unsigned(-1)}};
constexpr unsigned needed_by_all_writings = 2; // of them

bool has_plain_letters(hb_script_t script)
{
    return script == HB_SCRIPT_LATIN || script == HB_SCRIPT_GREEK || script == HB_SCRIPT_CYRILLIC ||
           script == HB_SCRIPT_COMMON;
}

// The writing of each letter. Signs that all writings share belong to the letters before them, or else behind them.
std::vector<hb_script_t> scripts_of(std::u32string_view line)
{
    std::vector<hb_script_t> scripts(line.size());
    const auto is_shared = [](hb_script_t script) {
        return script == HB_SCRIPT_COMMON || script == HB_SCRIPT_INHERITED || script == HB_SCRIPT_UNKNOWN;
    };
    std::ranges::transform(line, scripts.begin(),
                           [](char32_t letter) { return hb_unicode_script(hb_unicode_funcs_get_default(), letter); });
    const auto first = std::ranges::find_if_not(scripts, is_shared);
    hb_script_t script = first != scripts.end() ? *first : HB_SCRIPT_COMMON;
    for (hb_script_t& each : scripts)
        each = script = is_shared(each) ? script : each;
    return scripts;
}

// Which way each letter runs, and the letters as they stand from left to right.
struct LineOrder {
    std::vector<FriBidiCharType> types;
    std::vector<FriBidiLevel> levels; // odd: leftwards
    std::vector<FriBidiStrIndex> order;
    std::vector<uint32_t> carriers; // the letter that a mark stands on; for others themselves

    explicit LineOrder(std::u32string_view line) : types(line.size()), levels(line.size()), order(line.size())
    {
        const auto* const text = reinterpret_cast<const FriBidiChar*>(line.data());
        const auto length = FriBidiStrIndex(line.size());
        std::vector<FriBidiBracketType> brackets(line.size());
        FriBidiParType direction = FRIBIDI_PAR_ON;
        std::iota(order.begin(), order.end(), 0);
        fribidi_get_bidi_types(text, length, types.data());
        fribidi_get_bracket_types(text, length, types.data(), brackets.data());
        if (!fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), length, &direction, levels.data()) ||
            !fribidi_reorder_line(0, types.data(), length, 0, direction, levels.data(), nullptr, order.data()))
            throw std::bad_alloc();
        for (uint32_t i = 0; i < line.size(); ++i)
            carriers.push_back(types[i] == FRIBIDI_TYPE_NSM && i > 0 ? carriers[i - 1] : i);
    }
    bool RunsLeft(FriBidiStrIndex letter) const { return levels[size_t(letter)] & 1; }
};

// Of two letters as the font usually sets them, perhaps as one sign.
int usual_width(hb_font_t* font, std::u32string_view letters, hb_script_t script)
{
    const std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> pair(hb_buffer_create(), hb_buffer_destroy);
    hb_buffer_add_utf32(pair.get(), reinterpret_cast<const uint32_t*>(letters.data()), int(letters.size()), 0, -1);
    hb_buffer_set_script(pair.get(), script);
    hb_buffer_set_direction(pair.get(), HB_DIRECTION_LTR);
    hb_shape(font, pair.get(), nullptr, 0);
    unsigned count = 0;
    const hb_glyph_position_t* const places = hb_buffer_get_glyph_positions(pair.get(), &count);
    return std::accumulate(places, places + count, 0,
                           [](int sum, const hb_glyph_position_t& place) { return sum + place.x_advance; });
}

// Fonts may add room behind a letter that they would join to the next one: "f ish". Where both stay apart, it has none.
int advance_without_gap(hb_font_t* font, const hb_glyph_info_t* glyph, int advance, std::u32string_view line,
                        hb_script_t script)
{
    const hb_glyph_info_t& next = glyph[1];
    const int own = hb_font_get_glyph_h_advance(font, glyph->codepoint);
    if (advance <= own || next.cluster != glyph->cluster + 1)
        return advance;
    const int apart = advance + hb_font_get_glyph_h_advance(font, next.codepoint);
    return usual_width(font, line.substr(glyph->cluster, 2), script) < apart ? own : advance;
}

// Neighbours that are shaped together.
struct LetterRun {
    unsigned first; // in the text, though it may stand rightmost
    int length;
    hb_script_t script;
    bool leftwards;
};

// From left to right.
std::vector<LetterRun> runs_of(std::u32string_view line, const LineOrder& letters)
{
    const std::vector<hb_script_t> scripts = scripts_of(line);
    const auto is_plain_blank = [&](FriBidiStrIndex letter) { // as wide beside every letter
        return line[size_t(letter)] == U' ' && has_plain_letters(scripts[size_t(letter)]);
    };
    const auto belong_together = [&](FriBidiStrIndex left, FriBidiStrIndex right) {
        return letters.levels[size_t(left)] == letters.levels[size_t(right)] &&
               scripts[size_t(left)] == scripts[size_t(right)] && is_plain_blank(left) == is_plain_blank(right) &&
               right == left + (letters.RunsLeft(left) ? -1 : 1);
    };
    std::vector<LetterRun> runs;
    const std::vector<FriBidiStrIndex>& order = letters.order;
    for (size_t start = 0, end; start < order.size(); start = end) {
        for (end = start + 1; end < order.size() && belong_together(order[end - 1], order[end]);)
            ++end;
        const FriBidiStrIndex first = std::min(order[start], order[end - 1]);
        runs.push_back({unsigned(first), int(end - start), scripts[size_t(first)], letters.RunsLeft(first)});
    }
    return runs;
}

void lay_run(hb_font_t* font, std::u32string_view line, const LetterRun& run, float scale, std::vector<LaidGlyph>& laid)
{
    const bool plain = has_plain_letters(run.script);
    const std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> buffer(hb_buffer_create(), hb_buffer_destroy);
    hb_buffer_set_cluster_level(buffer.get(), HB_BUFFER_CLUSTER_LEVEL_MONOTONE_CHARACTERS);
    hb_buffer_add_utf32(buffer.get(), reinterpret_cast<const uint32_t*>(line.data()), int(line.size()), run.first,
                        run.length);
    hb_buffer_set_script(buffer.get(), run.script);
    hb_buffer_set_direction(buffer.get(), run.leftwards ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_shape(font, buffer.get(), separate_letters, plain ? std::size(separate_letters) : needed_by_all_writings);
    unsigned count = 0;
    const hb_glyph_info_t* const glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* const places = hb_buffer_get_glyph_positions(buffer.get(), &count);
    for (unsigned i = 0; i < count; ++i) {
        int advance = places[i].x_advance;
        if (plain && !run.leftwards && i + 1 < count)
            advance = advance_without_gap(font, &glyphs[i], advance, line, run.script);
        laid.push_back({.letter = glyphs[i].cluster,
                        .number = glyphs[i].codepoint,
                        .advance = float(advance) * scale,
                        .offset = {float(places[i].x_offset) * scale, float(places[i].y_offset) * scale},
                        .leftwards = run.leftwards});
    }
}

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
    hb_font_t* const font = shapes_of(face);
    const std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> buffer(hb_buffer_create(), hb_buffer_destroy);
    for (const KernCharacter& first : kern_characters(face, 0xFF))
        for (const KernCharacter& second : kern_characters(face, 0xFF)) {
            const uint32_t text[] = {first.character, second.character};
            hb_buffer_clear_contents(buffer.get());
            hb_buffer_add_utf32(buffer.get(), text, 2, 0, 2);
            hb_buffer_guess_segment_properties(buffer.get());
            hb_shape(font, buffer.get(), separate_letters, std::size(separate_letters));
            unsigned count = 0;
            const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), &count);
            const int amount = count == 2 ? places[0].x_advance - hb_font_get_glyph_h_advance(font, first.glyph) : 0;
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
    return open_faces().With(
        font, [&](FT_Face face) { return outline_of(face, FT_Get_Char_Index(face, character), size, *outline); });
}

bool numbered_glyph_outline(const FontFace& font, uint32_t number, float size, GlyphOutline* outline)
{
    *outline = {};
    return open_faces().With(font, [&](FT_Face face) { return outline_of(face, number, size, *outline); });
}

std::vector<LaidGlyph> lay_line(const FontFace& font, std::u32string_view line, float size)
{
    std::vector<LaidGlyph> laid;
    const LineOrder letters(line);
    const std::vector<LetterRun> runs = runs_of(line, letters);
    open_faces().With(font, [&](FT_Face face) {
        const float scale = size / float(std::max<int>(face->units_per_EM, 1));
        for (const LetterRun& run : runs)
            lay_run(shapes_of(face), line, run, scale, laid);
        return true;
    });
    for (LaidGlyph& glyph : laid)
        glyph.carrier = letters.carriers[glyph.letter];
    return laid;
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
