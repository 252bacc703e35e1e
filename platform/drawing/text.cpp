#include "platform/toolbox/text.h"
#include "platform/drawing/graphics_state.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/file_names.h"

// Text is laid out with whole-pixel advances in one context for measuring and drawing, so both agree.

namespace
{
PangoFontName description_of(const NativeFont& font)
{
    PangoFontName name(pango_font_description_new());
    int32_t weight = font.weight;
    bool italic = font.italic;
    if (font.family.empty()) {
        pango_font_description_set_family(name.get(), theme::interface_family);
    } else {
        const FontFace face = find_font(font.family, weight, italic);
        if (face.full_name == font.family) {
            weight = std::max(weight, face.weight);
            italic = italic || face.italic;
        }
        pango_font_description_set_family(name.get(), wide_to_utf8(face.family_name).c_str());
    }
    pango_font_description_set_weight(name.get(), PangoWeight(weight));
    pango_font_description_set_style(name.get(), italic ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);
    pango_font_description_set_absolute_size(name.get(), double(font.size) * PANGO_SCALE);
    return name;
}

// Layouts of one thread: the context that all share, and the font that the layout has now.
struct TextMachine {
    PangoContext* context;
    PangoLayout* layout;
    NativeFont font;

    TextMachine()
    {
        context = pango_font_map_create_context(pango_cairo_font_map_get_default());
        cairo_font_options_t* options = cairo_font_options_create();
        cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
        cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_SLIGHT);
        cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_ON);
        pango_cairo_context_set_font_options(context, options);
        cairo_font_options_destroy(options);
        layout = pango_layout_new(context);
        pango_layout_set_font_description(layout, description_of(font).get());
    }

    ~TextMachine()
    {
        g_object_unref(layout);
        g_object_unref(context);
    }
};

TextMachine& machine()
{
    thread_local TextMachine text;
    return text;
}

struct MarkedText {
    std::string text;
    int underlined = -1; // byte of the character that stood behind "&"
};

MarkedText without_marks(const std::wstring& text)
{
    MarkedText result;
    std::wstring plain;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == L'&' && i + 1 < text.size()) {
            ++i;
            if (text[i] != L'&' && result.underlined < 0)
                result.underlined = int(wide_to_utf8(plain).size());
        }
        plain += text[i];
    }
    result.text = wide_to_utf8(plain);
    return result;
}

// A hyphen in a broken path or number would pass for a part of it.
PangoAttrList* without_hyphens()
{
    static PangoAttrList* const attributes = [] {
        PangoAttrList* list = pango_attr_list_new();
        pango_attr_list_insert(list, pango_attr_insert_hyphens_new(false));
        return list;
    }();
    return attributes;
}

void set_text(PangoLayout* layout, const std::wstring& text, bool mnemonic, bool underline)
{
    const std::wstring shown = without_broken_bytes(text);
    const MarkedText marked = mnemonic ? without_marks(shown) : MarkedText{wide_to_utf8(shown)};
    pango_layout_set_text(layout, marked.text.data(), int(marked.text.size()));
    if (marked.underlined < 0 && !underline) {
        pango_layout_set_attributes(layout, without_hyphens());
        return;
    }
    PangoAttrList* attributes = pango_attr_list_copy(without_hyphens());
    PangoAttribute* line = pango_attr_underline_new(underline ? PANGO_UNDERLINE_SINGLE : PANGO_UNDERLINE_LOW);
    if (!underline) {
        line->start_index = guint(marked.underlined);
        line->end_index = line->start_index + 1;
    }
    pango_attr_list_insert(attributes, line);
    pango_layout_set_attributes(layout, attributes);
    pango_attr_list_unref(attributes);
}

void set_frame(PangoLayout* layout, float width, bool wrap, bool ellipsis, Align align)
{
    pango_layout_set_width(layout, wrap || ellipsis ? int(std::max(width, 0.f) * PANGO_SCALE) : -1);
    pango_layout_set_wrap(layout, PANGO_WRAP_WORD_CHAR);
    pango_layout_set_ellipsize(layout, ellipsis ? PANGO_ELLIPSIZE_END : PANGO_ELLIPSIZE_NONE);
    pango_layout_set_alignment(layout, align == Align::Near     ? PANGO_ALIGN_LEFT
                                       : align == Align::Centre ? PANGO_ALIGN_CENTER
                                                                : PANGO_ALIGN_RIGHT);
}

float offset(Align align, float room, float size)
{
    return align == Align::Near ? 0 : align == Align::Far ? room - size : std::floor((room - size) / 2);
}
} // namespace

