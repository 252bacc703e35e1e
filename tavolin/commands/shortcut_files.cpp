#include "tavolin/commands/shortcut_files.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/commands/shortcut_categories.h"

namespace
{

constexpr int16_t texts = 298;
constexpr int16_t not_read = 43, not_written = 44, too_many_sets = 45;

std::wstring text(int16_t item)
{
    return indexed_text_w(texts, item);
}

struct ChosenFile {
    std::wstring path;
    std::string name; // without its end
};

std::optional<ChosenFile> choose_save_file(int16_t title, int16_t name, OSType type)
{
    FileChoice choice;
    choice.types = {type};
    choice.title = text(title);
    choice.name = text(name);
    if (!choose_file_to_save(choice, dialog_location("KeySets")))
        return {};
    return ChosenFile{choice.folder + choice.name, to_path(choice.name).stem().string()};
}

bool has_room_for_a_set()
{
    const bool room = list_key_sets().size() < most_key_sets;
    if (!room)
        alert_ind_string(texts, too_many_sets);
    return room;
}

std::optional<KeySet> import_file(const ChosenFile& file)
{
    std::optional<KeySet> set = import_key_set_file(file.path, file.name);
    if (!set)
        alert_ind_string(texts, not_read);
    return set;
}

bool export_to(const ChosenFile& file)
{
    const bool written = export_key_set_file(file.path);
    if (!written)
        alert_ind_string(texts, not_written);
    return written;
}

} // namespace

std::optional<KeySet> import_key_set()
{
    constexpr int16_t title = 2;
    FileChoice choice;
    choice.types = {'MDKS'};
    choice.title = text(title);
    if (!has_room_for_a_set() || !choose_file_to_open(choice, dialog_location("KeySets")))
        return {};
    return import_file({choice.folder + choice.name, to_path(choice.name).stem().string()});
}

std::optional<KeySet> save_key_set_as()
{
    constexpr int16_t title = 38, name = 39;
    if (!has_room_for_a_set())
        return {};
    const std::optional<ChosenFile> file = choose_save_file(title, name, 'MDKS');
    return file && export_to(*file) ? import_file(*file) : std::nullopt;
}

void export_key_set()
{
    constexpr int16_t title = 3, name = 40;
    if (const std::optional<ChosenFile> file = choose_save_file(title, name, 'MDKS'))
        export_to(*file);
}

void write_shortcut_listing(const ShortcutCategories& categories)
{
    constexpr int16_t title = 4;
    const std::optional<ChosenFile> chosen = choose_save_file(title, title, 'HTML');
    if (!chosen)
        return;
    const std::string html = shortcut_listing(categories);
    FileReplacement file(to_path(chosen->path));
    file.Write({reinterpret_cast<const uint8_t*>(html.data()), html.size()});
    if (!file.Finish())
        alert_ind_string(texts, not_written);
}
