#pragma once

#include <string>

struct SettingsFile;

// Keeps the user's settings to one thread of one program while it lives, so that a value that is read, changed and
// written back loses nothing that others write. What its thread changes meanwhile goes to disk at once, at the end. A
// thread may hold several; the outermost counts.
class SettingsLock
{
public:
    SettingsLock();
    ~SettingsLock();
    SettingsLock(const SettingsLock&) = delete;

    bool Save() const; // sooner; false when the changes could not be kept

    // For the settings themselves.
    static const SettingsFile* Held(); // null when this thread has no lock
    SettingsFile& File() const;
    bool Changed() const; // saves when this lock is the only one
};

std::string user_settings_path();
