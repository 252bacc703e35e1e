#include "tavolin/palettes/custom_palettes.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/replace_file.h"
#include "platform/windows/window.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/commands/menu_command_button.h"
#include "tavolin/commands/menu_pick.h"
#include "tavolin/palettes/custom_palette_changes.h"
#include "tavolin/palettes/custom_palette_window.h"
#include "tavolin/palettes/palette_places.h"
#include "tavolin/palettes/palettes.h"
#include "tavolin/selection/system_clipboard.h"
#include "tavolin/upcalls/command_menus.h"

#include <algorithm>
#include <fstream>
#include <sstream>

namespace
{

constexpr int16_t first_number = 100, last_number = 999;
constexpr int16_t palette_menu_id = 5400;
enum PaletteMenuItem : int16_t { kAddCommand = 1, kRename, kSaveFile, kDelete };
enum WindowMenuItem : int16_t { kNewOfCommand = 1, kOpenFile, kLine, kFirstPalette };
constexpr OSType palette_file_type = 'PALF';
constexpr char menu_key[] = "MenuWindow|Custom_Palette";

struct CustomPalettes {
    std::vector<std::unique_ptr<CustomPaletteData>> all;
    MenuHandle menu = nullptr; // of their windows
    const CustomPaletteData* menu_is_for = nullptr;
    bool are_kept = true; // on the disk
};

CustomPalettes& palettes()
{
    static auto* const palettes = new CustomPalettes;
    return *palettes;
}

std::wstring custom_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Custom Palettes", key);
}

std::filesystem::path file_path()
{
    const std::wstring folder = GetContentsManager().GetFolderPath(FolderKind::User);
    return folder.empty() ? std::filesystem::path() : to_path(folder) / "CustomPalettes.txt";
}

CustomPaletteWindow* window_of(const CustomPaletteData& data)
{
    return dynamic_cast<CustomPaletteWindow*>(palette_content(PaletteId(data.number)));
}

