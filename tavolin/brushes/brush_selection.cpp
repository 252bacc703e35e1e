#include "tavolin/brushes/brush_selection.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/binding/click_responder.h"
#include "tavolin/base/binding/open_library.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_substitution.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/brush_category_names.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/brush_sources.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/brushes/plugin_brushes.h"
#include "tavolin/brushes/variant_differences.h"
#include "tavolin/brushes/variant_fields.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/brushes/variant_script.h"
#include "tavolin/brushes/variant_xml.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/upcalls/command_scope.h"

namespace fs = std::filesystem;

namespace
{

enum SelectionMessage : int16_t {
    kNoBrushesFolder = 117,
    kNoCategory = 143,
    kFolderCannotBeMade = 152,
    kNoLibrary = 198,
    kCategoryMissing = 199,
    kVariantMissing = 344,
    kMissingPlugIn = 566,
    kNoVariant = 628,
};

struct Selection {
    OpenLibrary library{"brush_file", ContentName::DefaultBrushLibrary};
    std::string category, variant; // empty: no brush of the library was chosen yet
    BrushVariant as_loaded;        // to tell whether anything was changed
    CapturedDab dab_as_loaded;
    bool set_by_script = false;  // what a script left on the brush is not the painter's
    BrushVariant before_scripts; // the painter's hand
    BrushCategoryNameTable category_labels;
    std::vector<std::pair<int, std::function<void()>>> listeners;
};

// Never destroyed: palettes that end at exit still take leave.
Selection& selection()
{
    static auto* const state = new Selection;
    return *state;
}

bool refuse(bool report, SelectionMessage message, const BrushName& names)
{
    constexpr int16_t messages = 1;
    if (report)
        stop_alert_text(
            w_to_utf8(filled_text(indexed_text_w(messages, message),
                                  {utf8_to_w(names.library), utf8_to_w(names.category), utf8_to_w(names.variant)}))
                .c_str());
    return false;
}

bool is_folder(const fs::path& path)
{
    std::error_code error;
    return fs::is_directory(path, error);
}

void set_names(const BrushName& brush)
{
    selection().category_labels.Load(library_folder(brush.library, BrushRoot::Program));
    if (brush.library != current_brush().library)
        selection().library.ChooseNamed(utf8_to_wide(brush.library));
    selection().category = brush.category;
    selection().variant = brush.variant;
}

// With all that a definition would hold, also of what its plug-in keeps.
BrushVariant variant_to_keep()
{
    BrushVariant variant = with_current_colours(current_variant());
    pack_plugin_brush_data(variant);
    return variant;
}

void note_as_loaded()
{
    selection().as_loaded = variant_to_keep();
    selection().dab_as_loaded = engine_state().captured_dab;
}

bool has_new_dab()
{
    return captured_dab_in_use() && engine_state().captured_dab != selection().dab_as_loaded;
}

bool is_changed()
{
    const BrushVariant now = variant_to_keep();
    const BrushVariant& before = selection().as_loaded;
    return has_new_dab() || variant_differs(now, before) || now.private_data != before.private_data;
}

// What is to be kept of the current brush: after a script only what the painter changed since.
BrushVariant painters_variant()
{
    BrushVariant kept;
    if (!selection().set_by_script || !read_variant_definition(current_brush(), kept))
        return current_variant();
    take_variant_changes(kept, selection().as_loaded, current_variant());
    if (has_new_dab())
        kept.dab_type = DabType::Captured;
    return kept;
}

// Definitions tell which item of the program's lists of texts is the brush's name in the painter's language.
std::string variant_label(const std::string& name, int32_t list, int32_t item)
{
    std::string label;
    if (CStringSubstitution::Instance().FindSubstitute(name, label))
        return label;
    constexpr int32_t none = 0xFFFF;
    std::wstring text;
    const bool is_named = (list & none) != none && (item & none) != none;
    return is_named && get_ind_string_w(text, int16_t(list), int16_t(item)) ? wide_to_utf8(text) : name;
}

// How a painter works with the mouse, and how steadily, stays as it is, unless a brush brings its own.
void keep_hand(BrushVariant& next, const BrushVariant& present)
{
    if (!(next.dab_flags & DabFlags::SaveRestoreMouseParams)) {
        next.mouse_pressure = present.mouse_pressure;
        next.mouse_tilt = present.mouse_tilt;
        next.mouse_bearing = present.mouse_bearing;
        next.mouse_wheel = present.mouse_wheel;
    }
    if (!(next.dab_flags & DabFlags::SaveRestoreDamping))
        next.damping = present.damping;
}

// Scripts paint with brushes as they are defined, and tell themselves what was changed on them.
bool read_wanted_definition(const BrushName& brush, BrushVariant& variant)
{
    return is_script_playing() ? read_default_variant_definition(brush, variant)
                               : read_variant_definition(brush, variant);
}

// The painter comes back to it with its category.
void remember_in_category()
{
    write_category_data(current_brush().library, current_brush().category, current_brush().variant);
}

// Scripts tell values as they will be played.
void round_for_scripts(BrushVariant& variant, const BrushName& brush)
{
    BrushVariant definition;
    if (!is_script_playing() && read_default_variant_definition(brush, definition))
        round_variant_differences(variant, definition);
}

void tell_current_variant()
{
    check_paint_target();
    publish_current_variant();
    record_current_variant();
    if (current_variant().pen_control_flags & PenControlFlags::SaveColors)
        record_current_colors(); // the painter's last ones, not those of the definition
    tell_brush_listeners();
}

enum class PaintersHand { Kept, AsDefined };

// Reads the brush and makes it effective. Nothing changes when it cannot be read.
bool load_brush(const BrushName& brush, PaintersHand hand = PaintersHand::Kept)
{
    CommandScope::LetGo(); // a stroke ends with the brush that began it
    finish_suspended_dab();
    save_current_variant(); // it may be the one that is read
    BrushVariant variant;
    if (!read_wanted_definition(brush, variant))
        return false;
    if (is_plugin_variant(variant) && !plugin_renumber_by_identifier(variant.identifier, variant)) {
        show_alert_message(kMissingPlugIn);
        return false;
    }
    variant.variant_name = brush.variant;
    if (!current_brush().variant.empty() && !is_script_playing() && hand == PaintersHand::Kept)
        keep_hand(variant, current_variant());
    round_for_scripts(variant, brush);
    selection().category = brush.category;
    selection().variant = brush.variant;
    selection().set_by_script = is_script_playing();
    current_variant() = variant;
    engine_state().captured_dab = {};
    apply_chosen_variant(true);
    note_as_loaded(); // only now: the engine fills in what follows from the method
    if (!is_script_playing())
        remember_in_category();
    tell_current_variant();
    return true;
}

// --- While scripts play

void scripts_begin(PlaybackMode)
{
    save_current_variant();
    selection().before_scripts = current_variant();
}

void scripts_ended(bool was_recording)
{
    if (current_brush().variant.empty())
        return;
    if (!was_recording)
        remember_in_category();
    keep_hand(current_variant(), selection().before_scripts);
    publish_current_variant();
    selection().set_by_script = true;
    note_as_loaded();
}

const PlaybackWatcher watcher(scripts_begin, scripts_ended);

bool contains(const std::vector<std::string>& names, const std::string& name)
{
    return std::find(names.begin(), names.end(), name) != names.end();
}

constexpr uint16_t restore_opcode = 319;

// What somebody finds who has never chosen a brush.
std::string default_brush_name(const wchar_t* key)
{
    return wide_to_utf8(StringTable::Instance().Lookup(L"BrushDefaults", key));
}

std::string shipped_library()
{
    return wide_to_utf8(ContentsManager::GetContentName(ContentName::DefaultBrushLibrary));
}

bool select_default_brush(const std::vector<std::string>& categories)
{
    const std::string category = default_brush_name(L"BrushCategory");
    if (!contains(categories, category))
        return select_brush_variant(categories.front());
    const std::string variant = default_brush_name(L"DefaultBrushKey");
    const bool shipped = contains(list_brush_variants(current_brush().library, category), variant);
    return select_brush_variant(category, shipped ? variant : std::string());
}

// --- The names that are kept with the settings

constexpr OSType last_brush_type = 'MRUB';
constexpr int16_t last_category_id = 1;

struct InSettings : ResFileScope {
    InSettings() : ResFileScope(main_resource_file()) {}
};

std::string read_last_category()
{
    if (main_resource_file() == -1)
        return {};
    const InSettings settings;
    const Handle record = Get1Resource(last_brush_type, last_category_id);
    if (!record || !*record || GetHandleSize(record) < 1 + (*record)[0])
        return {};
    return {reinterpret_cast<const char*>(*record) + 1, (*record)[0]};
}

void write_last_category(const std::string& name)
{
    const ResFileScope settings(renewed_res_file(main_resource_file()));
    delete_resource(Get1Resource(last_brush_type, last_category_id));
    const size_t length = std::min<size_t>(name.size(), 255);
    const Handle record = NewHandle(int64_t(length) + 1);
    (*record)[0] = uint8_t(length);
    std::copy_n(name.begin(), length, *record + 1);
    const uint8_t record_name[] = "\x04MRUB";
    AddResource(record, last_brush_type, last_category_id, record_name);
    UpdateResFile(CurResFile());
}

const DataBinding::ClickResponder variant_click("brush-selector-click", [](const std::wstring& variant) {
    if (!variant.empty())
        select_library_category_variant(brush_of_program(default_brush_name(L"BrushCategory"), w_to_utf8(variant)),
                                        false);
});

} // namespace

