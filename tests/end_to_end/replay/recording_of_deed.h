#pragma once

#include "tavolin/scripts/script_session.h"

#include <memory>
#include <string>

// What the program records of something that is done.
class RecordingOfDeed
{
public:
    void Begin(); // with all that is in hand
    bool End();   // false: nothing was recorded

    std::unique_ptr<ScriptSession> Reopen() const;
    void Export(const std::string& file) const;

private:
    std::unique_ptr<ScriptSession> m_session;
    ScriptPosition m_begin = {};
};
