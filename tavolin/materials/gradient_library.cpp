#include "tavolin/materials/gradient_library.h"

#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/materials/carried_items.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/materials/library_item_script.h"
#include "tavolin/materials/resource_library.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/scripts/string_commands.h"

#include <algorithm>

namespace
{

struct Gradients {
    ResourceLibrary library{LibraryKind::Gradients, ContentName::GradientLibrary, "UserLibraries/grad_file"};
    std::string name; // of the current gradient
};

Gradients& gradients()
{
    static Gradients all;
    return all;
}

bool select_first_gradient()
{
    const std::vector<std::string> names = gradient_names();
    return !names.empty() && select_gradation_by_name(names.front());
}

template <class Value>
void change(Value Gradation::*part, Value value)
{
    Gradation gradation = current_gradation();
    gradation.*part = value;
    set_current_gradation(gradation);
    fill_with_chosen(FillSource::Gradation);
}

std::optional<std::string> ask_for_name(const std::string& proposal)
{
    const auto is_taken = [](const std::string& name) { return std::ranges::count(gradient_names(), name) > 0; };
    return ask_item_name(proposal, is_taken, "Replace Gradient");
}

bool store_gradation(const std::string& name, const Gradation& gradation)
{
    return gradients().library.Write(name, write_gradation(gradation)) && select_gradation_by_name(name);
}

// As they are seen, along the longer side of what is selected.
std::vector<uint32_t> colours_along(canvas& document)
{
    get_operation_target(&document, true);
    const Rect area = common_rect(document.op_rect, document.Whole());
    if (is_empty_rect(area))
        return {};
    const int width = rect_width(area), height = rect_height(area);
    std::vector<uint32_t> colours(size_t(std::max(width, height)));
    if (width > height)
        composite_row(&document, area.top, area.left, width, colours.data());
    else
        composite_column(&document, area.top, area.left, height, colours.data());
    std::ranges::for_each(colours, [](uint32_t& pixel) { pixel &= 0xFFFFFF; });
    return colours;
}

std::optional<Gradation> captured_gradation()
{
    canvas* const document = current_document();
    if (!document)
        return {};
    Gradation gradation = current_gradation();
    gradation.of_current_colours = false;
    gradation.points.clear();
    gradation.segments.clear();
    gradation.colours = colours_along(*document);
    return gradation.colours.empty() ? std::nullopt : std::optional(gradation);
}

// --- Scripts

constexpr LibraryItemCommand selecting = {"gradation", 107};

// The record of a gradient that the library may lack.
constexpr LibraryItemCommand carrying = {"gradation_body", 166};

ItemBody body_of(const std::optional<Gradation>& gradation)
{
    return gradation ? write_gradation(*gradation) : ItemBody();
}

ItemBody body_in_library(const std::string& name)
{
    return body_of(load_gradation(name));
}

ItemBody shipped_body(const std::string& name)
{
    return body_of(read_gradation(gradients().library.ReadShipped(name)));
}

std::optional<ItemBody> carried_gradation()
{
    const ItemBody body = body_in_library(gradients().name);
    if (body.empty())
        return {};
    return body == shipped_body(gradients().name) ? ItemBody() : body;
}

// Apart from how it lies.
bool is_as_in_library(Gradation gradation)
{
    std::optional<Gradation> stored = load_gradation(gradients().name);
    if (!stored || (stored->of_current_colours && gradation.of_current_colours))
        return stored.has_value();
    stored->TakeLayout(gradation);
    return write_gradation(*stored) == write_gradation(gradation);
}

void record_gradation_selection()
{
    const std::string& name = gradients().name;
    if (name.empty())
        return;
    if (!is_as_in_library(current_gradation())) {
        const std::vector<uint8_t> body = write_gradation(current_gradation());
        record_unlisted_item(carrying, selecting, {gradients().library.Name(), name_of_unlisted_item(name, body)},
                             body);
        return;
    }
    const LibraryItemNames names = {gradients().library.Name(), name};
    carry_library_item(carrying, names, carried_gradation);
    record_library_item(selecting, names);
}

bool gradation_command(const ScriptCall& call)
{
    return run_library_item_command(call, selecting, gradation_command, [](const LibraryItemNames& names) {
        gradients().library.OpenNamed(names.library); // if it is there; the present one may have the item, too
        return select_gradation_by_name(names.item) || confirm_missing_library_item(LibraryKind::Gradients, names.item);
    });
}

bool body_command(const ScriptCall& call)
{
    return run_library_body_command(call, carrying, body_command, [](const LibraryItemNames& names, ItemBody body) {
        gradients().library.OpenNamed(names.library); // where the next command looks for it
        body = body.empty() ? shipped_body(names.item) : body_of(read_gradation(body));
        if (!body.empty())
            take_brought_item({selecting, names, body}, {body_in_library, [&body](const std::string& name) {
                                                             return gradients().library.Write(name, body);
                                                         }});
        return true;
    });
}

constexpr SettingsCommand options = {"gradation_options", 121, ScriptNeeds::Nothing};

struct Options {
    int16_t type = 0, order = 0;
    Fixed angle = 0, spirality = 0;

