#include "tavolin/base/files/file_dialogs.h"

#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>

namespace
{

std::wstring lower_case(const wchar_t* text)
{
    TNxStringUTF8 lower = text;
    lower.ToLower();
    return lower;
}

std::wstring pattern_of(OSType type)
{
    std::wstring pattern;
    for (const FileTypeEntry& row : file_type_table())
        if (row.code == type)
            for (const wchar_t* extension : {row.extension, row.second})
                if (*extension)
                    pattern += (pattern.empty() ? L"*." : L";*.") + lower_case(extension);
    return pattern;
}

std::vector<FileDialogFilter> make_filters(const std::vector<OSType>& types)
{
    std::vector<FileDialogFilter> filters;
    std::wstring all;
    for (const OSType type : types)
        if (type != any_file_type)
            all += (all.empty() ? L"" : L";") + pattern_of(type);
    for (const OSType type : types) {
        const std::wstring shown = type == any_file_type ? L"*.*" : pattern_of(type);
        const std::wstring key = std::to_wstring(type);
        const bool has_name = StringTable::Instance().Contains(L"File Type Names", key);
        filters.push_back(
            {has_name ? StringTable::Instance().Lookup(L"File Type Names", key) + L" (" + shown + L")" : shown,
             type == any_file_type && !all.empty() ? all : shown});
    }
    return filters;
}

bool run(FileChoice& choice, const FileDialogLocation& location, uint32_t flags, bool save)
{
    const ModalMenuBar modal;
    FileDialog dialog;
    dialog.owner = program_windows().main;
    dialog.title = choice.title;
    dialog.folder = location.GetPath();
    dialog.name = choice.name;
    dialog.filters = make_filters(choice.types);
    const auto wanted = std::ranges::find(choice.types, choice.type);
    dialog.filter = wanted == choice.types.end() ? 0 : int(wanted - choice.types.begin());
    dialog.options = choice.options;
    dialog.checks = choice.checks;
    dialog.places = choice.places;
    dialog.flags = flags;
    dialog.save = save;
    dialog.extra_buttons = choice.extra_buttons;
    if (!dialog.Run()) {
        choice.extra_pressed = dialog.extra_pressed;
        if (choice.extra_pressed >= 0)
            choice.folder = dialog.folder;
        return false;
    }
    choice.folder = dialog.folder;
    choice.name = dialog.name;
    if (size_t(dialog.filter) < choice.types.size())
        choice.type = choice.types[size_t(dialog.filter)];
    choice.options = dialog.options;
    choice.checks = dialog.checks;
    location.SetPath(dialog.folder);
    return true;
}

} // namespace

bool choose_file_to_open(FileChoice& choice, const FileDialogLocation& location)
{
    return run(choice, location, FOS_FORCEPREVIEWPANEON | FOS_FILEMUSTEXIST | FOS_PATHMUSTEXIST | FOS_FORCEFILESYSTEM,
               false);
}

bool choose_file_to_save(FileChoice& choice, const FileDialogLocation& location)
{
    return run(choice, location, FOS_PATHMUSTEXIST | FOS_OVERWRITEPROMPT, true);
}
