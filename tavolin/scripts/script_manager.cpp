#include "tavolin/scripts/script_manager.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_list.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/scripts/held_pictures.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_files.h"
#include "tavolin/scripts/script_names.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/scripts/script_transport.h"
#include "tavolin/upcalls/library_kinds.h"

#include <algorithm>
#include <filesystem>

namespace
{

constexpr int16_t messages = 1, cannot_be_opened = 174;
constexpr int16_t export_title = 231, import_title = 240;

std::wstring message_text(int16_t item)
{
    return indexed_text_w(messages, item);
}

const FileDialogLocation& text_location()
{
    return get_library_location(int16_t(LibraryKind::Scripts));
}

std::string stem_of(const std::wstring& file_name)
{
    return to_path(file_name).stem().string();
}

// The new script keeps its place only once the whole text has been read. Returns its name.
std::optional<std::string> import_script()
{
    FileChoice choice;
    choice.types = {'TEXT'};
    choice.title = message_text(import_title);
    if (!choose_file_to_open(choice, text_location()))
        return {};
    const std::optional<std::string> name = ask_script_name(stem_of(choice.name));
    const std::unique_ptr<ScriptSession> script =
        name ? session_create(script_storage_kind(), ScriptContent::Script) : nullptr;
    if (!script)
        return {};
    const bool imported = script_import_text(*script, choice.folder + choice.name);
    session_finish(*script);
    if (!imported) {
        session_discard(*script);
        return {};
    }
    const StoredScript added = script->storage->Stored();
    const std::optional<StoredScript> replaced = find_script(*name);
    if (!rename_script(added, *name)) {
        session_discard(*script);
        return {};
    }
    if (replaced)
        delete_script(*replaced);
    write_blank_thumbnail(added);
    return name;
}

bool agrees_to_export(const std::string& pictures)
{
    constexpr int16_t holds_pictures = 322;
    ParamText(PascalName(pictures).text, nullptr, nullptr, nullptr);
    return stop_alert(holds_pictures) == 1;
}

void export_script(const ScriptListItem& script)
{
    FileChoice choice;
    choice.types = {'TEXT'};
    choice.title = message_text(export_title);
    choice.name = utf8_to_w(shown_script_name(script)) + L".txt";
    std::ranges::replace(choice.name, L'/', L'-'); // of a date
    const std::string pictures = pictures_in_script(script.script);
    if (!pictures.empty() && !agrees_to_export(pictures))
        return;
    if (!choose_file_to_save(choice, text_location()))
        return;
    if (const std::unique_ptr<ScriptSession> session = open_script(script.script))
        script_export_text(*session, script.size, choice.folder + choice.name);
}

class ScriptManager : public CDialogHandler
{
public:
    explicit ScriptManager(int16_t title) : CDialogHandler({.dialog = manager_dialog})
    {
        if (!IsOpen())
            return;
        constexpr int16_t titles = 400;
        uint8_t text[256];
        get_ind_string(text, titles, title);
        SetWTitle(Dialog(), text);
        m_list = new_dialog_list(Dialog(), list_item);
        ListScripts(selected_script());
        InstallUserItem(list_item);
    }

    ~ScriptManager() override
    {
        if (m_list)
            LDispose(m_list);
    }

    std::optional<StoredScript> Chosen() const
    {
        const ScriptListItem* const script = Script();
        return script ? std::optional(script->script) : std::nullopt;
    }

private:
    enum Items : int16_t {
        accept_button = 1,
        delete_button = 3,
        info_button = 4,
        library_button = 5,
        list_item = 6,
        library_text = 7,
        import_button = 8,
        export_button = 9,
        size_text = 11,
    };
    static constexpr int16_t manager_dialog = 57;

    const ScriptListItem* Script() const
    {
        Point cell = {0, 0};
        return LGetSelect(true, &cell, m_list) ? &m_scripts[size_t(cell.v)] : nullptr;
    }

