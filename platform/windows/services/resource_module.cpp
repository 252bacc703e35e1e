#include "platform/drawing/bitmap.h"
#include "platform/toolbox/text.h"
#include "platform/windows/services.h"
#include "platform/windows/services/standard_cursors.h"

#include <pugixml.hpp>

#include <filesystem>
#include <map>

class ResourceModule
{
public:
    explicit ResourceModule(const std::wstring& folder) : m_folder(folder)
    {
        pugi::xml_document document;
        const pugi::xml_parse_result read = document.load_file(wide_to_utf8(folder + L"/strings.xml").c_str());
        if (!read)
            std::fprintf(stderr, "%ls/strings.xml: %s\n", folder.c_str(), read.description());
        for (const pugi::xml_node& category : document.child("strings").children("category"))
            for (const pugi::xml_node& text : category.children("string"))
                m_texts.emplace(text.attribute("key").as_uint(), utf8_to_wide(text.attribute("value").as_string()));
    }

    std::wstring Text(UINT id) const
    {
        const auto found = m_texts.find(id);
        return found == m_texts.end() ? std::wstring() : found->second;
    }

    std::unique_ptr<NativeBitmap> Picture(const wchar_t* name) const
    {
        return name ? load_bitmap(m_folder + L"/" + name + L".png") : nullptr;
    }

private:
    std::wstring m_folder;
    std::map<UINT, std::wstring> m_texts;
};

HMODULE LoadLibraryW(const std::wstring& folder)
{
    std::error_code error;
    return std::filesystem::is_directory(wide_to_utf8(folder), error) ? new ResourceModule(folder) : nullptr;
}

void FreeLibrary(HMODULE module)
{
    delete module;
}

std::wstring LoadString(HMODULE module, UINT id)
{
    return module ? module->Text(id) : std::wstring();
}

HBITMAP LoadBitmap(HMODULE module, const wchar_t* name)
{
    return module ? module->Picture(name).release() : nullptr;
}

HICON LoadIcon(HMODULE module, const wchar_t* name)
{
    auto picture = module ? module->Picture(name) : nullptr;
    return picture ? new NativeIcon(std::move(*picture)) : nullptr;
}

HCURSOR LoadCursor(HMODULE, const wchar_t* name)
{
    return standard_cursor(name ? name : IDC_ARROW);
}
