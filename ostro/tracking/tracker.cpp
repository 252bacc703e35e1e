#include "ostro/tracking/tracker.h"

#include "ostro/util/utilities.h"
#include "platform/settings/settings_file.h"
#include "platform/settings/settings_lock.h"

bool WTracker::OnResponse(const std::wstring& status)
{
    if (same_name(status, L"ok"))
        Commit();
    return true;
}

void raise_count(const std::wstring& key, const std::wstring& name)
{
    const SettingsLock lock;
    WriteDword(HKEY_CURRENT_USER, key, name, ReadDword(HKEY_CURRENT_USER, key, name).value_or(0) + 1);
}
