#pragma once

#include <cstdint>
#include <memory>

class ScriptLibrary;

// A resource file with scripts. It stays open as long as anybody holds it, such as a recording that is written there.
class ScriptResourceFile
{
public:
    explicit ScriptResourceFile(int16_t file) : m_number(file) {}
    ~ScriptResourceFile();
    ScriptResourceFile(const ScriptResourceFile&) = delete;
    ScriptResourceFile& operator=(const ScriptResourceFile&) = delete;

    int16_t Number() const { return m_number; }

private:
    const int16_t m_number;
};

// Where scripts are kept: in a library, or in a resource file of an older program.
struct ScriptPlace {
    std::shared_ptr<ScriptLibrary> library;
    std::shared_ptr<ScriptResourceFile> file;

    bool IsOpen() const { return library || file; }
    friend bool operator==(const ScriptPlace&, const ScriptPlace&) = default;
};

// The place that new scripts go to.
ScriptPlace& current_script_place();

// One script, whichever library is open meanwhile. Numbers are given again once a script is gone; the serial is not.
struct StoredScript {
    ScriptPlace place;
    int32_t id = -1;
    uint64_t serial = 0;

    bool Exists() const;
    friend bool operator==(const StoredScript&, const StoredScript&) = default;
};
