#include "tavolin/layers/wet/impasto.h"

#include "platform/renderer/impasto.h"
#include "riplib/picture_database.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/impasto_runs.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/value_descriptors.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/interface_state.h"

#include <array>
#include <bit>
#include <limits>

// The relief of thick paint in menus and scripts.

namespace
{

constexpr BareScriptCommand clear_record = {"clear_impasto", 299, ScriptNeeds::Picture};
constexpr uint16_t display_opcode = 298, lighting_opcode = 297;
constexpr int16_t impasto_hidden = 10; // a state of the interface

// The current layer, when it can have relief, or the canvas.
picture* relief_target(canvas& document)
{
    picture* const target =
        document.current_layer ? dynamic_cast<picture*>(document.current_layer) : static_cast<picture*>(&document);
    const bool has_relief = target && target->type == CruiserType::Image && database_ref_is_valid(target->depth_plane);
    return has_relief ? target : nullptr;
}

bool is_flat(const picture& target)
{
    constexpr uint32_t all = 0xFFFFFFFF;
    Rect raised = target.Whole();
    return !shrink_to_content(target.depth_plane, raised, all);
}

// Whether a document looks different in its lights. In the first one flat paint keeps its colour.
bool is_changed_by_light(canvas& document)
{
    constexpr int16_t upright[2] = {};
    constexpr uint32_t grey = 0x808080;
    if (!document.impasto_map || !database_ref_is_valid(document.depth_plane))
        return false;
    bool changed = !is_flat(document) || document.impasto_map->shade(upright, grey) != grey;
    for_each_layer_in(document, [&](cruiser& object) {
        const auto* const painted = dynamic_cast<const layer*>(&object);
        changed = changed || (painted && has_own_relief(*painted) && !is_flat(*painted));
    });
    return changed;
}

void turn_impasto(canvas& document, bool shown)
{
    show_impasto(document, shown);
    if (is_changed_by_light(document))
        tell_document_changed(document);
    record_impasto_toggle(shown);
}

// --- The display in scripts

bool display_command(const ScriptCall& call)
{
    int16_t shown = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("impasto_toggle", display_command);
        register_script_opcode(display_opcode, display_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadShort("visible", shown, 0, 1) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {display_opcode, 0, 10});
        session_put_short(*call.session, shown);
        return true;
    case ScriptMode::PrintText:
        return session_get_short(*call.session, shown) &&
               script_print_line("impasto_toggle visible " + std::to_string(shown));
    case ScriptMode::PlayBack:
        if (!session_get_short(*call.session, shown))
            return false;
        if (canvas& document = *current_document(); document.impasto_display != (shown != 0))
            turn_impasto(document, shown != 0);
        return true;
    case ScriptMode::Describe:
        script_describe_flag("visible", session_tell(*call.session));
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- The lights in scripts

constexpr int16_t full_amount = 200, full = 4096, most_concentration = 255;

struct Lighting {
    int16_t amount = 0, picture = 0, shine = 0, reflection = 0;
    double exposure = 0;
    std::vector<MapLight> lights;
};

// The values of a light in the order of the record; concentration stands behind the first.
struct LightValue {
    const char* name;
    float MapLight::*field;
    float least, most;
};
constexpr std::array<LightValue, 7> light_values = {{{"brightness", &MapLight::brightness, -1, 2},
                                                     {"dir_x", &MapLight::x, -1, 1},
                                                     {"dir_y", &MapLight::y, -1, 1},
                                                     {"dir_z", &MapLight::z, -1, 1},
                                                     {"red", &MapLight::red, 0, 1},
                                                     {"green", &MapLight::green, 0, 1},
                                                     {"blue", &MapLight::blue, 0, 1}}};

void put_float(ScriptSession& session, double value)
{
    session_put_long(session, std::bit_cast<int32_t>(float(value)));
}

bool get_float(ScriptSession& session, float& value)
{
    int32_t bits = 0;
    if (!session_get_long(session, bits))
        return false;
    value = std::bit_cast<float>(bits);
    return std::isfinite(value);
}

void put_lighting(ScriptSession& session, const Lighting& lighting)
{
    const auto count = int16_t(lighting.lights.size());
    session_put_header(session, {lighting_opcode, 0, 22 + 30 * count});
    for (const int16_t value : {lighting.amount, lighting.picture, lighting.shine, lighting.reflection})
        session_put_short(session, value);
    put_float(session, lighting.exposure);
    session_put_short(session, count);
    for (const MapLight& light : lighting.lights) {
        for (size_t i = 0; i < light_values.size(); ++i) {
            put_float(session, light.*light_values[i].field);
            if (i == 0)
                session_put_short(session, light.concentration);
        }
    }
}

// For which a map has no room.
void leave_out_lights(Lighting& lighting)
{
    if (lighting.lights.size() > CEmap::light_capacity)
        lighting.lights.resize(CEmap::light_capacity);
}

bool get_lighting(ScriptSession& session, Lighting& lighting)
{
    float exposure = 0;
    int16_t count = 0;
    for (int16_t* const value : {&lighting.amount, &lighting.picture, &lighting.shine, &lighting.reflection})
        if (!session_get_short(session, *value))
            return false;
    if (!get_float(session, exposure) || !session_get_short(session, count))
        return false;
    lighting.exposure = exposure;
    lighting.lights.resize(size_t(std::max<int16_t>(count, 0)));
    for (MapLight& light : lighting.lights)
        for (size_t i = 0; i < light_values.size(); ++i)
            if (!get_float(session, light.*light_values[i].field) ||
                (i == 0 && !session_get_short(session, light.concentration)))
                return false;
    leave_out_lights(lighting);
    return true;
}

// All but the number of lights, by which the record is read.
void describe_lighting(ScriptSession& session, const Lighting& lighting)
{
    const ScriptPosition start = session_tell(session);
    ScriptPosition position = start;
    for (const auto& [name, most] :
         {std::pair("amount", full_amount), {"picture", full}, {"shine", full}, {"refl", full}}) {
        script_describe_short_pair(name, position, 0, most);
        position += 2;
    }
    position = start + 14;
    for (size_t light = 0; light < lighting.lights.size(); ++light)
        for (size_t i = 0; i < light_values.size(); ++i) {
            const LightValue& value = light_values[i];
            script_describe_float_pair(value.name, position, value.least, value.most);
            position += 4;
            if (i == 0) {
                script_describe_short_pair("conc", position, 0, most_concentration);
                position += 2;
            }
        }
}

bool parse_lighting(ScriptTextCursor& text, Lighting& lighting)
{
    int16_t count = 0;
    if (!text.ReadShort("amount", lighting.amount, 0, full_amount) ||
        !text.ReadShort("picture", lighting.picture, 0, full) || !text.ReadShort("shine", lighting.shine, 0, full) ||
        !text.ReadShort("refl", lighting.reflection, 0, full) ||
        !text.ReadDouble("exposure", lighting.exposure, 0, 2) ||
        !text.ReadShort("nlights", count, 0, std::numeric_limits<int16_t>::max()) || !text.ExpectEnd())
        return false;
    lighting.lights.resize(size_t(count));
    for (MapLight& light : lighting.lights) {
        if (!text.NextLineExpecting("light"))
            return false;
        for (size_t i = 0; i < light_values.size(); ++i) {
            double value = 0;
            const LightValue& read = light_values[i];
            if (!text.ReadDouble(read.name, value, read.least, read.most) ||
                (i == 0 && !text.ReadShort("conc", light.concentration, 0, most_concentration)))
                return false;
            light.*read.field = float(value);
        }
        if (!text.ExpectEnd())
            return false;
    }
    leave_out_lights(lighting);
    return text.NextLineExpecting("end_impasto_lighting") && text.ExpectEnd();
}

bool print_lighting(const Lighting& lighting)
{
    char line[200];
    std::snprintf(line, sizeof line, "impasto_lighting amount %d picture %d shine %d refl %d exposure %6.3f nlights %d",
                  lighting.amount, lighting.picture, lighting.shine, lighting.reflection, lighting.exposure,
                  int(lighting.lights.size()));
    script_print_line(line);
    for (const MapLight& light : lighting.lights) {
        std::snprintf(line, sizeof line,
                      "light brightness %6.3f conc %d dir_x %6.3f dir_y %6.3f dir_z %6.3f red %6.3f green %6.3f blue "
                      "%6.3f",
                      double(light.brightness), light.concentration, double(light.x), double(light.y), double(light.z),
                      double(light.red), double(light.green), double(light.blue));
        script_print_line(line);
    }
    return script_print_line("end_impasto_lighting");
}

bool use_lighting(canvas& document, const Lighting& lighting)
{
    if (!ensure_impasto_map(&document))
        return false;
    CEmap& map = *document.impasto_map;
    map.amount = lighting.amount;
    map.picture = lighting.picture;
    map.shine = lighting.shine;
    map.reflection = lighting.reflection;
    map.exposure = float(lighting.exposure);
    if (!lighting.lights.empty()) {
        map.light_count = int16_t(lighting.lights.size());
        std::ranges::copy(lighting.lights, map.lights);
    }
    map.compute_map();
    render_document_liquid_ink_layers();
    DocumentChange(document).Finish();
    record_impasto_lighting(map);
    return true;
}

bool lighting_command(const ScriptCall& call)
{
    Lighting lighting;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("impasto_lighting", lighting_command);
        register_script_opcode(lighting_opcode, lighting_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!parse_lighting(*call.text, lighting))
            return false;
        put_lighting(*call.session, lighting);
        return true;
    case ScriptMode::PrintText:
        return get_lighting(*call.session, lighting) && print_lighting(lighting);
    case ScriptMode::PlayBack:
        return get_lighting(*call.session, lighting) && use_lighting(*current_document(), lighting);
    case ScriptMode::Describe: {
        const ScriptPosition start = session_tell(*call.session);
        if (!get_lighting(*call.session, lighting) || !session_seek(*call.session, start))
            return false;
        describe_lighting(*call.session, lighting);
        return session_skip_record(*call.session, call.header);
    }
    }
    return false;
}

bool clear_command(const ScriptCall& call)
{
    return run_bare_script_command(call, clear_record, clear_command, clear_impasto);
}

const ScriptCommands commands = {display_command, lighting_command, clear_command};

} // namespace

