#include "tavolin/colour/colour_set_opening.h"

#include "platform/toolbox/paths.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/colour_set_commands.h"
#include "tavolin/colour/colour_set_file.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/string_commands.h"

#include <filesystem>

namespace
{

constexpr OSType file_type = 'PCST';
constexpr char open_keyword[] = "open_color_set";
constexpr uint16_t open_opcode = 122;

// The way back to the shipped colours when the workspace has others.
void offer_shipped_set(const std::wstring& folder)
{
    const std::wstring name = ContentsManager::GetContentName(ContentName::ColourSet);
    const std::wstring shipped = find_shipped_file(name);
    std::error_code error; // it stays away
    if (!shipped.empty() && !folder.empty())
        std::filesystem::copy_file(to_path(shipped), to_path(folder) / to_path(name).filename(),
                                   std::filesystem::copy_options::skip_existing, error);
}

std::wstring folder_of_sets()
{
    const std::wstring folder = dialog_location("SupportFolder").GetPath();
    offer_shipped_set(folder);
    return folder;
}

std::optional<FileChoice> ask_for_file(bool save, const wchar_t* title)
{
    FileChoice choice;
    choice.types = {file_type};
    choice.title = StringTable::Instance().Lookup(L"Color Set Palette", title);
    if (save)
        choice.name = StringTable::Instance().Lookup(L"Color Set Palette", L"File Name");
    const FileDialogLocation& place = dialog_location("SupportFolder");
    if (!(save ? choose_file_to_save(choice, place) : choose_file_to_open(choice, place)))
        return {};
    return choice;
}

bool save_to_chosen_file()
{
    const std::optional<FileChoice> chosen = ask_for_file(true, L"Save");
    if (!chosen)
        return false;
    ColorSet saved = color_set();
    saved.modified = false;
    if (!write_color_set_file(saved, chosen->folder + chosen->name)) {
        message_box_by_key("Color Set Not Written");
        return false;
    }
    keep_unchanged_color_set();
    return true;
}

std::optional<ColorSet> read_set(const std::wstring& path)
{
    std::optional<ColourSetText> read = read_color_set_file(path);
    if (read && read->wrong_line == 0)
        return std::move(read->set);
    read ? tell_wrong_line(*read) : void(message_box_by_key("Color Set Not Read"));
    return {};
}

bool open_set(const std::wstring& path)
{
    std::optional<ColorSet> set = read_set(path);
    if (!set)
        return false;
    show_squares_from_the_top();
    use_color_set(std::move(*set));
    keep_unchanged_color_set(); // the workspace's file is another one
    return true;
}

// Scripts name sets where the dialogs look for them, or that of the workspace. Nothing else is theirs to read.
std::wstring path_of_named_set(const std::wstring& name)
{
    if (!is_plain_name(name))
        return {};
    const ContentsManager& contents = GetContentsManager();
    for (const std::wstring& folder : {folder_of_sets(), contents.GetFolderPath(FolderKind::User)})
        if (std::error_code error; std::filesystem::is_regular_file(to_path(folder + name), error))
            return folder + name;
    return {};
}

bool open_command(const ScriptCall& call)
{
    return run_name_script_command(call, {open_keyword, open_opcode}, open_command, [](const std::string& name) {
        if (open_set(path_of_named_set(utf8_to_wide(name))))
            record_script_pstring(open_opcode, name);
        return true;
    });
}

const ScriptCommands commands = {open_command};

} // namespace

void open_color_set()
{
    const std::wstring folder = folder_of_sets();
    if (!may_replace_color_set())
        return;
    const std::optional<FileChoice> chosen = ask_for_file(false, L"Open");
    if (chosen && open_set(chosen->folder + chosen->name) && chosen->folder == folder)
        record_script_pstring(open_opcode, wide_to_utf8(chosen->name));
}

void append_color_set()
{
    folder_of_sets();
    if (!may_edit_color_set())
        return;
    const std::optional<FileChoice> chosen = ask_for_file(false, L"Append");
    std::optional<ColorSet> more = chosen ? read_set(chosen->folder + chosen->name) : std::nullopt;
    if (!more)
        return;
    if (color_set().squares.size() + more->squares.size() > ColorSet::most_squares) {
        message_box_by_key("Color Set Full");
        return;
    }
    for (ColourSquare& square : more->squares)
        append_square(std::move(square));
    color_set().FitLayout();
    color_set_changed();
}

void save_color_set()
{
    save_to_chosen_file();
}

bool may_replace_color_set()
{
    enum { Yes = 1, No = 2 };
    if (!color_set().modified || color_set().squares.empty() || is_script_playing())
        return true;
    const int answer = message_box_by_key("Color Set Changed", MessageBoxType::YesNoCancel);
    return answer == No || (answer == Yes && save_to_chosen_file());
}