    void ListScripts(const std::string& chosen)
    {
        m_scripts = list_scripts();
        std::ranges::stable_sort(m_scripts, {}, &ScriptListItem::name);
        LDelRow(0, 0, m_list);
        LAddRow(int16_t(m_scripts.size()), 0, m_list);
        for (size_t row = 0; row < m_scripts.size(); ++row) {
            const ScriptListItem& script = m_scripts[row];
            const std::string name = shown_script_name(script);
            LSetCell(name.data(), int16_t(name.size()), {int16_t(row), 0}, m_list);
            if (script.name == chosen && !chosen.empty())
                LSetSelect(true, {int16_t(row), 0}, m_list);
        }
        LAutoScroll(m_list);
        SetItemText(library_text, PascalName(to_path(script_library_path()).filename().string()).text);
        ShowScript();
    }

    // What can be done with the chosen one.
    void ShowScript()
    {
        const ScriptListItem* const script = Script();
        const bool complete = script && !script->being_written;
        for (const int16_t button : {delete_button, info_button, export_button})
            EnableControl(button, complete);
        EnableControl(accept_button, script != nullptr);
        m_accept_enabled = script != nullptr;
        SetItemText(size_text, PascalName(script ? std::to_string(script->size) : "").text);
    }

    void DrawItem(int16_t) override { draw_dialog_list(Dialog(), m_list); }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        const ScriptListItem* const script = Script();
        switch (item) {
        case delete_button:
            if (script && !delete_script(script->script))
                message_box_by_key("Script Not Deleted");
            else if (script && !script->name.empty() && script->name == selected_script())
                select_script_by_name({});
            break;
        case info_button:
            if (script)
                show_script_info(script->script);
            return Request::GoOn;
        case library_button:
            if (const std::optional<std::wstring> path = open_library_dialog(LibraryKind::Scripts))
                if (!open_script_library(*path))
                    stop_alert(cannot_be_opened);
            break;
        case import_button:
            ListScripts(import_script().value_or(script ? script->name : ""));
            return Request::GoOn;
        case export_button:
            if (script)
                export_script(*script);
            return Request::GoOn;
        case list_item: {
            Point place = event.where;
            GlobalToLocal(&place);
            const bool twice = LClick(place, int16_t(event.modifiers), m_list);
            ShowScript();
            return twice && m_accept_enabled ? Request::Accept : Request::GoOn;
        }
        default:
            return Request::GoOn;
        }
        ListScripts(selected_script());
        return Request::GoOn;
    }

    bool FilterKey(uint8_t character, const EventRecord&) override
    {
        const bool taken = LKey(character, m_list);
        if (taken)
            ShowScript();
        return taken;
    }

    std::vector<ScriptListItem> m_scripts;
    ListHandle m_list = nullptr;
};

class InfoDialog : public CDialogHandler
{
public:
    InfoDialog(const ScriptListItem& script, const RecordingInfo& info) : CDialogHandler({.dialog = info_dialog})
    {
        if (!IsOpen())
            return;
        const std::string texts[] = {shown_script_name(script), info.time, info.artist, std::to_string(script.size)};
        for (int16_t i = 0; i < int16_t(std::size(texts)); ++i)
            SetItemText(int16_t(first_text + i), PascalName(texts[i]).text);
        if (const std::string pictures = pictures_in_script(script.script); !pictures.empty())
            SetItemText(pictures_text, PascalName(pictures).text);
    }

private:
    static constexpr int16_t info_dialog = 84, first_text = 2, pictures_text = 11;
};

} // namespace

std::optional<StoredScript> script_manager_dialog(int16_t title)
{
    ScriptManager dialog(title);
    return dialog.RunModal() ? dialog.Chosen() : std::nullopt;
}

void play_script_from_manager()
{
    constexpr int16_t play_title = 158;
    if (const std::optional<StoredScript> script = script_manager_dialog(play_title)) {
        playback_end(true);
        playback_start(open_script(*script), PlaybackMode::Script);
        show_script_transport();
    }
}

void show_script_info(const StoredScript& shown)
{
    const std::vector<ScriptListItem> scripts = list_scripts(shown.place);
    const auto script = std::ranges::find(scripts, shown, &ScriptListItem::script);
    const std::unique_ptr<ScriptSession> session = open_script(shown);
    const std::optional<RecordingInfo> info = session ? read_recording_info(*session) : std::nullopt;
    if (script == scripts.end() || !info) {
        message_box_by_key("Script Not Read");
        return;
    }
    InfoDialog(*script, *info).RunModal();
}
