#include "tavolin/base/content/app_services.h"

#include "nxcore/geometry/rect.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/number_punctuation.h"
#include "tavolin/base/windows/monitor_manager.h"

AppServices& AppServices::Instance()
{
    static AppServices services;
    return services;
}

bool AppServices::FindResourceFile(const TNxStringUTF8& name, TNxStringUTF8& path) const
{
    return find_resource_folder(name, path);
}

double AppServices::GetScreenDpi() const
{
    return MonitorManager::Instance().ScreenDpi();
}

double AppServices::GetMenuHeight() const
{
    return MonitorManager::Instance().MenuHeight();
}

Rect AppServices::GetMonitorRect(bool first) const
{
    MonitorManager& monitors = MonitorManager::Instance();
    return first ? monitors.MonitorRect(0) : monitors.MainMonitorRect();
}

void AppServices::AdjustViewRect(TNxRect& view) const
{
    constexpr int32_t scroll_bar = 15;
    const auto* const shown = DataBinding::find_source<bool>("Dialog-Prefs-ShowScrolls");
    if (shown && !shown->GetValue())
        return;
    view.right -= scroll_bar;
    view.bottom -= scroll_bar;
}

std::string AppServices::GetApplicationDefault(const std::string& key) const
{
    return ApplicationDefaults::Instance().GetString(key);
}

const std::locale& users_locale()
{
    static const std::locale users = [] {
        try {
            return std::locale("");
        } catch (const std::runtime_error&) {
            return std::locale::classic();
        }
    }();
    return users;
}

std::locale imbue_forced_decimal_point(wchar_t decimalPoint)
{
    return {users_locale(), new ForcedDecimalPointPunctuation<wchar_t>(decimalPoint)};
}
