#pragma once

#include <cstdint>
#include <string>

class TNxStringUTF8;

// Alerts that nobody is there to read: one line each in "alert_log.txt" beside the program.
TNxStringUTF8 GetAlertLogPath();
void log_alert_text(const std::string& text);
void log_alert_wide(const std::wstring& text);
void LogAlertNumber(int16_t alert);
