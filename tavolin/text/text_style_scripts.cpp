#include "nxcore/fonts/font.h"
#include "tavolin/base/toolbox/code_page.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/scripts/missing_parts.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/text/text_fonts.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_masks.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_scripts.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/text/text_undo.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"

#include <cstdio>
#include <functional>
#include <limits>
#include <optional>
#include <utility>

namespace
{

constexpr size_t font_field_size = longest_stored_font + 1;
constexpr uint16_t parameters_opcode = uint16_t(TextOpcode::Parameters), curve_opcode = uint16_t(TextOpcode::Curve);

struct StyleRecord {
    float x = 0, y = 0;
    std::string font; // as records have it
    LetterStyle style;
    bool by_handles = false; // older scripts don't tell it
};

// Every value in its order, with the words before it in the text form. Lines begin with a word of their own.
template <class Visitor>
bool visit_fields(StyleRecord& record, Visitor& with)
{
    LetterStyle& style = record.style;
    return with.Word("origin") && with.Value("x", record.x) && with.Value("y", record.y) && with.Font(record.font) &&
           with.Value("justification", style.justification) && with.Value("point_size", style.point_size) &&
           with.Line("ratio") && with.Value("", style.ratio) && with.Value("angle", style.angle) &&
           with.Value("slant", style.slant) && with.Value("tracking", style.tracking) &&
           with.Value("leading", style.leading) && with.Value("shadow_method", style.shadow_method) &&
           with.Line("curve_mode") && with.Value("", style.curve_mode) && with.Value("centering", style.centering) &&
           with.Colour("color", style.fill.colour) && with.Opacity("opacity", style.fill.opacity) &&
           with.Value("composite_method", style.fill.composite_method) && with.Line("blur") &&
           with.Value("", style.fill.blur) && with.Value("blur_method", style.fill.blur_method) &&
           with.Value("motion_dir", style.fill.motion_direction) && with.Colour("shadow_color", style.shadow.colour) &&
           with.Opacity("shadow_opacity", style.shadow.opacity) && with.Line("shadow_composite_method") &&
           with.Value("", style.shadow.composite_method) && with.Value("shadow_blur", style.shadow.blur) &&
           with.Value("shadow_blur_method", style.shadow.blur_method) &&
           with.Value("shadow_motion_dir", style.shadow.motion_direction) && with.Line("shadow_offset") &&
           with.Value("x", style.shadow_x) && with.Value("y", style.shadow_y) &&
           with.Line("end_text_parameter_change") && with.Mark("by_handles", record.by_handles);
}

class FieldWriter
{
public:
    bool Word(const char*) { return true; }
    bool Line(const char*) { return true; }
    template <class Number>
    bool Value(const char*, Number value)
    {
        if constexpr (std::is_enum_v<Number>)
            m_record.Add(int32_t(value));
        else
            m_record.Add(value);
        return true;
    }
    bool Opacity(const char*, float value) { return Value("", value); }
    bool Colour(const char*, uint32_t value) { return Value("", value); }
    bool Font(const std::string& name)
    {
        for (size_t i = 0; i < font_field_size; ++i)
            m_record.Add(uint8_t(i + 1 < font_field_size && i < name.size() ? name[i] : 0));
        return true;
    }
    bool Mark(const char*, bool set) { return !set || Value("", int16_t(set)); }
    const std::vector<uint8_t>& Bytes() const { return m_record.bytes(); }

private:
    BigEndianWriter m_record;
};

class FieldReader
{
public:
    explicit FieldReader(std::span<const uint8_t> record) : m_record(record) {}

    bool Word(const char*) { return true; }
    bool Line(const char*) { return !m_record.ended_early(); }
    template <class Number>
    bool Value(const char*, Number& value)
    {
        if constexpr (std::is_same_v<Number, float>)
            value = m_record.GetFloat();
        else if constexpr (std::is_enum_v<Number>)
            value = Number(m_record.Get<int32_t>());
        else
            value = m_record.Get<Number>();
        return true;
    }
    bool Opacity(const char*, float& value) { return Value("", value); }
    bool Colour(const char*, uint32_t& value) { return Value("", value); }
    bool Font(std::string& name)
    {
        char field[font_field_size];
        for (char& byte : field)
            byte = char(m_record.Get<uint8_t>());
        field[font_field_size - 1] = 0;
        name = field;
        return true;
    }
    bool Mark(const char*, bool& set)
    {
        set = m_record.Get<int16_t>() != 0; // 0 behind the end
        return true;
    }

private:
    BigEndianReader m_record;
};

std::string two_decimals(double value)
{
    char text[64];
    std::snprintf(text, sizeof text, "%5.2f", value);
    return text;
}

class FieldPrinter
{
public:
    explicit FieldPrinter(std::string first) : m_line(std::move(first)) {}

