#include "tavolin/app/preferences/general_preferences.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/preference_record.h"
#include "tavolin/base/messages/messaging.h"
#include "tavolin/base/windows/transient_popup.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/views/brush_cursor.h"
#include "tavolin/views/brush_ghost.h"

using namespace DataBinding;

namespace
{

constexpr char cursor_name[] = "Dialog-Prefs-Cursor";
constexpr char scroll_bars_name[] = "Dialog-Prefs-ShowScrolls";
constexpr char size_increment_name[] = "Dialog-Prefs-BrushSizeIncrement";

template <class T>
T value_of(const char* name, T otherwise)
{
    const TypedDataSource<T>* const source = find_source<T>(name);
    return source ? source->GetValue() : otherwise;
}

struct CursorFollower : IDataListener {
    void OnDataChanged(IDataSource*) override
    {
        constexpr int16_t cursors[] = {1, 2, 7}; // see brush_cursor.h
        const auto choice = value_of<int16_t>(cursor_name, 0);
        if (choice < 0 || choice >= int16_t(std::size(cursors)))
            return;
        brush_cursor_preference() = cursors[choice];
        brush_ghost_enabled() = enhanced_brush_ghost() = BrushCursorChoice(choice) == BrushCursorChoice::Outline;
    }
};

} // namespace

void follow_cursor_preference()
{
    static CursorFollower follower;
    if (auto* const source = find_source<int16_t>(cursor_name))
        source->AddListener(&follower, true);
}

GeneralPreferences general_preferences()
{
    return {BrushCursorChoice(value_of<int16_t>(cursor_name, 0)),
            value_of(scroll_bars_name, true),
            popup_option_on(),
            backup_on_save(),
            undo_max_level(),
            int16_t(memory_percent()),
            preference_record().Get<uint8_t>(preference_field::clone_options),
            value_of<int16_t>(size_increment_name, 5),
            paging_folder(),
            painter_wants_messages()};
}

void apply_general_preferences(const GeneralPreferences& preferences)
{
    set_source_value(cursor_name, int16_t(preferences.cursor));
    set_source_value(scroll_bars_name, preferences.scroll_bars);
    set_source_value(size_increment_name, preferences.size_increment);
    set_popup_option(preferences.close_popups);
    set_backup_on_save(preferences.keep_backup);
    set_undo_max_level(preferences.undo_steps);
    save_undo_max_level();
    set_memory_percent(preferences.memory_percent);
    preference_record().Set(preference_field::clone_options, preferences.quick_clone);
    set_paging_folder(preferences.paging_folder);
    if (preferences.messages != painter_wants_messages())
        set_painter_wants_messages(preferences.messages);
    save_preference_record();
}
