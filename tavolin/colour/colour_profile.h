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

    bool IsOpen() const { return handle_ != nullptr; }
    bool IsRGB() const;
    bool IsCMYK() const;
    bool IsDeviceClass() const; // of a printer or a screen

    const std::wstring& GetName() const { return name_; }
    const std::wstring& GetPath() const { return path_; } // empty when it came from memory
    std::vector<uint8_t> GetBytes() const;
    std::array<uint8_t, 12> GetCreationDateTime() const;
    HPROFILE GetHandle() const { return handle_; }

private:
    bool Open(const ProfileSource& source);

    HPROFILE handle_ = nullptr;
    std::array<uint8_t, 128> header_ = {};
    std::wstring name_;
    std::wstring path_;
};
