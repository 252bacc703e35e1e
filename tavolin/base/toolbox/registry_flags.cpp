#include "tavolin/base/toolbox/registry_flags.h"

#include "platform/settings/registry.h"

bool registry_flag_enabled(const std::wstring& name)
{
    const auto key = SettingsKey::Open(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Mivex\\Tavolin\\1.0");
    return key && key->ReadNumber(name).value_or(0) != 0;
}
