#include "platform/windows/classes.h"

#include "platform/windows/controls.h"

#include <cwctype>

namespace
{
std::wstring folded(const wchar_t* name)
{
    std::wstring key(name ? name : L"");
    for (wchar_t& character : key)
        character = wchar_t(std::towlower(wint_t(character)));
    return key;
}

std::map<std::wstring, std::shared_ptr<ClassRecord>>& classes()
{
    static std::map<std::wstring, std::shared_ptr<ClassRecord>> all;
    return all;
}
} // namespace

std::shared_ptr<ClassRecord> find_window_class(const wchar_t* name)
{
    static const bool with_system_classes = (register_mdi_client(), register_native_controls(), true);
    (void)with_system_classes;
    const auto found = classes().find(folded(name));
    return found == classes().end() ? nullptr : found->second;
}

bool RegisterClass(const WindowClass& description)
{
    if (description.name.empty() || !description.procedure)
        return false;
    auto record = std::make_shared<ClassRecord>();
    record->description = description;
    return classes().emplace(folded(description.name.c_str()), std::move(record)).second;
}

bool UnregisterClass(const wchar_t* name)
{
    const auto found = classes().find(folded(name));
    if (found == classes().end() || found->second->users > 0)
        return false;
    classes().erase(found);
    return true;
}
