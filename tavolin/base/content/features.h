#pragma once

#include <set>
#include <string>

// Which parts of the program this edition has. The names that are compiled in make a small edition; "Edition.xml",
// read before the first question, adds and removes names.
class Feature
{
public:
    static Feature& Instance();

    bool IsEnabled(const std::string& name) const { return m_names.contains(name); }
    void Add(const std::string& name) { m_names.insert(name); }
    void Remove(const std::string& name) { m_names.erase(name); }

    // The names that are compiled in, then what the file says. False when it cannot be read.
    bool LoadEdition(const std::wstring& path);
    void UseCompiledNames();

private:
    Feature();

    std::set<std::string> m_names;
};

bool feature_enabled(const std::string& name);
