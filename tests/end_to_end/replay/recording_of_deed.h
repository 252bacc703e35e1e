#pragma once

#include "nxcore/geometry/rect.h"
#include "tavolin/scripts/script_session.h"

#include <memory>
#include <string>

// What the program records of something that is done.
class RecordingOfDeed
{
public:
    // With all that is in hand. What was done in this rectangle can be played in another one.
    void Begin(const Rect& selected = {});
    ScriptPosition Position(); // where the next record begins
    bool End(); // false: nothing was recorded

    std::unique_ptr<ScriptSession> Reopen() const;
    void Export(const std::string& file) const;

private:
    std::unique_ptr<ScriptSession> m_session;
    ScriptPosition m_begin = {};
};
