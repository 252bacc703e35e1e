#include "tavolin/scripts/script_list.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/control_parts.h"
#include "platform/toolbox/events.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/interface/list_menu.h"
#include "tavolin/interface/list_palette.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/script_items.h"
#include "tavolin/scripts/script_library.h"
#include "tavolin/scripts/script_manager.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/scripts/script_transport.h"
#include "tavolin/scripts/script_value_dialogs.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <set>

namespace
{

constexpr int row_height = 20, indentation = 16, text_gap = 3;

enum ListMessage : int16_t { kCannotBeWritten = 24, kNotContiguous = 25 }; // of string list 32

// The script that is shown, as it was read.
struct ShownScript {
    StoredScript script;
    ScriptBytes bytes;
    std::vector<ScriptValueDescriptor> items;
    std::set<ScriptPosition> selected; // commands, by their position

    bool IsOpen() const { return script.place.IsOpen(); }
    bool IsSelected(const ScriptValueDescriptor& item) const
    {
        return item.kind == ScriptValueKind::Command && selected.contains(item.position);
    }
};

ShownScript& shown()
{
    static ShownScript script;
    return script;
}

ScriptBytes& clipboard()
{
    static ScriptBytes records;
    return records;
}

int first_row = 0, rows_in_sight = 1;

int last_first_row()
{
    return std::max(0, int(shown().items.size()) - rows_in_sight);
}

// What was done to the list is seen, and the menu knows.
void list_changed()
{
    first_row = std::clamp(first_row, 0, last_first_row());
    RedrawObjects(objects::script_list, true);
    set_ui_state(kScriptOpen, script_list_is_open());
    set_ui_state(kScriptPartSelected, script_rows_selected());
    set_ui_state(kScriptClipboardFilled, script_clipboard_filled());
}

void show_script(const StoredScript& stored)
{
    const std::unique_ptr<ScriptSession> script = open_script(stored);
    if (!script)
        return;
    shown() = {stored, all_bytes_of(*script), {}, {}};
    shown().items = script_scan_values(shown().bytes);
    first_row = 0;
    list_changed();
}

// Nobody reads or writes it at the moment.
bool can_be_changed()
{
    if (script_can_be_changed(shown().script) && running_playbacks() == 0)
        return true;
    message_box_by_key("Script In Use");
    return false;
}

void store_changed(ScriptBytes bytes)
{
    const std::optional<StoredScript> stored = rewrite_script(shown().script, bytes);
    if (!stored) {
        message_box_ind_string(kCannotBeWritten);
        return;
    }
    shown().script = *stored;
    shown().bytes = std::move(bytes);
    shown().items = script_scan_values(shown().bytes);
    list_changed();
}

// The selected commands from the first one on, up to a gap.
std::span<const uint8_t> selected_run()
{
    const ShownScript& script = shown();
    size_t start = 0, end = 0;
    for (const ScriptValueDescriptor& item : script.items) {
        if (!script.IsSelected(item))
            continue;
        const auto position = size_t(item.position);
        if (end == 0) {
            start = position;
        } else if (position != end) {
            message_box_ind_string(kNotContiguous);
            break;
        }
        end = position + size_t(item.size);
    }
    return std::span(script.bytes).subspan(start, end - start);
}

// --- Drawing

std::wstring row_text(const ScriptValueDescriptor& item)
{
    const std::wstring value = script_value_text(shown().bytes, item);
    return value.empty() ? item.name : item.name + L"  " + value;
}

bool can_be_opened(const ScriptValueDescriptor& item)
{
    constexpr int header_size = 8;
    return item.kind == ScriptValueKind::Command && (item.size > header_size || item.opened);
}

RECT triangle_place(const ScriptValueDescriptor& item, const RECT& row)
{
    const int left = row.left + theme::scaled(indentation * item.depth + text_gap);
    return {left, row.top, left + theme::scaled(indentation), row.bottom};
}

void draw_row(Graphics& graphics, const ScriptValueDescriptor& item, const RECT& row)
{
    const bool selected = shown().IsSelected(item);
    const uint32_t colour = selected ? theme::accent_text : theme::text;
    if (selected)
        graphics.FillRect(row, theme::accent);
    graphics.FillRect({row.left, row.bottom - 1, row.right, row.bottom}, theme::soft_border);
    const RECT triangle = triangle_place(item, row);
    if (can_be_opened(item))
        draw_arrow(graphics, triangle, item.opened ? Direction::Down : Direction::Right, colour);
    const int left = triangle.right + theme::scaled(text_gap);
    graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
    graphics.DrawString(row_text(item),
                        {float(left), float(row.top), float(row.right - left), float(row.bottom - row.top)}, colour,
                        {Align::Near, Align::Centre, false, true, false});
}

// --- Clicks

// -1: below the last one
int row_at(Point point, const RECT& place)
{
    const int row = first_row + (point.v - int(place.top)) / theme::scaled(row_height);
    return row >= 0 && row < int(shown().items.size()) ? row : -1;
}

void select_row(int row, bool extend)
{
    ShownScript& script = shown();
    const auto is_selected = [&](const ScriptValueDescriptor& item) { return script.IsSelected(item); };
    const auto first = std::ranges::find_if(script.items, is_selected);
    int from = row, to = row;
    if (extend && first != script.items.end()) {
        from = std::min(row, int(first - script.items.begin()));
        to = std::max(row, int(first - script.items.begin()));
    } else {
        script.selected.clear();
    }
    for (int i = from; i <= to; ++i)
        if (script.items[size_t(i)].kind == ScriptValueKind::Command)
            script.selected.insert(script.items[size_t(i)].position);
}

// Whether a command is opened is kept in the script, if that can be written now.
void toggle_row(const ScriptValueDescriptor& item)
{
    ShownScript& script = shown();
    const ScriptPosition position = item.position;
    const uint16_t word = toggle_opened(script.bytes, position);
    if (script.script.place.file) {
        const std::vector<ScriptListItem> all = list_scripts(script.script.place);
        const auto listed = std::ranges::find(all, script.script, &ScriptListItem::script);
        const bool is_whole =
            listed != all.end() && listed->size == int32_t(script.bytes.size()); // and of today's form
        if (is_whole && script_can_be_changed(script.script) && running_playbacks() == 0)
            rewrite_script(script.script, script.bytes);
    } else if (const std::unique_ptr<ScriptSession> stored = open_script(script.script);
               stored && session_seek(*stored, position + 2)) {
        session_overwrite_bytes(*stored, &word, sizeof word, ScriptValueType::Shorts);
    }
    script.items = script_scan_values(script.bytes);
    std::set<ScriptPosition> selected; // not what lies in a stroke that is closed now
    for (const ScriptValueDescriptor& listed : script.items)
        if (script.IsSelected(listed))
            selected.insert(listed.position);
    script.selected = std::move(selected);
}

void edit_row(const ScriptValueDescriptor& item)
{
    if (!can_be_changed())
        return;
    ScriptBytes changed = shown().bytes;
    if (!edit_script_value(changed, item))
        return;
    if (changed.size() != shown().bytes.size())
        shown().selected.clear(); // what follows has moved
    store_changed(std::move(changed));
}

} // namespace

