#pragma once

#include "tavolin/base/toolbox/progress.h"

#include <cstdint>

// The progress dialog while a document is read or written; its title is an item of the program's texts.
class document_progress
{
public:
    document_progress(int16_t title_item, int64_t total, int16_t title_list = 1);

    bool ShowPlace(int64_t done); // true: the user wants to stop
    void Advance() { ShowPlace(++done_); }
    bool AdvanceUnlessStopped(); // false: by the user

private:
    ProgressScope dialog_;
    int64_t total_;
    int64_t done_ = 0;
};
