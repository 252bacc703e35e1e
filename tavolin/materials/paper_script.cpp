#include "tavolin/materials/paper_script.h"

#include "platform/toolbox/fixed.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/materials/carried_items.h"
#include "tavolin/materials/library_item_script.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/value_descriptors.h"
#include "tavolin/upcalls/library_kinds.h"

#include <algorithm>

namespace
{

constexpr uint16_t grain_position_opcode = 86;
constexpr int16_t farthest_grain = 30000;

constexpr OSType grey_paper = 'QWPG';
constexpr LibraryItemCommand texture = {"texture", 8};

bool texture_command(const ScriptCall& call)
{
    return run_library_item_command(call, texture, texture_command, [&call](const LibraryItemNames& names) {
        if (names.item != get_current_paper().name) {
            if (std::ranges::count(paper_names(), names.item) == 0)
                return confirm_missing_library_item(LibraryKind::Papers, names.item);
            if (!select_paper(names.item))
                return false;
        }
        if (call.node && call.node->mapping.active) {
            set_paper_scale(call.node->mapping.scale_h);
            reload_paper();
        }
        return true;
    });
}

// The record of a paper that the library may lack.
constexpr LibraryItemCommand carrying = {"paper_body", 165};

// Libraries that take it keep grey papers.
std::vector<uint8_t> paper_body(const PaperTexture& texture)
{
    return write_paper_texture(texture.colour ? in_grey(texture) : texture);
}

std::optional<PaperTexture> shipped_paper(const std::string& name)
{
    return read_paper_texture(read_shipped_record(ContentName::PaperLibrary, grey_paper, name), false);
}

std::optional<PaperTexture> brought_paper(const LibraryItemNames& names, ItemBody body)
{
    if (body.empty())
        return shipped_paper(names.item);
    swap_resource_bytes(ByteOrderChange::ToNative, grey_paper, int32_t(body.size()), body.data());
    return read_paper_texture(body, false);
}

ItemBody body_in_library(const std::string& name)
{
    const std::optional<PaperTexture> present = load_paper_texture(name);
    return present ? paper_body(*present) : ItemBody();
}

bool body_command(const ScriptCall& call)
{
    return run_library_body_command(call, carrying, body_command, [](const LibraryItemNames& names, ItemBody body) {
        const std::optional<PaperTexture> paper = brought_paper(names, std::move(body));
        if (paper && !names.item.empty())
            take_brought_item({texture, names, paper_body(*paper)},
                              {body_in_library, [&paper](const std::string& name) {
                                   return add_paper_to_library(*paper, name, false);
                               }});
        return true;
    });
}

std::optional<ItemBody> carried_paper(const std::string& name)
{
    const std::optional<PaperTexture> texture = load_paper_texture(name);
    if (!texture)
        return {};
    return texture == shipped_paper(name) ? ItemBody() : paper_body(*texture);
}

// --- grain_position oper N row N column N: where the paper begins

struct GrainPosition {
    int16_t movement = 0; // between the frames of a movie
    int16_t row = 0, column = 0;
};

void record_position(const GrainPosition& position)
{
    record_script_header({grain_position_opcode, 0, 14});
    for (const int16_t value : {position.movement, position.row, position.column})
        record_script_short(value);
}

// Both words are in use.
bool read_column(ScriptTextCursor& text, int16_t& column)
{
    std::string word;
    text.SkipBlanks();
    if (!text.ScanWord(word) || (word != "column" && word != "col"))
        return text.Fail(ScriptTextError::WrongKeyword);
    text.SkipBlanks();
    return text.ReadShort({}, column, 0, farthest_grain);
}

// Grain that moves from frame to frame of a movie begins there.
void place_grain(const GrainPosition& position)
{
    PaperRecord& paper = get_current_paper();
    paper.offset_v = int16_t(position.row + paper.frame_v);
    paper.offset_h = int16_t(position.column + paper.frame_h);
}

bool grain_position_command(const ScriptCall& call)
{
    GrainPosition position;
    const auto read = [&] {
        return session_get_short(*call.session, position.movement) && session_get_short(*call.session, position.row) &&
               session_get_short(*call.session, position.column);
    };
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("grain_position", grain_position_command);
        register_script_opcode(grain_position_opcode, grain_position_command, ScriptNeeds::Nothing);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadShort("oper", position.movement, 0, 2) ||
            !call.text->ReadShort("row", position.row, 0, farthest_grain) ||
            !read_column(*call.text, position.column) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {grain_position_opcode, 0, 14});
        for (const int16_t value : {position.movement, position.row, position.column})
            session_put_short(*call.session, value);
        return true;
    case ScriptMode::PrintText:
        return read() && script_print_line("grain_position oper " + std::to_string(position.movement) + " row " +
                                           std::to_string(position.row) + " column " + std::to_string(position.column));
    case ScriptMode::PlayBack:
        if (!read())
            return false;
        place_grain(position);
        record_position(position);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- The settings of the paper

struct ControlRow {
    PaperControl control;
    const char* keyword;
    bool is_switch;
};
constexpr ControlRow controls[] = {
    {PaperControl::Inverted, "grain_inverted", true},
    {PaperControl::Directional, "directional_grain", true},
    {PaperControl::Scale, "scale_slider", false},
    {PaperControl::Brightness, "paper_brightness_slider", false},
    {PaperControl::Contrast, "paper_contrast_slider", false},
};

Fixed control_value(PaperControl control)
{
    const PaperRecord& paper = get_current_paper();
    switch (control) {
    case PaperControl::Inverted:
        return paper.inverted;
    case PaperControl::Directional:
        return paper.directional;
    case PaperControl::Scale:
        return paper.scale;
    case PaperControl::Contrast:
        return paper.contrast;
    case PaperControl::Brightness:
        return paper.brightness;
    }
    return 0;
}

void set_control(PaperControl control, Fixed value)
{
    switch (control) {
    case PaperControl::Inverted:
        set_paper_inverted(value != 0);
        return;
    case PaperControl::Directional:
        set_paper_directional(value != 0);
        return;
    case PaperControl::Scale:
        set_paper_scale(value);
        break;
    case PaperControl::Contrast:
        set_paper_contrast(value);
        break;
    case PaperControl::Brightness:
        set_paper_brightness(value);
        break;
    }
    reload_paper();
}

bool read_control(const ScriptCall& call, const ControlRow& row, Fixed& value)
{
    if (!row.is_switch)
        return session_get_long(*call.session, value);
    int16_t on = 0;
    const bool read = session_get_short(*call.session, on);
    value = on;
    return read;
}

template <size_t index>
bool control_command(const ScriptCall& call)
{
    constexpr const ControlRow& row = controls[index];
    Fixed value = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(row.keyword, control_command<index>);
        register_script_control(uint16_t(row.control), control_command<index>, !row.is_switch);
        return true;
    case ScriptMode::ParseText:
        return row.is_switch ? script_parse_control_checkbox(call, uint16_t(row.control))
                             : script_parse_control_value(call, uint16_t(row.control), ControlForm::Real);
    case ScriptMode::PrintText:
        return read_control(call, row, value) &&
               (row.is_switch ? script_print_control_checkbox(row.keyword, value != 0)
                              : script_print_control_value(row.keyword, value, ControlForm::Real));
    case ScriptMode::PlayBack:
        if (!read_control(call, row, value))
            return false;
        if (row.control == PaperControl::Scale && call.node && call.node->mapping.active)
            value = FixMul(value, call.node->mapping.scale_h);
        set_control(row.control, value);
        record_paper_control(row.control);
        return true;
    case ScriptMode::Describe:
        if (row.is_switch)
            return session_skip_record(*call.session, call.header);
        script_describe_long(row.keyword, session_tell(*call.session), 0x4000, 0x40000);
        return session_get_long(*call.session, value);
    }
    return false;
}