void ScriptItemList::Draw(Graphics& graphics, const RECT& place)
{
    const int height = theme::scaled(row_height);
    rows_in_sight = std::max(1, int(place.bottom - place.top) / height);
    first_row = std::clamp(first_row, 0, last_first_row());
    graphics.FillRect(place, theme::field);
    const std::vector<ScriptValueDescriptor>& items = shown().items;
    RECT row = {place.left, place.top, place.right, place.top + height};
    for (size_t i = size_t(first_row); i < items.size() && row.bottom <= place.bottom; ++i) {
        draw_row(graphics, items[i], row);
        row.top += height;
        row.bottom += height;
    }
    if (!shown().IsOpen())
        draw_list_hint(graphics, place, StringTable::Instance().Lookup(L"Scripts Palette", L"No Script"));
    graphics.FrameRect(place, theme::border);
}

void ScriptItemList::Click(const EventRecord& event, const RECT& place, const std::function<void()>&)
{
    if (event.message == kTipBounced)
        return;
    const int row = row_at(event.where, place);
    const bool second = row == m_last_row && is_double_click(m_last_click, event);
    m_last_click = event;
    m_last_row = second ? -1 : row;
    if (row < 0) {
        script_list_deselect_command();
        return;
    }
    const ScriptValueDescriptor item = shown().items[size_t(row)];
    const RECT triangle = triangle_place(item, place);
    if (item.kind != ScriptValueKind::Command) {
        if (second)
            edit_row(item);
    } else if (can_be_opened(item) && event.where.h >= triangle.left && event.where.h < triangle.right) {
        toggle_row(item);
    } else {
        select_row(row, event.modifiers & shiftKey);
    }
    list_changed();
}

void ScriptItemList::Scroll(int rows, const RECT&)
{
    scroll_script_list(first_row + rows);
}

// With no command left that is selected, too: who presses the key twice doesn't mean a layer by the second time.
bool ScriptItemList::Key(const EventRecord& event, const RECT&)
{
    const auto key = uint8_t(event.message);
    if (!script_list_is_open() || (key != kDeleteCharacter && key != kBackspaceCharacter))
        return false;
    script_list_clear();
    return true;
}

bool ScriptItemList::OpenMenu(Point point, const RECT& place, const std::function<void()>&)
{
    constexpr const char* list_menu[] = {
        "MenuScriptsPal|Cut",        "MenuScriptsPal|Copy",    "MenuScriptsPal|Paste", "MenuScriptsPal|Clear", nullptr,
        "MenuScriptsPal|Select_All", "MenuScriptsPal|Deselect"};
    const int row = row_at(point, place);
    if (row < 0)
        return false;
    if (!shown().IsSelected(shown().items[size_t(row)]))
        select_row(row, false);
    list_changed();
    run_list_menu(list_menu, point);
    return true;
}

