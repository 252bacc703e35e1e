#pragma once

// Keeps the user's settings to one thread of one program while it lives, so that a value that is read, changed and
// written back loses nothing that others write. A thread may hold several.
class SettingsLock
{
public:
    SettingsLock();
    ~SettingsLock();
    SettingsLock(const SettingsLock&) = delete;
};
