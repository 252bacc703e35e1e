#pragma once

#include "platform/colour/profiles.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

// What the numbers of a picture's colours mean. Only profiles for RGB and CMYK that have a name can be opened.
class CMProfile
{
public:
    CMProfile() = default;
    ~CMProfile() { Close(); }
    CMProfile(const CMProfile&) = delete;
    CMProfile& operator=(const CMProfile&) = delete;

    // What was open before is closed, also when opening fails.
    bool OpenFromMemory(std::span<const uint8_t> bytes);
    bool OpenFromFile(const std::wstring& path);
    void Close();

    bool IsOpen() const { return m_handle != nullptr; }
    bool IsRGB() const;
    bool IsCMYK() const;
    bool IsDeviceClass() const; // of a printer or a screen

    const std::wstring& GetName() const { return m_name; }
    const std::wstring& GetPath() const { return m_path; } // empty when it came from memory
    std::vector<uint8_t> GetBytes() const;
    std::array<uint8_t, 12> GetCreationDateTime() const;
    HPROFILE GetHandle() const { return m_handle; }

private:
    bool Open(const ProfileSource& source);

    HPROFILE m_handle = nullptr;
    std::array<uint8_t, 128> m_header = {};
    std::wstring m_name;
    std::wstring m_path;
};