// One of them, or all.
bool write_palettes_to(const std::filesystem::path& path, std::span<const std::unique_ptr<CustomPaletteData>> written)
{
    std::ostringstream out;
    write_custom_palettes(written, out);
    const std::string bytes = out.str();
    FileReplacement file(path.string());
    file.Write({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    return file.Finish();
}

void write_all_palettes()
{
    const std::filesystem::path path = file_path();
    std::error_code error;
    const bool nothing_to_write = path.empty() || (palettes().all.empty() && !std::filesystem::exists(path, error));
    palettes().are_kept = nothing_to_write || write_palettes_to(path, palettes().all);
}

void keep_custom_palettes()
{
    write_all_palettes();
    if (!palettes().are_kept)
        show_alert_message(message_not_saved);
}

void show_custom_palette(CustomPaletteData& data)
{
    PaletteDescription description;
    description.id = PaletteId(data.number);
    description.title = utf8_to_w(data.name);
    description.stored_name = "custom-palette-" + std::to_string(data.number) + "-shown";
    description.shown_at_first = true;
    description.make = [&data] { return std::make_unique<CustomPaletteWindow>(data); };
    description.menu_help = custom_text(L"Menu");
    add_palette(std::move(description));
}

CustomPaletteData& new_custom_palette()
{
    int16_t number = first_number;
    while (number < last_number &&
           std::ranges::any_of(palettes().all, [&](const auto& one) { return one->number == number; }))
        ++number;
    palettes().all.push_back(std::make_unique<CustomPaletteData>());
    CustomPaletteData& made = *palettes().all.back();
    made.number = number;
    made.name = w_to_utf8(filled_text(custom_text(L"Name"), {std::to_wstring(number - first_number + 1)}));
    return made;
}

void delete_custom_palette(const CustomPaletteData& data)
{
    const PaletteId id = PaletteId(data.number);
    remove_palette(id);
    palette_arrangement().TakeOut({&id, 1});
    // Its window, which may have asked for this, still looks at it.
    static std::vector<std::unique_ptr<CustomPaletteData>> deleted;
    const auto found = std::ranges::find(palettes().all, &data, [](const auto& one) { return one.get(); });
    deleted.push_back(std::move(*found));
    palettes().all.erase(found);
}

void apply_change(CustomPaletteData& data)
{
    if (data.buttons.empty())
        delete_custom_palette(data);
    else if (CustomPaletteWindow* const window = window_of(data))
        window->Rebuild();
    follow_arrangement();
}

void keep_changes()
{
    keep_arrangement();
    build_custom_palette_menu();
    keep_custom_palettes();
}

void follow_change(CustomPaletteData& data)
{
    apply_change(data);
    keep_changes();
}

// The custom palette that lies there, with its title.
CustomPaletteData* palette_at(Point on_screen)
{
    const PaletteId there = palette_of(WindowFromPoint({on_screen.h, on_screen.v}));
    const auto found =
        std::ranges::find(palettes().all, there, [](const auto& data) { return PaletteId(data->number); });
    return found == palettes().all.end() ? nullptr : found->get();
}

void add_button(CustomPaletteData& data, CustomButton button, Point on_screen)
{
    const CustomPaletteWindow* const window = window_of(data);
    const size_t place = window ? size_t(window->ButtonAt(on_screen)) : data.buttons.size();
    data.buttons.insert(data.buttons.begin() + ptrdiff_t(std::min(place, data.buttons.size())), std::move(button));
}

void add_command(CustomPaletteData* data, Point on_screen)
{
    const std::string command = pick_menu_command(on_screen);
    if (command.empty())
        return;
    CustomButton button = {std::make_unique<Mivex::Daubery::Commands::CCmdMenuCmd>(command), nullptr};
    if (!data) {
        drop_palette_command(std::move(button.command), nullptr, on_screen);
        return;
    }
    data->buttons.push_back(std::move(button));
    follow_change(*data);
}

void rename_palette(CustomPaletteData& data)
{
    const std::optional<std::string> name = name_entry_dialog(data.name, NameKind::Short);
    if (!name)
        return;
    data.name = *name;
    show_custom_palette(data); // with its new title
    build_custom_palette_menu();
    keep_custom_palettes();
}

// Without what stands in the way of a file's name.
std::wstring file_name_of(const CustomPaletteData& data)
{
    std::wstring name = utf8_to_w(data.name);
    std::ranges::replace_if(
        name, [](wchar_t c) { return c < L' ' || c == L'/' || c == L'\\' || c == L':'; }, L'-');
    return name + L".pal";
}

void save_palette_file(const std::unique_ptr<CustomPaletteData>& data)
{
    FileChoice choice;
    choice.types = {palette_file_type};
    choice.title = custom_text(L"Save Title");
    choice.name = file_name_of(*data);
    if (!choose_file_to_save(choice, dialog_location("CustomPalettes")))
        return;
    const std::wstring path = choice.folder + choice.name;
    if (!write_palettes_to(to_path(path), {&data, 1}))
        tell_file_problem(L"File could not be created", path);
}

void ask_for_palette_file()
{
    FileChoice choice;
    choice.types = {palette_file_type};
    choice.title = custom_text(L"Open Title");
    if (choose_file_to_open(choice, dialog_location("CustomPalettes")))
        open_custom_palette_file(choice.folder + choice.name);
}

Point mouse_on_screen()
{
    Point mouse;
    GetMouse(&mouse);
    LocalToGlobal(&mouse);
    return mouse;
}

bool agrees_to_delete(const CustomPaletteData& data)
{
    constexpr int yes = 2;
    return show_message_box(filled_text(custom_text(L"Delete Question"), {utf8_to_w(data.name)}),
                            MessageBoxType::NoYes) == yes;
}

void choose_in_palette_menu(int16_t item)
{
    const auto found =
        std::ranges::find(palettes().all, palettes().menu_is_for, [](const auto& one) { return one.get(); });
    if (found == palettes().all.end())
        return;
    CustomPaletteData& data = **found;
    if (item == kAddCommand)
        add_command(&data, mouse_on_screen());
    if (item == kRename)
        rename_palette(data);
    if (item == kSaveFile)
        save_palette_file(*found);
    if (item == kDelete && agrees_to_delete(data)) {
        data.buttons.clear();
        follow_change(data);
    }
}

} // namespace

void move_custom_button(CustomPaletteData& from, size_t button, Point on_screen)
{
    CustomPaletteData* const to = palette_at(on_screen);
    CustomButton moved = std::move(from.buttons[button]);
    if (to == &from) {
        auto place = size_t(window_of(from)->ButtonAt(on_screen));
        from.buttons.erase(from.buttons.begin() + ptrdiff_t(button));
        place -= place > button;
        from.buttons.insert(from.buttons.begin() + ptrdiff_t(std::min(place, from.buttons.size())), std::move(moved));
        follow_change(from);
        return;
    }
    from.buttons.erase(from.buttons.begin() + ptrdiff_t(button));
    if (to) {
        add_button(*to, std::move(moved), on_screen);
        apply_change(*to);
    }
    follow_change(from);
}

void drop_palette_command(PaletteCommand command, std::shared_ptr<const NativeBitmap> picture, Point on_screen)
{
    if (CustomPaletteData* const data = palette_at(on_screen)) {
        add_button(*data, {std::move(command), std::move(picture)}, on_screen);
        follow_change(*data);
        return;
    }
    CustomPaletteData& made = new_custom_palette();
    made.buttons.push_back({std::move(command), std::move(picture)});
    const PaletteId id = PaletteId(made.number);
    POINT corner = {on_screen.h, on_screen.v};
    ScreenToClient(program_windows().main, &corner);
    show_custom_palette(made);
    show_palette(id, true); // another one of that number may have been closed
    apply_drop(palette_arrangement(), {&id, 1}, {PaletteLanding::Floating, {}, {}, corner});
    follow_change(made);
}

void run_custom_palette_command(Mivex::Daubery::Commands::CCommand& command)
{
    sync_clipboard_from_system();
    command.Run();
}

// --- Menus

namespace
{

// By painters and by layouts.
std::vector<const PaletteDescription*> added_palettes()
{
    std::vector<const PaletteDescription*> added;
    for (const PaletteDescription& palette : palette_table())
        if (int16_t(palette.id) >= first_number && !palette.title.empty())
            added.push_back(&palette);
    return added;
}

} // namespace

MenuHandle menu_of_custom_palette(const CustomPaletteData& palette)
{
    CustomPalettes& all = palettes();
    if (!all.menu) {
        all.menu = NewMenuUnicode(palette_menu_id, {});
        for (const wchar_t* const key : {L"Add Command", L"Rename", L"Save", L"Delete"})
            append_menu_text(all.menu, custom_text(key));
        MacInsertMenu(all.menu, -1);
    }
    all.menu_is_for = &palette;
    return all.menu;
}

void build_custom_palette_menu()
{
    const MenuHandle menu = find_menu_item(menu_key).menu;
    if (!menu)
        return;
    clear_menu(menu);
    append_menu_text(menu, custom_text(L"Add Command"));
    append_menu_text(menu, custom_text(L"Open"));
    const std::vector<const PaletteDescription*> added = added_palettes();
    if (!added.empty())
        append_menu_line(menu);
    for (const PaletteDescription* const palette : added) {
        append_menu_text(menu, palette->title);
        CheckItem(menu, CountMenuItems(menu), is_palette_shown(palette->id));
    }
}

bool custom_palette_menu_hit(int16_t menu_id, int16_t item)
{
    if (menu_id == palette_menu_id) {
        choose_in_palette_menu(item);
        return true;
    }
    if (menu_id != find_menu_item(menu_key).id)
        return false;
    if (item == kNewOfCommand) {
        add_command(nullptr, mouse_on_screen());
    } else if (item == kOpenFile) {
        ask_for_palette_file();
    } else if (const auto added = added_palettes(); size_t(item - kFirstPalette) < added.size()) {
        switch_palette(added[size_t(item - kFirstPalette)]->id);
    }
    return true;
}

// --- Files

void load_custom_palettes()
{
    for (const auto& data : palettes().all)
        remove_palette(PaletteId(data->number));
    static std::vector<std::unique_ptr<CustomPaletteData>> former; // of another workspace: windows may still see them
    std::ranges::move(palettes().all, std::back_inserter(former));
    palettes().all.clear();
    palettes().are_kept = true;
    std::ifstream file(file_path(), std::ios::binary);
    std::vector<CustomPaletteData> read = read_custom_palettes(file);
    std::error_code error;
    if (read.empty() && std::filesystem::file_size(file_path(), error) > 0 && !error)
        set_damaged_aside(file_path().wstring()); // or the next palette that is made would replace it
    for (CustomPaletteData& data : read) {
        palettes().all.push_back(std::make_unique<CustomPaletteData>(std::move(data)));
        show_custom_palette(*palettes().all.back());
    }
    build_custom_palette_menu();
}

void save_custom_palettes()
{
    if (!palettes().are_kept)
        write_all_palettes();
}

bool open_custom_palette_file(const std::wstring& path)
{
    std::ifstream file(to_path(path), std::ios::binary);
    std::vector<CustomPaletteData> opened = read_custom_palettes(file);
    if (opened.empty()) {
        tell_file_problem(L"File could not be opened", path);
        return false;
    }
    for (CustomPaletteData& data : opened) {
        CustomPaletteData& made = new_custom_palette();
        made.name = std::move(data.name);
        made.buttons = std::move(data.buttons);
        show_custom_palette(made);
        show_palette(PaletteId(made.number), true); // another one of that number may have been closed
        apply_change(made);
    }
    keep_changes();
    return true;
}