BrushName current_brush()
{
    return {wide_to_utf8(selection().library.Name()), selection().category, selection().variant};
}

std::vector<BrushListItem> current_brush_categories()
{
    std::vector<BrushListItem> items;
    for (const std::string& name : list_brush_categories(current_brush().library)) {
        items.push_back({name, {}});
        selection().category_labels.ShownName(name, items.back().label);
    }
    return items;
}

std::vector<BrushListItem> current_brush_variants()
{
    return brush_variants_of(current_brush().category);
}

std::vector<BrushListItem> brush_variants_of(const std::string& category)
{
    BrushName brush = {current_brush().library, category, {}};
    std::vector<BrushListItem> items;
    for (const std::string& name : list_brush_variants(brush.library, brush.category)) {
        brush.variant = name;
        int32_t list = -1, item = -1;
        CStringSubstitution::ReadFormatControl(to_wide(find_variant_file(brush, VariantFile::Definition)), list, item);
        items.push_back({name, variant_label(name, list, item)});
    }
    return items;
}

bool can_use_brush(const BrushName& brush)
{
    const AlertSilence silence; // whoever chooses it is told
    BrushVariant variant;
    return read_variant_definition(brush, variant) &&
           (!is_plugin_variant(variant) || plugin_renumber_by_identifier(variant.identifier, variant));
}

