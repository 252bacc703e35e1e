#include "tavolin/base/toolbox/document_progress.h"

#include "tavolin/base/texts/string_lists.h"

#include <algorithm>

document_progress::document_progress(int16_t title_item, int64_t total, int16_t title_list)
    : dialog_(indexed_text(title_list, title_item)), total_(std::max<int64_t>(total, 1))
{
}

bool document_progress::ShowPlace(int64_t done)
{
    return progress_update(float(std::min(done, total_)) / float(total_), false);
}

bool document_progress::AdvanceUnlessStopped()
{
    return !progress_update(float(std::min(++done_, total_)) / float(total_), true);
}