PangoLayout* text_layout(const NativeFont& font)
{
    TextMachine& text = machine();
    if (text.font != font) {
        text.font = font;
        pango_layout_set_font_description(text.layout, description_of(font).get());
    }
    return text.layout;
}

void Graphics::SetFont(const NativeFont& font)
{
    m_state->font = font;
}

const NativeFont& Graphics::Font() const
{
    return m_state->font;
}

FontMetrics Graphics::Metrics()
{
    return text_metrics(m_state->font);
}

void Graphics::State::DrawLayout(PangoLayout* layout, float x, float y, uint32_t colour)
{
    PangoRectangle ink;
    pango_layout_get_pixel_extents(layout, &ink, nullptr);
    set_source_colour(Cairo(), colour);
    cairo_move_to(Cairo(), x, y);
    pango_cairo_show_layout(Cairo(), layout);
    Touch(x + ink.x, y + ink.y, x + ink.x + ink.width, y + ink.y + ink.height);
}

void Graphics::DrawString(const std::wstring& text, float x, float baseline, uint32_t colour)
{
    PangoLayout* layout = text_layout(m_state->font);
    set_text(layout, text, false, m_state->font.underline);
    set_frame(layout, 0, false, false, Align::Near);
    const float top = baseline - float(pango_layout_get_baseline(layout)) / PANGO_SCALE;
    m_state->DrawLayout(layout, x, std::round(top), colour);
}

void Graphics::DrawString(const std::wstring& text, const FRect& rect, uint32_t colour, const TextLayout& form)
{
    PangoLayout* layout = text_layout(m_state->font);
    set_text(layout, text, form.mnemonic, m_state->font.underline);
    set_frame(layout, rect.width, form.wrap, form.ellipsis, form.horizontal);
    PangoRectangle logical;
    pango_layout_get_pixel_extents(layout, nullptr, &logical);
    const bool placed = form.wrap || form.ellipsis; // then the layout itself aligns within the width
    const float x = placed ? 0 : offset(form.horizontal, rect.width, float(logical.width));
    const float y = offset(form.vertical, rect.height, float(logical.height));
    m_state->DrawLayout(layout, rect.x + x, rect.y + y, colour);
}

SIZE Graphics::MeasureString(const std::wstring& text, float wrap_width, bool mnemonic)
{
    PangoLayout* layout = text_layout(m_state->font);
    set_text(layout, text, mnemonic, false);
    set_frame(layout, wrap_width, wrap_width > 0, false, Align::Near);
    SIZE size;
    pango_layout_get_pixel_size(layout, &size.cx, &size.cy);
    return size;
}

std::vector<std::wstring> wrapped_lines(const std::wstring& text, const NativeFont& font, float wrap_width)
{
    PangoLayout* layout = text_layout(font);
    set_text(layout, text, false, false);
    set_frame(layout, wrap_width, true, false, Align::Near);
    const std::string_view bytes = pango_layout_get_text(layout);
    std::vector<std::wstring> lines;
    for (const GSList* at = pango_layout_get_lines_readonly(layout); at; at = at->next) {
        const auto* line = static_cast<const PangoLayoutLine*>(at->data);
        std::string_view part = bytes.substr(size_t(line->start_index), size_t(line->length));
        part.remove_suffix(part.ends_with(' ')); // where it was broken
        lines.push_back(utf8_to_wide(part));
    }
    return lines;
}

SIZE measure_text(const std::wstring& text, const NativeFont& font, float wrap_width)
{
    Graphics nowhere{Surface{}};
    nowhere.SetFont(font);
    return nowhere.MeasureString(text, wrap_width);
}

namespace
{
FontMetrics measured_metrics(const NativeFont& font)
{
    PangoLayout* layout = text_layout(font);
    PangoFontMetrics* metrics =
        pango_context_get_metrics(pango_layout_get_context(layout), pango_layout_get_font_description(layout), nullptr);
    FontMetrics result = font_metrics(find_font(font.family, font.weight, font.italic), font.size);
    result.ascent = std::ceil(float(pango_font_metrics_get_ascent(metrics)) / PANGO_SCALE);
    result.descent = std::ceil(float(pango_font_metrics_get_descent(metrics)) / PANGO_SCALE);
    pango_font_metrics_unref(metrics);
    return result;
}
} // namespace

FontMetrics text_metrics(const NativeFont& font)
{
    thread_local std::vector<std::pair<NativeFont, FontMetrics>> known;
    const auto found = std::find_if(known.begin(), known.end(), [&](const auto& entry) { return entry.first == font; });
    if (found != known.end())
        return found->second;
    if (known.size() >= 64)
        known.clear();
    known.emplace_back(font, measured_metrics(font));
    return known.back().second;
}