const ScriptCommands commands = {texture_command,    body_command,       grain_position_command, control_command<0>,
                                 control_command<1>, control_command<2>, control_command<3>,     control_command<4>};

} // namespace

void record_paper_selection()
{
    const PaperRecord& paper = get_current_paper();
    if (!paper.name.empty()) {
        const LibraryItemNames names = {get_paper_library_name(), paper.name};
        carry_library_item(carrying, names, [&paper] { return carried_paper(paper.name); });
        record_library_item(texture, names);
    } else if (paper.not_listed) {
        const std::vector<uint8_t> body = paper_body(*paper.not_listed);
        const std::string kind = wide_to_utf8(StringTable::Instance().Lookup(L"Papers Palette", L"Not Listed"));
        record_unlisted_item(carrying, texture, {get_paper_library_name(), name_of_unlisted_item(kind, body)}, body);
    }
}

void record_paper_control(PaperControl control)
{
    const Fixed value = control_value(control);
    if (control == PaperControl::Inverted || control == PaperControl::Directional)
        record_control_short(uint16_t(control), int16_t(value));
    else
        record_control_long(uint16_t(control), value);
}

void record_paper()
{
    record_paper_selection();
    for (const PaperControl control :
         {PaperControl::Inverted, PaperControl::Scale, PaperControl::Brightness, PaperControl::Contrast})
        record_paper_control(control);
}

void record_whole_paper()
{
    const PaperRecord& paper = get_current_paper();
    record_paper();
    record_paper_control(PaperControl::Directional);
    record_position({0, paper.offset_v, paper.offset_h}); // movies move it
}

void invert_paper_command()
{
    set_paper_inverted(!get_current_paper().inverted);
    record_paper_control(PaperControl::Inverted);
}
