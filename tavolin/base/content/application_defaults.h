#pragma once

#include <map>
#include <string>

// Tuning values that ship with the program in "ApplicationDefaults.xml". A value that is missing, or does not read as
// what is asked for, answers the caller's default.
class ApplicationDefaults
{
public:
    static const ApplicationDefaults& Instance();

    std::string GetString(const std::string& key, const std::string& fallback = {}) const; // its first word
    float GetFloat(const std::string& key, float fallback) const;
    int GetInt(const std::string& key, int fallback) const;

private:
    ApplicationDefaults();

    std::map<std::string, std::string> m_values;
};

// 0 when the shipped file has none.
float max_brush_radius();
float max_brush_radius_clamp();
