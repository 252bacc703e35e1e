#include "tavolin/document/automatic_names.h"

#include "nxcore/strings/wide_string.h"
#include "platform/settings/folders.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/save_format.h"

#include <filesystem>

namespace
{

std::wstring usual_extension()
{
    return DocumentSaveFormat().GetExtension();
}

file_type_id format_of(const std::wstring& name)
{
    return file_format_from_ostype(type_of_file_name(name));
}

// "Study 2.5" has no extension.
std::wstring without_extension(const std::wstring& name)
{
    return format_of(name) == file_type_id::unknown ? name : name.substr(0, name.rfind(L'.'));
}

bool is_taken(const std::wstring& folder, const std::wstring& name)
{
    std::error_code error;
    return !folder.empty() && std::filesystem::exists(to_path(folder) / to_path(name), error);
}

} // namespace

std::wstring free_name(const std::wstring& folder, const std::wstring& name)
{
    const std::wstring stem = without_extension(name), extension = name.substr(stem.size());
    std::wstring free = name;
    for (int number = 2; is_taken(folder, free); ++number)
        free = stem + L' ' + std::to_wstring(number) + extension;
    return free;
}

std::wstring EnsureExtension(const std::wstring& name, bool keep_other)
{
    const DocumentSaveFormat usual;
    if (name.empty() || format_of(name) == usual.format)
        return name;
    return (keep_other ? name : without_extension(name)) + usual.GetExtension().GetWide();
}

void NormalizeDocumentName(canvas& document)
{
    const std::wstring name = EnsureExtension(document.file_name, false);
    if (name != document.file_name.GetWide())
        document.SetFileName(free_name(document.folder, name));
}

void SetFormatFromName(canvas& document)
{
    const file_type_id format = format_of(document.file_name);
    save_format_of(document).SetType(format == file_type_id::unknown ? file_type_id::png : format);
}

void EnsureDocumentLocation(canvas& document)
{
    if (document.from_file) {
        NormalizeDocumentName(document);
        SetFormatFromName(document);
        return;
    }
    const std::wstring pictures = user_folder(FolderId::pictures);
    if (pictures.empty())
        return;
    document.SetFolder(pictures + L'/');
    document.SetFileName(free_name(pictures, EnsureExtension(document.file_name, false)));
    document.from_file = true;
    SetFormatFromName(document);
}

std::wstring NextFreeDocumentName(canvas& document, const std::wstring& suffix, int32_t counter)
{
    save_format_of(document).SetType(DocumentSaveFormat().format);
    const std::wstring pictures = user_folder(FolderId::pictures);
    const std::wstring stem = without_extension(document.file_name) + suffix;
    std::wstring name;
    do
        name = stem + std::to_wstring(counter++) + usual_extension();
    while (is_taken(pictures, name));
    return name;
}

std::wstring default_document_name(int32_t number)
{
    constexpr std::wstring_view place = L"{0}";
    std::wstring name = StringTable::Instance().Lookup(L"File New Dialog", L"Default Document Name");
    if (name.find(place) == name.npos) // or it could never be a free one
        name.append(L" ").append(place);
    return filled_text(name, {std::to_wstring(number)});
}

int32_t NextFreeDefaultNumber(int32_t counter)
{
    const std::wstring pictures = user_folder(FolderId::pictures);
    while (is_taken(pictures, default_document_name(counter) + usual_extension()))
        ++counter;
    return counter;
}