    bool Word(const char* word)
    {
        if (*word)
            m_line += std::string(" ") + word;
        return true;
    }
    bool Line(const char* word)
    {
        script_print_line(m_line);
        m_line = std::string("  ") + word;
        return true;
    }
    template <class Number>
    bool Value(const char* word, Number value)
    {
        Word(word);
        if constexpr (std::is_same_v<Number, float>)
            m_line += ' ' + two_decimals(value);
        else
            m_line += ' ' + std::to_string(int32_t(value));
        return true;
    }
    bool Opacity(const char* word, float value) { return Value(word, value); }
    bool Colour(const char* word, uint32_t value) { return Word(word) && Word(script_colour(value).c_str()); }
    bool Font(const std::string& name)
    {
        m_line += " font " + script_quoted(code_page_or_utf8(name));
        return true;
    }
    bool Mark(const char* word, bool set) { return !set || Word(word); }
    void Finish() { script_print_line(m_line.substr(m_line.find_first_not_of(' '))); }

private:
    std::string m_line;
};

class FieldParser
{
public:
    explicit FieldParser(ScriptTextCursor& text) : m_text(text) {}

    bool Word(const char* word) { return m_text.ExpectKeyword(word); }
    bool Line(const char* word) { return m_text.ExpectEnd() && m_text.NextLineExpecting(word); }
    bool Value(const char* word, float& value) { return Real(word, value, 1, 0); }
    bool Value(const char* word, int16_t& value) { return m_text.ReadShort(word, value); }
    template <class Number>
    bool Value(const char* word, Number& value)
    {
        int32_t number = 0;
        if (!m_text.ReadLong(word, number))
            return false;
        value = Number(number);
        return true;
    }
    bool Opacity(const char* word, float& value) { return Real(word, value, 0, 1); }
    bool Colour(const char* word, uint32_t& value) { return Word(word) && m_text.ReadColour(value); }
    bool Font(std::string& name)
    {
        if (!Word("font") || !m_text.ReadName(name))
            return false;
        name = stored_font_name(code_page_or_utf8(name)); // either may stand in texts
        return true;
    }
    bool Mark(const char* word, bool& set)
    {
        set = m_text.MatchKeyword(word);
        return true;
    }

private:
    bool Real(const char* word, float& value, double least, double most)
    {
        double number = 0;
        if (!m_text.ReadDouble(word, number, least, most))
            return false;
        value = float(number);
        return true;
    }

