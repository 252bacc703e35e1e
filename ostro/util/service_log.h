#pragma once

#include "ostro/exchange/http_client.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// What the service says about itself, for whoever looks for a fault: one of four files that take turns, in its private
// folder. A distributor can switch it off. Also the place of the service's texts and data in the painter's language.
class WHeskMFCUI
{
public:
    WHeskMFCUI(); // begins a log
    void Init(const std::wstring& folder, const std::wstring& library) { m_library = folder + library; }

    void Log(const std::wstring& text);
    // `format` has one place for seconds, such as "%.3f".
    void LogElapsed(double start, const char* format);
    static double Now(); // seconds, to measure from

    bool IsInternetConnected(const HttpClient& client, const Permit& permit, const std::string& address);

    std::wstring GetText(uint32_t number) const;
    const std::wstring& GetResourceModule() const { return m_library; } // a folder
    std::optional<std::vector<uint8_t>> GetResourceData(const std::wstring& module, int index) const;

private:
    void Append(const std::string& text);

    std::string m_path; // empty: no log
    std::wstring m_library;
};

// One block of data of a resource module.
std::optional<std::vector<uint8_t>> read_module_data(const std::wstring& module, int index);
