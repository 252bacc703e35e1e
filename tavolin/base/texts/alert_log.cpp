#include "tavolin/base/texts/alert_log.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/content/contents_manager.h"

#include <cstdio>
#include <unistd.h>

TNxStringUTF8 GetAlertLogPath()
{
    static const TNxStringUTF8 path = [] {
        TNxStringUTF8 folder = GetContentsManager().GetFolderPath(FolderKind::Program);
        if (access(folder.GetUTF8(), W_OK) != 0) // an installed program
            folder = GetContentsManager().GetFolderPath(FolderKind::Support);
        return folder + L"alert_log.txt";
    }();
    return path;
}

void log_alert_text(const std::string& text)
{
    if (std::FILE* log = std::fopen(GetAlertLogPath().GetUTF8(), "a")) {
        std::fprintf(log, "Alert: %s\n", text.c_str());
        std::fclose(log);
    }
}

void log_alert_wide(const std::wstring& text)
{
    log_alert_text(w_to_mb(text));
}

void LogAlertNumber(int16_t alert)
{
    log_alert_text("Alert number '" + std::to_string(alert) + "' was triggered.");
}
