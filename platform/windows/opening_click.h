#pragma once

#include "platform/windows/handles.h"

#include <cstdint>

// The click that opened a menu or list, as of the newest message, and a second one right after it. Hands are slow,
// drift and click twice: none of these chooses, unless it was dragged to something.
class OpeningClick
{
public:
    OpeningClick();

    // Each later press and release, as of the newest message.
    bool Press();   // whether it still belongs to the opening click
    bool Release(); // whether it may choose

private:
    bool IsNear(int reach) const;

    POINT m_place;   // of the press, or of the release after it
    uint32_t m_time; // the same
    bool m_lasts = true;
};

// The newest press lies beside what is open: it closes that and means nothing else. Another one right after it is no
// second half of a double click then, but reaches what lies below, unless that has opened the list or is a picture.
void press_only_closes();