std::string current_brush_label()
{
    const BrushVariant& variant = selection().as_loaded;
    return variant_label(current_brush().variant, variant.substitution_table, variant.substitution_index);
}

bool open_brush_library(const std::string& name, bool report)
{
    const std::string library = find_library_folder(name);
    const BrushName missing = {library, {}, {}};
    if (!is_folder(brushes_folder(BrushRoot::Program)) && !is_folder(brushes_folder(BrushRoot::User)))
        return refuse(report, kNoBrushesFolder, missing);
    if (library.empty() || (!is_folder(library_folder(library, BrushRoot::Program)) &&
                            !is_folder(library_folder(library, BrushRoot::User))))
        return refuse(report, kNoLibrary, missing);
    if (!mirror_category_folders(library))
        return refuse(report, kFolderCannotBeMade, missing);
    const std::vector<std::string> categories = list_brush_categories(library);
    if (categories.empty())
        return refuse(report, kNoCategory, missing);
    if (list_brush_variants(library, categories.front()).empty())
        return refuse(report, kNoVariant, {library, categories.front(), {}});
    if (library == current_brush().library && !current_brush().variant.empty())
        return true;
    save_current_variant();
    set_names({library, {}, {}});
    return true;
}

// The last one, else the first, unless they are damaged: then another one, or the category would be out of reach.
static std::string usable_variant(const std::string& library, const std::string& category,
                                  std::vector<std::string> variants, const std::string& last)
{
    std::ranges::stable_partition(variants, [&last](const std::string& name) { return name == last; });
    const auto found = std::ranges::find_if(variants, [&](const std::string& name) {
        return can_use_brush({library, category, name});
    });
    return found == variants.end() ? variants.front() : *found;
}

bool select_brush_variant(const std::string& category, const std::string& variant)
{
    const std::string& library = current_brush().library;
    const std::vector<std::string> variants = list_brush_variants(library, category);
    if (category.empty() || variants.empty())
        return false;
    if (contains(variants, variant))
        return load_brush({library, category, variant});
    const std::string last = variant.empty() ? read_category_data(library, category) : std::string();
    return load_brush({library, category, usable_variant(library, category, variants, last)}) && variant.empty();
}

