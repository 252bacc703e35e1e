#include "tavolin/materials/weave_library.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/app/binding/preference_values.h"
#include "tavolin/app/dialogs/name_entry.h"
#include "tavolin/app/localization/message_boxes.h"
#include "tavolin/app/toolbox/alerts.h"
#include "tavolin/app/toolbox/pascal_strings.h"
#include "tavolin/app/toolbox/resource_byte_order.h"
#include "tavolin/app/toolbox/resource_records.h"
#include "tavolin/commands/interface_state.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/contents_manager.h"
#include "tavolin/materials/library_kinds.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"

#include <algorithm>
#include <filesystem>

namespace
{

constexpr OSType weave_type = 'WEAV';
constexpr char library_preference[] = "UserLibraries/weave_file"; // empty: the painter's copy of the shipped one
constexpr int16_t selector_object = 365, weave_state = 99;
constexpr uint16_t weaving_opcode = 108;
constexpr int16_t cannot_be_opened = 14, no_room = 246; // messages

struct Weaves {
    int16_t opened = -1; // a library that the painter chose
    std::wstring path;
    std::string name; // of the current weave
    std::optional<Cloth> cloth;
};

Weaves& weaves()
{
    static Weaves all;
    return all;
}

int16_t library_file()
{
    return weaves().opened != -1 ? weaves().opened : GetContentsManager().Record(ContentName::WeaveLibrary).GetRefNum();
}

struct InWeaveLibrary : ResFileScope {
    InWeaveLibrary() : ResFileScope(library_file()) {}
};

void close_chosen_library()
{
    if (weaves().opened != -1)
        CloseResFile(std::exchange(weaves().opened, int16_t(-1)));
    weaves().path.clear();
}

bool open_chosen_library(const std::wstring& path)
{
    const int16_t file = open_res_file_for_change(path);
    if (file == -1)
        return false;
    close_chosen_library();
    weaves().opened = file;
    weaves().path = path;
    return true;
}

std::string library_name()
{
    const std::wstring& path = weaves().path;
    return wide_to_utf8(path.empty() ? ContentsManager::GetContentName(ContentName::WeaveLibrary)
                                     : to_wide(to_path(path).filename()));
}

bool select_first_weave()
{
    const std::vector<std::string> names = weave_names();
    return !names.empty() && select_weave(names.front());
}

// --- The script command: weaving "LIBRARY" "WEAVE"

ScriptRecordHeader weaving_header(const std::string& library, const std::string& weave)
{
    return {weaving_opcode, 0, 8 + pstring_size(library) + pstring_size(weave)};
}

void record_weave()
{
    if (!is_script_recording())
        return;
    const std::string library = library_name();
    record_script_header(weaving_header(library, weaves().name));
    record_script_text(library);
    record_script_text(weaves().name);
}

bool weaving_command(const ScriptCall& call)
{
    std::string library, weave;
    const auto read = [&] {
        return session_get_text(*call.session, library) && session_get_text(*call.session, weave);
    };
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("weaving", weaving_command);
        register_script_opcode(weaving_opcode, weaving_command, ScriptNeeds::Nothing);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadName(library) || !call.text->ReadName(weave) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, weaving_header(library, weave));
        session_put_text(*call.session, library);
        session_put_text(*call.session, weave);
        return true;
    case ScriptMode::PrintText:
        return read() && script_print_line("weaving \"" + library + "\" \"" + weave + "\"");
    case ScriptMode::PlayBack:
        return read() && (weave == weaves().name || select_weave(weave) ||
                          confirm_missing_library_item(LibraryKind::Weaves, weave));
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {weaving_command};

} // namespace

bool open_last_weave_library()
{
    close_chosen_library();
    weaves().name.clear();
    weaves().cloth.reset();
    const std::optional<std::wstring> path = DataBinding::read_preference_text(library_preference);
    const bool chosen = path && !path->empty() && open_chosen_library(*path);
    return (chosen || GetContentsManager().Record(ContentName::WeaveLibrary).Open() == 0) && select_first_weave();
}

bool run_open_weave_library()
{
    const std::optional<std::wstring> path = open_library_dialog(LibraryKind::Weaves);
    return path && use_weave_library(*path);
}

bool use_weave_library(const std::wstring& path)
{
    if (!open_chosen_library(path)) {
        stop_alert(cannot_be_opened);
        return false;
    }
    DataBinding::write_preference_text(library_preference, path);
    return select_first_weave();
}

std::vector<std::string> weave_names()
{
    std::vector<std::string> names;
    if (library_file() == -1)
        return names;
    const InWeaveLibrary library;
    for (int16_t i = 1; i <= CountResources(weave_type); ++i) {
        uint8_t name[256] = {};
        GetResInfo(Get1IndResource(weave_type, i), nullptr, nullptr, name);
        names.push_back(pstring_to_string(name));
    }
    return names;
}

std::optional<WeavingDraft> load_weaving_draft(const std::string& name)
{
    if (library_file() == -1)
        return {};
    const InWeaveLibrary library;
    const Handle record = Get1NamedResource(weave_type, PascalName(name).text);
    return record && *record ? read_weaving_draft({*record, size_t(GetHandleSize(record))}) : std::nullopt;
}

bool select_weave(const std::string& name)
{
    const std::optional<WeavingDraft> draft = load_weaving_draft(name);
    std::optional<Cloth> cloth = draft ? Cloth::Weave(*draft) : std::nullopt;
    if (!cloth)
        return false;
    weaves().name = name;
    weaves().cloth = std::move(cloth);
    record_weave();
    set_ui_state(weave_state, 1);
    RedrawObjects(selector_object, false);
    return true;
}

const std::string& current_weave()
{
    return weaves().name;
}

void save_weave_command()
{
    const std::optional<WeavingDraft> draft = load_weaving_draft(current_weave());
    const std::optional<std::string> name =
        draft ? name_entry_dialog(current_weave(), NameKind::Short) : std::optional<std::string>();
    if (!name || (std::ranges::count(weave_names(), *name) > 0 &&
                  message_box_by_key("Replace Weave", MessageBoxType::NoYes) != 2))
        return;
    const InWeaveLibrary library;
    uint8_t text[256];
    string_to_pstring(*name, text);
    std::vector<uint8_t> record = write_weaving_draft(*draft);
    swap_resource_bytes(ByteOrderChange::ToNative, weave_type, int32_t(record.size()), record.data());
    Handle stored = Get1NamedResource(weave_type, text);
    if (!stored) {
        stored = NewHandle(int64_t(record.size()));
        if (stored)
            AddResource(stored, weave_type, Unique1ID(weave_type), text);
    }
    if (!stored || GetHandleSize(stored) != int64_t(record.size())) {
        show_alert_message(no_room);
        return;
    }
    std::ranges::copy(record, *stored);
    ChangedResource(stored);
    UpdateResFile(library_file());
    select_weave(*name);
}

bool weave_is_loaded()
{
    return weaves().cloth.has_value();
}

void weave_get_run(int row, int column, int count, uint32_t* pixels)
{
    if (weaves().cloth)
        weaves().cloth->GetRun(row, column, count, pixels);
}
