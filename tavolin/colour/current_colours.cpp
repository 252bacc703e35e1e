#include "tavolin/colour/current_colours.h"

#include "bristlon/engine/engine.h"
#include "bristlon/shared/pixels.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/colour/colour_return.h"
#include "tavolin/colour/colour_variation.h"
#include "tavolin/colour/printable_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/upcalls/shown_colours.h"

#include <optional>

namespace
{

constexpr uint16_t color_opcode = 7;

std::vector<std::pair<int, ColourListener>>& listeners()
{
    static std::vector<std::pair<int, ColourListener>> all;
    return all;
}

uint32_t proofed(uint32_t rgb)
{
    cmyk_preview_color(&rgb);
    return rgb;
}

void hand_to_brush(PaintColour& colour)
{
    colour.rgb = proofed(colour.chosen);
    if (&colour == &current_colors().main)
        set_brush_state_cur_color(colour.rgb);
    else
        set_brush_state_bkg_color(colour.rgb);
    brush_color_change();
}

void record_color_command(const PaintColour& colour)
{
    if (ColourLoan::IsOn()) // it goes back
        return;
    const uint16_t is_main = &colour == &current_colors().main;
    record_script_header({color_opcode, is_main, 12});
    record_script_long(int32_t(colour.chosen));
}

int returns = 0, loans = 0; // that last
uint32_t choices = 0;

void note_choice(const PaintColour& colour)
{
    choices += &colour == &current_colors().main && !ColourReturn::IsOn();
}

void show_colors()
{
    redraw_color_objects();
    tell_color_listeners();
}

void change_selected(uint32_t rgb, uint32_t hls)
{
    PaintColour* const selected = current_colors().selected;
    if (!selected)
        return;
    selected->chosen = rgb & 0xFFFFFF;
    selected->hls = hls;
    note_choice(*selected);
    hand_to_brush(*selected);
    record_color_command(*selected);
    show_colors();
}

// --- The script command: "color" sets the main colour, "background_color" the additional one.

bool parse_color(const ScriptCall& call)
{
    uint32_t colour = 0;
    if (!call.text->ReadColour(colour) || !call.text->ExpectEnd())
        return false;
    session_put_header(*call.session, {color_opcode, call.first_mark, 12});
    session_put_long(*call.session, int32_t(colour));
    return true;
}

bool print_color(const ScriptCall& call)
{
    int32_t rgb = 0;
    if (!session_get_long(*call.session, rgb))
        return false;
    const char* const keyword = call.header.word2 & 1 ? "color" : "background_color";
    return script_print_line(std::string(keyword) + ' ' + script_colour(uint32_t(rgb)));
}

// Of colours in a row only the last one counts, unless it is the one that was there before: what follows the painter's
// colours, such as new shapes, has to notice that another one was chosen in between.
bool play_color(const ScriptCall& call)
{
    int32_t rgb = 0;
    if (!session_get_long(*call.session, rgb))
        return false;
    const uint16_t is_main = call.header.word2 & 1;
    PaintColour& colour = is_main ? current_colors().main : current_colors().additional;
    std::optional<uint32_t> other;
    for (;;) {
        const ScriptPosition position = session_tell(*call.session);
        ScriptRecordHeader next;
        int32_t later = 0;
        if (session_get_header(*call.session, next) != ScriptRead::Done || next.opcode != color_opcode ||
            (next.word2 & 1) != is_main || !session_get_long(*call.session, later)) {
            session_seek(*call.session, position);
            break;
        }
        if (uint32_t(rgb) != colour.chosen)
            other = uint32_t(rgb);
        rgb = later;
    }
    const ColourReturn no_choice; // what it changed in texts and shapes is recorded behind it
    if (other && uint32_t(rgb) == colour.chosen) {
        colour.rgb = proofed(*other);
        tell_color_listeners();
    }
    colour.chosen = uint32_t(rgb);
    colour.hls = rgb_to_hls(uint32_t(rgb));
    hand_to_brush(colour);
    record_color_command(colour);
    show_colors();
    return true;
}

bool color_command(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword_unique("color", color_command, true);
        register_script_keyword_unique("background_color", color_command, false);
        register_script_opcode(color_opcode, color_command, ScriptNeeds::Nothing);
        return true;
    case ScriptMode::ParseText:
        return parse_color(call);
    case ScriptMode::PrintText:
        return print_color(call);
    case ScriptMode::PlayBack:
        return play_color(call);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {color_command};

} // namespace

ColourReturn::ColourReturn()
{
    ++returns;
}

ColourReturn::~ColourReturn()
{
    --returns;
}

bool ColourReturn::IsOn()
{
    return returns > 0;
}

ColourLoan::ColourLoan()
{
    ++loans;
}

ColourLoan::~ColourLoan()
{
    --loans;
}

int ColourLoan::Count()
{
    return loans;
}

uint32_t main_color_choices()
{
    return choices;
}

CurrentColors& current_colors()
{
    static CurrentColors colors;
    return colors;
}

void reset_colors()
{
    CurrentColors& colors = current_colors();
    colors.selected = &colors.main;
    set_main_and_additional_colors(0x000000, 0xFFFFFF);
}

namespace
{

constexpr OSType picker_colors_type = 'PKCL';
constexpr int32_t picker_colors_size = 8; // the main and the additional colour, high byte first
constexpr uint32_t first_main_color = 0x2A2A2A;

Handle picker_colors_record()
{
    const ResFileScope settings(main_resource_file());
    const Handle record = main_resource_file() == -1 ? nullptr : Get1Resource(picker_colors_type, 1);
    return record && *record && GetHandleSize(record) == picker_colors_size ? record : nullptr;
}

uint32_t read_color(const uint8_t* bytes)
{
    return uint32_t(bytes[1]) << 16 | uint32_t(bytes[2]) << 8 | bytes[3];
}

void write_color(uint8_t* bytes, uint32_t rgb)
{
    for (int i = 3; i >= 0; --i, rgb >>= 8)
        bytes[i] = uint8_t(rgb);
}

} // namespace

void load_picker_colors()
{
    const Handle record = picker_colors_record();
    set_main_and_additional_colors(record ? read_color(*record) : first_main_color,
                                   record ? read_color(*record + 4) : 0xFFFFFF);
}

void save_picker_colors()
{
    if (main_resource_file() == -1)
        return;
    const ResFileScope settings(main_resource_file());
    Handle record = picker_colors_record();
    if (!record) {
        record = NewHandle(picker_colors_size);
        const uint8_t no_name[1] = {0};
        AddResource(record, picker_colors_type, 1, no_name);
    }
    write_color(*record, current_colors().main.chosen);
    write_color(*record + 4, current_colors().additional.chosen);
    ChangedResource(record);
}

void select_main_color(bool main)
{
    CurrentColors& colors = current_colors();
    colors.selected = main ? &colors.main : &colors.additional;
    hand_to_brush(*colors.selected); // which the dropper may have given another one
    show_colors();
}

void set_selected_color_rgb(uint32_t rgb)
{
    change_selected(rgb, rgb_to_hls(rgb & 0xFFFFFF));
}

void set_selected_color_hls(uint32_t hls)
{
    change_selected(hls_to_rgb(hls), hls);
}

void set_main_and_additional_colors(uint32_t main_rgb, uint32_t additional_rgb)
{
    CurrentColors& colors = current_colors();
    PaintColour* const selected = colors.selected;
    colors.selected = &colors.additional;
    set_selected_color_rgb(additional_rgb);
    colors.selected = &colors.main;
    set_selected_color_rgb(main_rgb);
    colors.selected = selected;
}

void record_current_colors()
{
    record_color_command(current_colors().main);
    record_color_command(current_colors().additional);
}

void swap_colors()
{
    CurrentColors& colors = current_colors();
    std::swap(colors.main, colors.additional);
    note_choice(colors.main);
    record_current_colors();
    hand_colors_to_brush();
}

void hand_colors_to_brush()
{
    hand_to_brush(current_colors().main);
    hand_to_brush(current_colors().additional);
    show_colors();
}

ColourTracking::ColourTracking()
{
    CurrentColors& colors = current_colors();
    colors.tracking = true;
    colors.tracking_main = main_color_is_selected();
    colors.tracking_old = colors.main.chosen;
}

ColourTracking::~ColourTracking()
{
    current_colors().tracking = false;
    if (std::exchange(current_colors().tracking_main, false))
        redraw_color_objects();
    tell_color_listeners(); // the colour stays
}

uint32_t varied_color(uint32_t colour)
{
    const ColorVariabilityProc vary = engine_state().color_variability_proc;
    if (!vary || !vary(BrushCMPMessage::IsActive, nullptr, nullptr))
        return colour;
    if (vary(BrushCMPMessage::WorksInHLS, nullptr, nullptr)) {
        uint32_t hls = rgb_to_hls(colour);
        return vary(BrushCMPMessage::Vary, nullptr, &hls) ? hls_to_rgb(hls) & 0xFFFFFF : colour;
    }
    vary(BrushCMPMessage::Vary, nullptr, &colour);
    return colour;
}

uint32_t varied_main_color()
{
    const uint32_t colour = varied_color(current_colors().main.rgb);
    return target_is_mask(current_document()) ? (colour & 0xFF) * 0x010101 : colour;
}

bool target_is_mask(const canvas* document)
{
    const channel_item* const item = document ? document->current_channel_item : nullptr;
    return item && item->kind >= ChannelKind::DocumentChannel;
}

void tell_color_listeners()
{
    const std::vector<std::pair<int, ColourListener>> told = listeners();
    for (const auto& [number, listener] : told) {
        const auto still_there = [number = number](const auto& other) { return other.first == number; };
        if (std::any_of(listeners().begin(), listeners().end(), still_there))
            listener();
    }
}

int listen_to_colors(ColourListener listener)
{
    static int last = 0;
    listeners().emplace_back(++last, std::move(listener));
    return last;
}

void stop_listening_to_colors(int number)
{
    std::erase_if(listeners(), [number](const auto& entry) { return entry.first == number; });
}
