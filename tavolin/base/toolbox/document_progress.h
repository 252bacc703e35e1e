#pragma once

#include "tavolin/base/toolbox/progress.h"

#include <cstdint>

// The progress dialog while a document is read or written; its title is an item of the program's texts.
class DocumentProgress
{
public:
    DocumentProgress(int16_t title_item, int64_t total, int16_t title_list = 1);

    bool ShowPlace(int64_t done); // true: the user wants to stop
    void Advance() { ShowPlace(++m_done); }
    bool AdvanceUnlessStopped(); // false: by the user

private:
    ProgressScope m_dialog;
    int64_t m_total;
    int64_t m_done = 0;
};