bool select_library_category_variant(const BrushName& brush, bool report)
{
    const BrushName before = current_brush();
    if (!open_brush_library(brush.library, report))
        return false;
    const BrushName wanted = {current_brush().library, brush.category, brush.variant};
    if (!contains(list_brush_categories(wanted.library), wanted.category)) {
        set_names(before);
        return refuse(report, kCategoryMissing, wanted);
    }
    if (select_brush_variant(wanted.category, wanted.variant))
        return true;
    if (current_brush().variant.empty()) // none of the library's can be read: the brush is still the one before
        set_names(before);
    return refuse(report, kVariantMissing, wanted);
}

BrushName brush_of_program(const std::string& category, const std::string& variant)
{
    const std::string in_use = current_brush().library;
    const std::vector<std::string> variants = list_brush_variants(in_use, category);
    const bool has_it = variant.empty() ? !variants.empty() : contains(variants, variant);
    return {has_it ? in_use : shipped_library(), category, variant};
}

void choose_current_brush_library()
{
    selection().library.ChooseNamed(selection().library.Name());
}

void change_current_variant(const BrushVariant& values)
{
    BrushVariant variant = values;
    round_for_scripts(variant, current_brush());
    current_variant() = variant;
    apply_chosen_variant(false);
    tell_current_variant();
}

bool select_start_brush()
{
    selection().category.clear(); // of another workspace
    selection().variant.clear();
    selection().library.UseChosenName();
    const std::string last_library = current_brush().library;
    if (!open_brush_library(last_library, false)) {
        if (last_library != shipped_library())
            missing_libraries().push_back(to_wide(library_folder(last_library, BrushRoot::User)));
        selection().library.UseUsual(); // the other one may be back at the next start
        if (!open_brush_library(shipped_library(), true))
            return false;
    }
    const std::vector<std::string> categories = list_brush_categories(current_brush().library);
    const std::string last_category = read_last_category();
    return (contains(categories, last_category) && select_brush_variant(last_category)) ||
           select_default_brush(categories);
}

void save_current_variant()
{
    const BrushName& brush = current_brush();
    if (brush.variant.empty() || running_playbacks() > 0 || !is_changed())
        return;
    const bool dab_is_painters = captured_dab_in_use() && (has_new_dab() || !selection().set_by_script);
    if (dab_is_painters &&
        !write_jpeg_file(custom_captured_dab(brush), captured_dab_image(), PictureQuality::ToPaintWith))
        return;
    pack_plugin_brush_data(current_variant());
    if (write_variant_definition(painters_variant(), custom_variant_xml(brush)))
        note_as_loaded();
}

void leave_variant_as_kept()
{
    note_as_loaded();
}

bool restore_default_variant()
{
    forget_variant_changes(current_brush());
    const bool restored = reload_current_variant();
    std::error_code error;
    if (fs::exists(custom_variant_xml(current_brush()), error) && !is_script_playing())
        message_box_by_key("Brush Not Saved"); // the changes would be back at the next start
    record_script_opcode(restore_opcode);
    return restored;
}

bool reload_current_variant()
{
    const ScriptRecordingPause pause; // whoever asked for it is recorded
    const BrushName brush = current_brush();
    note_as_loaded(); // what goes is not kept first
    return load_brush(brush, PaintersHand::AsDefined);
}

void forget_variant_changes(const BrushName& brush)
{
    std::error_code error;
    fs::remove(custom_variant_xml(brush), error);
    fs::remove(custom_captured_dab(brush), error);
    if (brush == current_brush())
        note_as_loaded(); // they are not saved again
}

int listen_to_brush_selection(std::function<void()> listener)
{
    static int last = 0;
    selection().listeners.emplace_back(++last, std::move(listener));
    return last;
}

void stop_listening_to_brush_selection(int number)
{
    std::erase_if(selection().listeners, [number](const auto& entry) { return entry.first == number; });
}

void tell_brush_listeners()
{
    const auto told = selection().listeners;
    for (const auto& [number, listener] : told) {
        const auto is_same = [number = number](const auto& other) { return other.first == number; };
        if (std::any_of(selection().listeners.begin(), selection().listeners.end(), is_same))
            listener();
    }
}

void save_last_brush(const BrushName& brush)
{
    save_current_variant();
    if (main_resource_file() == -1 || current_brush().variant.empty())
        return;
    write_last_category(brush.category);
    if (brush.library != current_brush().library)
        selection().library.KeepNamed(utf8_to_wide(brush.library));
}
