#include "tavolin/shapes/attribute_scripts.h"

#include "tavolin/document/canvas.h"
#include "tavolin/scripts/script_text.h"

#include <algorithm>
#include <cstdio>
#include <functional>
#include <span>

namespace
{

constexpr uint16_t look_opcode = 214, default_opcode = 227;

// An attribute of the look as a number of a script. Opacities are 16.16 there, with 1.0 for all of it.
enum class NumberForm { Short, Colour, Fixed };

struct AttributeForm {
    const char* keyword;         // of a line of its own
    const char* default_keyword; // among the defaults
    NumberForm form;
    double most;
    const char* format; // of the number
    int32_t (*get)(const ShapeLook& look);
    void (*set)(ShapeLook& look, int32_t value);
};

uint16_t opacity_of(int32_t value)
{
    return uint16_t(std::clamp(value, 0, 0xFFFF));
}

// In the order of ShapeAttribute; the name has none.
constexpr AttributeForm forms[] = {
    {"stroke", "stroke", NumberForm::Short, 1, "%d", [](const ShapeLook& l) { return int32_t(l.stroked); },
     [](ShapeLook& l, int32_t v) { l.stroked = v != 0; }},
    {"stroke_color", "s_color", NumberForm::Colour, 255, "%d",
     [](const ShapeLook& l) { return int32_t(l.stroke_colour); },
     [](ShapeLook& l, int32_t v) { l.stroke_colour = uint32_t(v) & 0xFFFFFF; }},
    {"stroke_width", "s_width", NumberForm::Fixed, 50, "%4.1f", [](const ShapeLook& l) { return l.stroke_width; },
     [](ShapeLook& l, int32_t v) { l.stroke_width = std::max(v, 0); }},
    {"stroke_opacity", "s_opacity", NumberForm::Fixed, 1, "%5.3f",
     [](const ShapeLook& l) { return int32_t(l.stroke_opacity); },
     [](ShapeLook& l, int32_t v) { l.stroke_opacity = opacity_of(v); }},
    {"cap", "cap", NumberForm::Short, 2, "%d", [](const ShapeLook& l) { return int32_t(l.cap); },
     [](ShapeLook& l, int32_t v) { l.cap = int16_t(std::clamp(v, 0, 2)); }},
    {"join", "join", NumberForm::Short, 2, "%d", [](const ShapeLook& l) { return int32_t(l.join); },
     [](ShapeLook& l, int32_t v) { l.join = int16_t(std::clamp(v, 0, 2)); }},
    {"miter_limit", "m_limit", NumberForm::Fixed, 50, "%4.1f", [](const ShapeLook& l) { return l.miter_limit; },
     [](ShapeLook& l, int32_t v) { l.miter_limit = v; }},
    {"fill", "fill", NumberForm::Short, 1, "%d", [](const ShapeLook& l) { return int32_t(l.filled); },
     [](ShapeLook& l, int32_t v) { l.filled = v != 0; }},
    {"fill_color", "f_color", NumberForm::Colour, 255, "%d", [](const ShapeLook& l) { return int32_t(l.fill_colour); },
     [](ShapeLook& l, int32_t v) { l.fill_colour = uint32_t(v) & 0xFFFFFF; }},
    {"fill_opacity", "f_opacity", NumberForm::Fixed, 1, "%5.3f",
     [](const ShapeLook& l) { return int32_t(l.fill_opacity); },
     [](ShapeLook& l, int32_t v) { l.fill_opacity = opacity_of(v); }},
    {"even_odd_fill", "eo_fill", NumberForm::Short, 1, "%d", [](const ShapeLook& l) { return int32_t(l.even_odd); },
     [](ShapeLook& l, int32_t v) { l.even_odd = v != 0; }},
    {"flatness", "flatness", NumberForm::Fixed, 100, "%4.1f",
     [](const ShapeLook& l) { return int32_t(l.flatness) * 0x10000; },
     [](ShapeLook& l, int32_t v) { l.flatness = int16_t((v + 0x8000) >> 16); }},
};
constexpr size_t name_index = size_t(ShapeAttribute::Name);
static_assert(std::size(forms) == name_index);

// --- Records

// Where a record is written to: one session, or all that record.
struct RecordTarget {
    std::function<void(int16_t)> put_short;
    std::function<void(int32_t)> put_long;
    std::function<void(const std::string&)> put_text;
    std::function<void(const ScriptRecordHeader&)> put_header;
};

RecordTarget into(ScriptSession& session)
{
    return {[&](int16_t value) { session_put_short(session, value); },
            [&](int32_t value) { session_put_long(session, value); },
            [&](const std::string& text) { session_put_text(session, text); },
            [&](const ScriptRecordHeader& header) { session_put_header(session, header); }};
}

RecordTarget all_recordings()
{
    return {record_script_short, record_script_long, record_script_text, record_script_header};
}

int32_t size_of(const AttributeForm& form)
{
    return form.form == NumberForm::Short ? 2 : 4;
}

void put_number(const RecordTarget& target, const AttributeForm& form, const ShapeLook& look)
{
    if (form.form == NumberForm::Short)
        target.put_short(int16_t(form.get(look)));
    else
        target.put_long(form.get(look));
}

bool get_number(ScriptSession& session, const AttributeForm& form, ShapeLook& look)
{
    int32_t value = 0;
    int16_t number = 0;
    if (form.form == NumberForm::Short) {
        if (!session_get_short(session, number))
            return false;
        value = number;
    } else if (!session_get_long(session, value)) {
        return false;
    }
    form.set(look, value);
    return true;
}

void put_look(const RecordTarget& target, const ShapeLook& look, const ShapeAttributeSet& which)
{
    int32_t length = 8 + 2 * int32_t(shape_attribute_count);
    for (size_t i = 0; i < name_index; ++i)
        length += which[i] ? size_of(forms[i]) : 0;
    length += which[name_index] ? pstring_size(look.name) : 0;
    target.put_header({look_opcode, 0, length});
    for (size_t i = 0; i < shape_attribute_count; ++i)
        target.put_short(which[i]);
    for (size_t i = 0; i < name_index; ++i)
        if (which[i])
            put_number(target, forms[i], look);
    if (which[name_index])
        target.put_text(look.name);
}

bool get_look(ScriptSession& session, ShapeLook& look, ShapeAttributeSet& which)
{
    for (size_t i = 0; i < shape_attribute_count; ++i) {
        int16_t present = 0;
        if (!session_get_short(session, present))
            return false;
        which[i] = present != 0;
    }
    for (size_t i = 0; i < name_index; ++i)
        if (which[i] && !get_number(session, forms[i], look))
            return false;
    if (!which[name_index])
        return true;
    return session_get_text(session, look.name);
}

void put_default(const RecordTarget& target, const ShapeLook& look)
{
    int32_t length = 8;
    for (const AttributeForm& form : forms)
        length += size_of(form);
    target.put_header({default_opcode, 0, length});
    for (const AttributeForm& form : forms)
        put_number(target, form, look);
}

// --- Text

std::string number_text(const AttributeForm& form, const char* keyword, const ShapeLook& look)
{
    const int32_t value = form.get(look);
    if (form.form == NumberForm::Colour)
        return std::string(keyword) + ' ' + script_colour(uint32_t(value));
    char number[64];
    if (form.form == NumberForm::Short)
        std::snprintf(number, sizeof number, "%d", value);
    else
        std::snprintf(number, sizeof number, form.format, value / 65536.0);
    return std::string(keyword) + ' ' + number;
}

// What follows the keyword.
bool read_number(ScriptTextCursor& text, const AttributeForm& form, ShapeLook& look)
{
    int32_t value = 0;
    uint32_t colour = 0;
    int16_t number = 0;
    switch (form.form) {
    case NumberForm::Colour:
        if (!text.ReadColour(colour))
            return false;
        value = int32_t(colour);
        break;
    case NumberForm::Short:
        if (!text.ReadShort("", number, 0, int16_t(form.most)))
            return false;
        value = number;
        break;
    case NumberForm::Fixed:
        if (!text.ReadFixed("", value, 0, form.most))
            return false;
        break;
    }
    form.set(look, value);
    return true;
}

void print_look(const ShapeLook& look, const ShapeAttributeSet& which)
{
    std::string flags = "set_shape_attr recordlist";
    for (size_t i = 0; i < shape_attribute_count; ++i)
        flags += which[i] ? " 1" : " 0";
    script_print_line(flags);
    for (size_t i = 0; i < name_index; ++i)
        if (which[i])
            script_print_line(number_text(forms[i], forms[i].keyword, look));
    if (which[name_index])
        script_print_name("shape_name", look.name);
    script_print_line("end_shape_attributes");
}

bool parse_look(ScriptTextCursor& text, ShapeLook& look, ShapeAttributeSet& which)
{
    if (!text.ExpectKeyword("recordlist"))
        return false;
    for (size_t i = 0; i < shape_attribute_count; ++i) {
        int16_t present = 0;
        if (!text.ReadShort("", present, 0, 1))
            return false;
        which[i] = present != 0;
    }
    if (!text.ExpectEnd())
        return false;
    for (size_t i = 0; i < name_index; ++i)
        if (which[i] &&
            (!text.NextLineExpecting(forms[i].keyword) || !read_number(text, forms[i], look) || !text.ExpectEnd()))
            return false;
    if (which[name_index] && (!text.NextLineExpecting("shape_name") || !text.ReadName(look.name) || !text.ExpectEnd()))
        return false;
    return text.NextLineExpecting("end_shape_attributes") && text.ExpectEnd();
}

// The defaults take several lines; each begins with a word of its own.
struct DefaultLine {
    const char* keyword;
    size_t first, end; // attributes
};
constexpr DefaultLine default_lines[] = {{"set_def_shape_attr", 0, 2},
                                         {"set_def_shape_attr2", 2, 8},
                                         {"set_def_shape_attr3", 8, 9},
                                         {"set_def_shape_attr4", 9, 12}};

void print_default(const ShapeLook& look)
{
    for (const DefaultLine& line : default_lines) {
        std::string text = line.keyword;
        for (size_t i = line.first; i < line.end; ++i)
            text += ' ' + number_text(forms[i], forms[i].default_keyword, look);
        script_print_line(text);
    }
    script_print_line("end_def_shape_attr");
}

bool parse_default(ScriptTextCursor& text, ShapeLook& look)
{
    for (const DefaultLine& line : default_lines) {
        if (line.first != 0 && !text.NextLineExpecting(line.keyword))
            return false;
        for (size_t i = line.first; i < line.end; ++i)
            if (!text.ExpectKeyword(forms[i].default_keyword) || !read_number(text, forms[i], look))
                return false;
        if (!text.ExpectEnd())
            return false;
    }
    return text.NextLineExpecting("end_def_shape_attr") && text.ExpectEnd();
}

// --- Commands

bool script_set_shape_attr(const ScriptCall& call)
{
    ShapeLook look;
    ShapeAttributeSet which;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("set_shape_attr", script_set_shape_attr);
        register_script_opcode(look_opcode, script_set_shape_attr, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!parse_look(*call.text, look, which))
            return false;
        put_look(into(*call.session), look, which);
        return true;
    case ScriptMode::PrintText:
        if (!get_look(*call.session, look, which))
            return false;
        print_look(look, which);
        return true;
    case ScriptMode::PlayBack:
        if (!get_look(*call.session, look, which))
            return false;
        set_look(*current_document(), look, which);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

bool script_set_def_shape_attr(const ScriptCall& call)
{
    ShapeLook look;
    const auto read = [&] {
        return std::ranges::all_of(forms,
                                   [&](const AttributeForm& form) { return get_number(*call.session, form, look); });
    };
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("set_def_shape_attr", script_set_def_shape_attr);
        register_script_opcode(default_opcode, script_set_def_shape_attr, ScriptNeeds::Nothing);
        return true;
    case ScriptMode::ParseText:
        if (!parse_default(*call.text, look))
            return false;
        put_default(into(*call.session), look);
        return true;
    case ScriptMode::PrintText:
        if (!read())
            return false;
        print_default(look);
        return true;
    case ScriptMode::PlayBack:
        if (!read())
            return false;
        set_default_look(look);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {script_set_shape_attr, script_set_def_shape_attr};

} // namespace

void record_shape_attr(const ShapeLook& look, const ShapeAttributeSet& which)
{
    put_look(all_recordings(), look, which);
}

void record_def_shape_attr(const ShapeLook& look)
{
    put_default(all_recordings(), look);
}