void show_impasto(canvas& document, bool shown)
{
    document.impasto_display = shown;
    if (&document == current_document())
        set_ui_state(impasto_hidden, !shown);
    document.UpdateView();
}

void toggle_impasto_display()
{
    canvas* const document = current_document();
    if (!document || !ensure_impasto_map(document))
        return;
    turn_impasto(*document, !document->impasto_display);
}

void refresh_impasto_view()
{
    canvas* const document = current_document();
    if (document && document->impasto_display && document->impasto_map && document->impasto_map->reflection > 0)
        document->UpdateView();
}

void record_impasto_toggle(bool shown)
{
    record_with([=](ScriptSession& session) {
        session_put_header(session, {display_opcode, 0, 10});
        session_put_short(session, shown);
    });
}

void record_impasto_lighting(const CEmap& lights)
{
    const Lighting lighting = {lights.amount,     lights.picture,  lights.shine,
                               lights.reflection, lights.exposure, {lights.lights, lights.lights + lights.light_count}};
    record_with([&](ScriptSession& session) { put_lighting(session, lighting); });
}

void clear_impasto()
{
    canvas* const document = current_document();
    picture* const target = document ? relief_target(*document) : nullptr;
    const bool has_thick_paint = target && !is_flat(*target);
    if (document && !has_thick_paint && !is_script_playing())
        message_box_by_key("No Thick Paint");
    if (!has_thick_paint || refuse_locked_layer(target))
        return;
    const Rect whole = target->Whole();
    const bool on_canvas = target == document;
    DocumentChange change(*document);
    if (on_canvas ? prepare_undo_rect(document, whole, int16_t(clear_record.opcode))
                  : prepare_undo_layer_rect(document, &whole, int16_t(clear_record.opcode)))
        keep_tiles_for_undo(target->depth_plane, undo_twins_of(*target).depth, whole);
    target->depth_plane->ClearTiles();
    change.Finish();
    record_script_opcode(clear_record.opcode);
}
