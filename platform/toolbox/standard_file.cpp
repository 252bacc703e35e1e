#include "platform/toolbox/files.h"

#include "platform/settings/folders.h"
#include "platform/toolbox/port.h"
#include "platform/toolbox/session.h"
#include "platform/toolbox/text.h"
#include "platform/windows/dialogs.h"

#include <algorithm>
#include <span>
#include <utility>

// Files by type: the table of extensions, and the dialogs that ask for a file of some types.

namespace
{

constexpr OSType kAnyType = 0x3F3F3F3F; // four question marks

struct StandardFileState {
    std::vector<FileTypeRow> types;
    OSType next_type = kAnyType; // of the next dialog that saves
    std::wstring folder;         // where dialogs start
};

StandardFileState& state()
{
    static StandardFileState s_state;
    return s_state;
}

const FileTypeRow* row_of(OSType type)
{
    const auto found = std::ranges::find(state().types, type, &FileTypeRow::type);
    return found == state().types.end() ? nullptr : &*found;
}

bool same_extension(const std::wstring& a, const std::wstring& b)
{
    return std::ranges::equal(a, b, {}, lower_case, lower_case);
}

OSType type_of_name(const std::wstring& name)
{
    const size_t dot = name.rfind(L'.');
    if (dot == name.npos)
        return kAnyType;
    const std::wstring extension = name.substr(dot + 1);
    const auto found = std::ranges::find_if(
        state().types, [&extension](const FileTypeRow& row) { return same_extension(row.extension, extension); });
    return found == state().types.end() ? kAnyType : found->type;
}

std::wstring pattern_of(const FileTypeRow& row)
{
    std::wstring pattern = L"*.";
    for (const wchar_t letter : std::wstring_view(row.extension))
        pattern += lower_case(letter);
    return pattern;
}

// One filter for every type, behind one for all of them together.
std::vector<FileDialogFilter> filters_for(std::span<const OSType> types)
{
    std::vector<FileDialogFilter> filters;
    std::wstring all;
    for (const OSType type : types) {
        const FileTypeRow* row = row_of(type);
        if (!row)
            continue;
        filters.push_back({row->description, pattern_of(*row)});
        all += (all.empty() ? L"" : L";") + filters.back().pattern;
    }
    if (filters.size() > 1)
        filters.insert(filters.begin(), {L"All of these", all});
    if (filters.empty())
        filters.push_back({L"All Files", L"*"});
    return filters;
}

std::wstring& dialog_folder()
{
    std::wstring& folder = state().folder;
    if (folder.empty())
        folder = user_folder(FolderId::documents);
    return folder;
}

bool ask(FileDialog& dialog, ConstPascal prompt, SFReply* reply)
{
    *reply = {};
    dialog.owner = current_session().main_window;
    dialog.title = pascal_to_wide(prompt);
    dialog.folder = dialog_folder();
    if (!dialog.Run())
        return false;
    dialog_folder() = dialog.folder;
    int32_t folder = 0;
    number_folder(dialog.folder, &reply->vRefNum, &folder);
    wide_to_pascal(dialog.name, reply->fName);
    reply->fType = type_of_name(dialog.name);
    reply->good = true;
    return true;
}

} // namespace

void Qmw_Set_MacWin(const FileTypeRow* rows)
{
    state().types.clear();
    for (; rows && rows->type; ++rows)
        state().types.push_back(*rows);
}

void Qmw_SF_String(int16_t selector, int16_t, OSType type)
{
    if (selector == 1)
        state().next_type = type;
}

bool SFPutFile(Point where, ConstPascal prompt, ConstPascal name, SFHook hook, SFReply* reply)
{
    return SFPPutFile(where, prompt, name, hook, reply, 0);
}

bool SFPPutFile(Point, ConstPascal prompt, ConstPascal name, SFHook, SFReply* reply, int16_t)
{
    const OSType type = std::exchange(state().next_type, kAnyType);
    FileDialog dialog;
    dialog.save = true;
    dialog.name = pascal_to_wide(name);
    dialog.filters = filters_for({&type, 1});
    dialog.flags = FOS_OVERWRITEPROMPT | FOS_PATHMUSTEXIST;
    if (const FileTypeRow* row = row_of(type))
        dialog.default_extension = pattern_of(*row).substr(2);
    return ask(dialog, prompt, reply);
}

bool SFPGetFile(Point, ConstPascal prompt, int16_t type_count, const OSType* types, SFHook hook, SFReply* reply,
                int16_t)
{
    FileDialog dialog;
    dialog.filters = filters_for({types, size_t(std::max<int16_t>(type_count, 0))});
    dialog.flags = FOS_FILEMUSTEXIST;
    if (hook)
        dialog.extra_buttons = {L"New..."};
    const bool chosen = ask(dialog, prompt, reply);
    if (dialog.extra_pressed >= 0)
        hook(kNewFileButton, nullptr);
    return chosen;
}

void GetSFFolder(int16_t* volume, int32_t* folder)
{
    number_folder(dialog_folder(), volume, folder);
}

void SetSFFolder(int16_t volume, int32_t folder)
{
    const std::wstring path = numbered_path(volume, folder, nullptr);
    if (!path.empty())
        dialog_folder() = path;
}

Err PBHGetFInfoSync(int16_t volume, int32_t folder, ConstPascal name, OSType* type, OSType* creator)
{
    FSRef file;
    const Err error = PBMakeFSRefSync(volume, folder, name, &file);
    if (error == 0) {
        *type = type_of_name(pascal_to_wide(name));
        if (creator)
            *creator = kAnyType;
    }
    return error;
}