    ScriptTextCursor& m_text;
};

template <class Put>
void write_record(uint16_t opcode, const std::vector<uint8_t>& bytes, const Put& put, bool second_keyword = false)
{
    const ScriptRecordHeader header = {opcode, second_keyword, int32_t(8 + bytes.size())};
    put(&header, sizeof header, ScriptValueType::Header);
    put(bytes.data(), int32_t(bytes.size()), ScriptValueType::Bytes);
}

// `save` tells the step what changes.
void change_as_played(text_cruiser& layer, uint16_t opcode, void (*save)(text_cruiser&),
                      const std::function<void(text_block&)>& change_text)
{
    if (text_is_locked(layer))
        return;
    DocumentChange change(*layer.text->document);
    prepare_undo_layers(int16_t(opcode), layer.text->document);
    save(layer);
    {
        const TextRedraw redraw(*layer.text);
        change_text(*layer.text);
    }
    show_text_controls();
    change.IsDrawn();
    change.Finish();
}

TNxFont* told_font(const StyleRecord& record)
{
    TNxFont* const font = find_stored_font(record.font);
    if (!font && !record.font.empty())
        note_missing_font(code_page_or_utf8(record.font));
    return font ? font : stand_in_for_stored_font(record.font);
}

void apply(const StyleRecord& record, text_block& text)
{
    LetterStyle style = record.style;
    style.font = told_font(record);
    set_text_style(text, style);
    move_text_to(text, {record.x, record.y});
}

// What handles did to a text on a curve: the record of the curve follows, and completes the step.
std::optional<StyleRecord> begun_by_handles;

void play_style(const StyleRecord& record)
{
    text_cruiser* const layer = current_text_layer(current_document());
    if (!layer || !std::isfinite(record.x) || !std::isfinite(record.y))
        return;
    if (record.by_handles && record.style.curve_mode != CurveMode::Straight) {
        begun_by_handles = record;
        return;
    }
    change_as_played(*layer, parameters_opcode, undo_entry_save_text_style, [&](text_block& text) {
        if (!record.by_handles) {
            apply(record, text);
            return;
        }
        ReshapedTextMask mask(*layer);
        apply(record, text);
        mask.Follow();
        mask.Keep();
    });
}

// The first keyword changes the current text. The second one tells how the next new text looks.
constexpr const char *change_keyword = "text_parameter_change", *new_keyword = "new_text_parameters";
bool next_text_is_told = false;
const PlaybackWatcher watcher(
    [](PlaybackMode) {
        next_text_is_told = false;
        begun_by_handles.reset();
    },
    [](bool) {});

void play_style_of_new_text(const StyleRecord& record)
{
    set_style_of_new_texts(told_font(record), record.style);
    next_text_is_told = true;
}

StyleRecord record_of(const text_cruiser& layer)
{
    const text_block& text = *layer.text;
    StyleRecord record;
    record.x = float(text.curve.Origin().x);
    record.y = float(text.curve.Origin().y);
    record.style = text.style;
    if (text.style.font)
        record.font = stored_font_name(text.style.font->fullName.GetUTF8());
    return record;
}

void record_style(StyleRecord record, bool of_new_text)
{
    FieldWriter writer;
    visit_fields(record, writer);
    write_record(parameters_opcode, writer.Bytes(), record_script_bytes, of_new_text);
}

bool read_style(const ScriptCall& call, StyleRecord& record)
{
    std::vector<uint8_t> bytes;
    if (!session_get_payload(*call.session, call.header, bytes, 1024))
        return false;
    FieldReader reader(bytes);
    return visit_fields(record, reader);
}

bool style_command(const ScriptCall& call)
{
    StyleRecord record;
    const bool of_new_text = call.header.word2 & 1;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword_unique(new_keyword, style_command, true);
        register_script_keyword_unique(change_keyword, style_command, false);
        register_script_opcode(parameters_opcode, style_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText: {
        FieldParser parser(*call.text);
        if (!visit_fields(record, parser) || !call.text->ExpectEnd())
            return false;
        FieldWriter writer;
        visit_fields(record, writer);
        write_record(
            parameters_opcode, writer.Bytes(),
            [&](const void* data, int32_t size, ScriptValueType type) {
                session_put_bytes(*call.session, data, size, type);
            },
            call.first_mark);
        return true;
    }
    case ScriptMode::PrintText: {
        if (!read_style(call, record))
            return false;
        FieldPrinter printer(of_new_text ? new_keyword : change_keyword);
        visit_fields(record, printer);
        printer.Finish();
        return true;
    }
    case ScriptMode::PlayBack:
        if (!read_style(call, record))
            return false;
        of_new_text ? play_style_of_new_text(record) : play_style(record);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- The curve: its place, the size of its block, and the block

struct CurveRecord {
    float x = 0, y = 0;
    DTCurveTransformation curve;
};

std::vector<uint8_t> curve_bytes(const DTCurveTransformation& curve, PlanePoint place)
{
    BigEndianWriter writer;
    writer.Add(float(place.x));
    writer.Add(float(place.y));
    writer.Add(int32_t(curve.CurveRecordSize()));
    curve.WriteCurveRecord(writer);
    return writer.bytes();
}

bool read_curve(std::span<const uint8_t> bytes, CurveRecord& record)
{
    BigEndianReader reader(bytes);
    record.x = reader.GetFloat();
    record.y = reader.GetFloat();
    const int64_t size = reader.Get<int32_t>();
    return size + 12 == int64_t(bytes.size()) && record.curve.ReadCurveRecord(reader) &&
           int64_t(record.curve.CurveRecordSize()) == size && std::isfinite(record.x) && std::isfinite(record.y);
}

bool read_curve(const ScriptCall& call, CurveRecord& record)
{
    std::vector<uint8_t> bytes;
    return session_get_payload(*call.session, call.header, bytes) && read_curve(bytes, record);
}

void print_curve(const CurveRecord& record)
{
    BigEndianWriter writer; // as it is without its turn
    record.curve.WriteCurveRecord(writer);
    BigEndianReader block(writer.bytes());
    const uint32_t count = block.Get<uint32_t>();
    const std::string angle = two_decimals(block.GetFloat()), centering = two_decimals(block.GetFloat());
    script_print_line("text_curve_change origin x " + two_decimals(record.x) + " y " + two_decimals(record.y) +
                      " n_beziers " + std::to_string(count) + " angle " + angle + " centering " + centering);
    for (uint32_t i = 0; i < count; ++i) {
        std::string line;
        for (const char* const name : {" control_point_1", " control_point_2", " end_point"}) {
            line += std::string(name) + " x " + two_decimals(block.GetFloat());
            line += " y " + two_decimals(block.GetFloat());
        }
        script_print_line(line + " bezier_type " + std::to_string(block.Get<int32_t>()));
    }
}

bool parse_curve(ScriptTextCursor& text, std::vector<uint8_t>& bytes)
{
    BigEndianWriter writer;
    const auto real = [&](const char* word) {
        double number = 0;
        if (!text.ReadDouble(word, number))
            return false;
        writer.Add(float(number));
        return true;
    };
    int32_t count = 0;
    if (!text.ExpectKeyword("origin") || !real("x") || !real("y") || !text.ReadLong("n_beziers", count))
        return false;
    if (count < 0 || size_t(count) > DTCurveTransformation::most_nodes)
        return text.Fail(ScriptTextError::NotANumber);
    writer.Add(12 + 28 * count);
    writer.Add(count);
    if (!real("angle") || !real("centering") || !text.ExpectEnd())
        return false;
    for (int i = 0; i < count; ++i) {
        int32_t kind = 0;
        if (!text.NextLineExpecting("control_point_1") || !real("x") || !real("y") ||
            !text.ExpectKeyword("control_point_2") || !real("x") || !real("y") || !text.ExpectKeyword("end_point") ||
            !real("x") || !real("y") || !text.ReadLong("bezier_type", kind) || !text.ExpectEnd())
            return false;
        writer.Add(kind);
    }
    bytes = writer.bytes();
    return true;
}

void play_curve(CurveRecord& record)
{
    text_cruiser* const layer = current_text_layer(current_document());
    if (!layer)
        return;
    const auto save = [](text_cruiser& changed) {
        undo_entry_save_text_style(changed);
        undo_entry_save_text_content(changed);
    };
    const std::optional<StyleRecord> begun = std::exchange(begun_by_handles, {});
    change_as_played(*layer, begun ? parameters_opcode : curve_opcode, save, [&](text_block& text) {
        std::optional<ReshapedTextMask> mask;
        if (begun) {
            mask.emplace(*layer);
            apply(*begun, text);
        }
        text.style.centering = record.curve.Centering();
        text.curve = record.curve;
        move_text_to(text, {record.x, record.y});
        if (mask) {
            mask->Follow();
            mask->Keep();
        }
    });
}

bool curve_command(const ScriptCall& call)
{
    CurveRecord record;
    std::vector<uint8_t> bytes;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("text_curve_change", curve_command);
        register_script_opcode(curve_opcode, curve_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!parse_curve(*call.text, bytes))
            return false;
        write_record(curve_opcode, bytes, [&](const void* data, int32_t size, ScriptValueType type) {
            session_put_bytes(*call.session, data, size, type);
        });
        return true;
    case ScriptMode::PrintText:
        if (!read_curve(call, record))
            return false;
        print_curve(record);
        return true;
    case ScriptMode::PlayBack:
        if (!read_curve(call, record))
            return false;
        play_curve(record);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {style_command, curve_command};

} // namespace

void record_text_parameter_change(const text_cruiser& layer, TextChangeBy by)
{
    StyleRecord record = record_of(layer);
    const bool has_more_to_change = layer.layer_mask || record.style.curve_mode != CurveMode::Straight;
    record.by_handles = by == TextChangeBy::Handles && has_more_to_change;
    record_style(record, false);
}

void record_style_of_new_text(const text_cruiser& layer)
{
    record_style(record_of(layer), true);
}

TextAlignment played_text_alignment()
{
    return std::exchange(next_text_is_told, false) ? TextAlignment::OfTool : TextAlignment::Left;
}

void record_text_curve_change(const text_cruiser& layer)
{
    const text_block& text = *layer.text;
    write_record(curve_opcode, curve_bytes(text.curve, text.curve.Origin()), record_script_bytes);
}