    std::vector<ScriptSetting> Settings()
    {
        return {short_setting("type", type, {0, 255}), short_setting("order", order, {0, 255}),
                angle_setting("angle", angle, {0, 360}), fixed_setting("spirality", spirality, {-10, 10}, "%6.3f")};
    }
};

void play_options(const Options& played)
{
    Gradation gradation = current_gradation();
    gradation.type = GradationType(played.type >= 0 && played.type <= 3 ? played.type : 0);
    gradation.order = GradationOrder(played.order >= 0 && played.order <= 5 ? played.order : 0);
    gradation.angle = std::clamp(played.angle, 0, Gradation::full_turn);
    gradation.spirality = played.spirality;
    set_current_gradation(gradation);
    record_gradation_options();
}

bool options_command(const ScriptCall& call)
{
    Options played;
    return run_settings_command(call, options, options_command, played.Settings(), [&] { play_options(played); });
}

constexpr uint16_t capture_opcode = 120;

// What the painter has under this name stays.
bool play_capture(const std::string& name)
{
    const std::optional<Gradation> captured = captured_gradation();
    const LibraryItemNames names = {gradients().library.Name(), name};
    const ItemBody body = body_of(captured);
    return captured &&
           take_brought_item({selecting, names, body}, {body_in_library,
                                                        [&body](const std::string& free_name) {
                                                            return gradients().library.Write(free_name, body);
                                                        }}) &&
           select_gradation_by_name(name_in_library(selecting, names));
}

bool capture_command(const ScriptCall& call)
{
    return run_name_script_command(
        call, {"capture_gradation", capture_opcode, ScriptNeeds::Picture | ScriptNeeds::SelectionOrLayer},
        capture_command, [](const std::string& name) {
            if (play_capture(name))
                record_script_pstring(capture_opcode, name);
            return true;
        });
}

const ScriptCommands commands = {gradation_command, body_command, options_command, capture_command};

} // namespace

bool open_last_gradient_library()
{
    gradients().name.clear();
    const bool any = gradients().library.OpenLast() && select_first_gradient();
    set_fill_source(FillSource::Colour);
    return any;
}

bool open_gradient_library_dialog()
{
    const std::optional<std::wstring> path = open_library_dialog(LibraryKind::Gradients);
    return path && open_gradient_library(*path);
}

bool open_gradient_library(const std::wstring& path)
{
    return gradients().library.Open(path) && select_first_gradient();
}

void open_default_gradient_library()
{
    if (message_box_by_key("Default Gradients", MessageBoxType::NoYes) == 2 && gradients().library.OpenDefault())
        select_first_gradient();
}

std::vector<std::string> gradient_names()
{
    return gradients().library.ItemNames();
}

std::optional<Gradation> load_gradation(const std::string& name)
{
    return read_gradation(gradients().library.Read(name));
}

bool select_gradation_by_name(const std::string& name)
{
    const std::optional<Gradation> gradation = load_gradation(name);
    if (!gradation)
        return false;
    gradients().name = name;
    set_current_gradation(*gradation);
    fill_with_chosen(FillSource::Gradation);
    record_gradation_selection();
    return true;
}

const std::string& current_gradation_name()
{
    return gradients().name;
}

void gradation_replaced(const std::string& name)
{
    const FillSource fill = fill_source();
    if (gradients().name == name && select_gradation_by_name(name))
        set_fill_source(fill);
}

void gradation_renamed(const std::string& before, const std::string& now)
{
    if (gradients().name != before)
        return;
    if (!now.empty()) {
        gradients().name = now;
        return record_gradation_selection();
    }
    const FillSource fill = fill_source();
    gradients().name.clear();
    select_first_gradient();
    set_fill_source(fill);
}

void set_gradation_type(GradationType type)
{
    change(&Gradation::type, type);
    record_gradation_options();
}

void set_gradation_order(GradationOrder order)
{
    change(&Gradation::order, order);
    record_gradation_options();
}

void turn_gradation(Fixed angle)
{
    change(&Gradation::angle, angle);
}

void wind_gradation(Fixed spirality)
{
    change(&Gradation::spirality, spirality);
}

void record_gradation_options()
{
    const Gradation& now = current_gradation();
    record_settings(options, Options{int16_t(now.type), int16_t(now.order), now.angle, now.spirality}.Settings());
}

void record_current_gradation()
{
    record_gradation_selection();
    record_gradation_options();
}

void save_gradation_as()
{
    if (const std::optional<std::string> name = ask_for_name(gradients().name))
        store_gradation(*name, current_gradation());
}

void capture_gradient_command()
{
    const std::wstring proposal = StringTable::Instance().Lookup(L"Gradients Palette", L"Captured Gradient");
    const std::optional<std::string> name = ask_for_name(w_to_utf8(proposal));
    const std::optional<Gradation> captured = name ? captured_gradation() : std::nullopt;
    if (captured && store_gradation(*name, *captured))
        record_script_pstring(capture_opcode, *name);
}