ScriptListRange script_list_range()
{
    return {int(shown().items.size()), rows_in_sight, first_row};
}

void scroll_script_list(int row)
{
    first_row = std::clamp(row, 0, last_first_row());
    RedrawObjects(objects::script_list, true);
}

bool script_list_is_open()
{
    return shown().IsOpen();
}

bool script_rows_selected()
{
    return !shown().selected.empty();
}

bool script_clipboard_filled()
{
    return !clipboard().empty();
}

void script_list_open()
{
    constexpr int16_t open_title = 157;
    const std::optional<StoredScript> chosen = script_manager_dialog(open_title);
    if (!chosen)
        return;
    const std::vector<ScriptListItem> scripts = list_scripts();
    const auto script = std::ranges::find(scripts, *chosen, &ScriptListItem::script);
    if (script != scripts.end() && !script->being_written && !script->name.empty() && script->name != selected_script())
        select_script_by_name(script->name);
    show_script(*chosen);
}

void check_script_list()
{
    const bool is_elsewhere = running_playbacks() == 0 && shown().script.place != current_script_place();
    if (shown().IsOpen() && (is_elsewhere || !shown().script.Exists())) {
        shown() = {};
        if (is_elsewhere)
            show_selected_script();
    }
    list_changed();
}

void reload_script_list()
{
    if (shown().IsOpen())
        show_script(StoredScript(shown().script));
}

void show_selected_script()
{
    const std::optional<StoredScript> selected = find_script(selected_script());
    if (selected && *selected != shown().script)
        show_script(*selected);
}

void script_list_close()
{
    shown() = {};
    list_changed();
}

void script_list_cut()
{
    script_list_copy();
    script_list_clear();
}

void script_list_copy()
{
    const std::span<const uint8_t> run = selected_run();
    if (!run.empty())
        clipboard().assign(run.begin(), run.end());
    list_changed();
}

void script_list_paste()
{
    ShownScript& script = shown();
    if (!script.IsOpen() || clipboard().empty() || (script.selected.size() != 1 && !script.bytes.empty()) ||
        !can_be_changed())
        return;
    const ScriptPosition place = script.bytes.empty() ? 0 : *script.selected.begin();
    ScriptBytes changed = script.bytes;
    changed.insert(changed.begin() + ptrdiff_t(place), clipboard().begin(), clipboard().end());
    script.selected.clear();
    store_changed(std::move(changed));
}

void script_list_clear()
{
    ShownScript& script = shown();
    if (script.selected.empty() || !can_be_changed())
        return;
    ScriptBytes changed;
    size_t kept_from = 0;
    for (const ScriptValueDescriptor& item : script.items) {
        if (!script.IsSelected(item))
            continue;
        const auto start = script.bytes.begin();
        changed.insert(changed.end(), start + ptrdiff_t(kept_from), start + ptrdiff_t(item.position));
        kept_from = size_t(item.position) + size_t(item.size);
    }
    changed.insert(changed.end(), script.bytes.begin() + ptrdiff_t(kept_from), script.bytes.end());
    script.selected.clear();
    store_changed(std::move(changed));
}

void script_list_select_all()
{
    for (const ScriptValueDescriptor& item : shown().items)
        if (item.kind == ScriptValueKind::Command)
            shown().selected.insert(item.position);
    list_changed();
}

void script_list_deselect_command()
{
    shown().selected.clear();
    list_changed();
}

// Among the bytes that the list shows: resources count their pages.
static ScriptPosition position_in_list(const ScriptSession& session)
{
    const ScriptPosition position = session_tell(session);
    return session.kind == ScriptStorageKind::Resources
               ? ((position >> 16) - session.storage->Id()) * ScriptStorage::page_size + (position & 0xFFFF)
               : position;
}

void follow_paused_playback()
{
    const ScriptPlaybackNode* const node = current_playback();
    if (!node || node->session->older_layout || !node->session->storage->Stored().place.IsOpen())
        return;
    if (const StoredScript script = node->session->storage->Stored(); script != shown().script)
        show_script(script);
    ShownScript& script = shown();
    const ScriptPosition position = position_in_list(*node->session);
    const auto next = std::ranges::find_if(script.items, [=](const ScriptValueDescriptor& item) {
        return item.kind == ScriptValueKind::Command && item.position >= position;
    });
    script.selected.clear();
    if (next != script.items.end()) {
        const int row = int(next - script.items.begin());
        script.selected.insert(next->position);
        if (row < first_row || row >= first_row + rows_in_sight)
            first_row = row - rows_in_sight / 2;
    }
    list_changed();
}
