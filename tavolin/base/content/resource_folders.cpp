#include "tavolin/base/content/resource_folders.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/texts/language.h"

namespace
{

bool find_below(const std::wstring& folder, const TNxStringUTF8& name, TNxStringUTF8& path)
{
    path = find_shipped_file(folder + name.GetWide());
    path.EnsureDirEndsWithSeparator();
    return path.Length() > 0;
}

} // namespace

std::wstring resource_root()
{
    return GetContentsManager().GetFolderPath(FolderKind::Shipped);
}

bool find_localized_resource(const TNxStringUTF8& name, TNxStringUTF8& path)
{
    return find_below(ui_language_utf8().GetWide() + std::wstring(L"/"), name, path) || find_below(L"EN/", name, path);
}

bool find_resource_folder(const TNxStringUTF8& name, TNxStringUTF8& path)
{
    return find_localized_resource(name, path) || find_below(L"", name, path);
}
