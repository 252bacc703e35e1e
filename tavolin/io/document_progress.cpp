#include "tavolin/io/document_progress.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/progress.h"

#include <algorithm>

document_progress::document_progress(int16_t title_item, int64_t total, int16_t title_list)
    : total_(std::max<int64_t>(total, 1))
{
    TNxStringUTF8 title;
    get_ind_string_utf8(title, title_list, title_item);
    progress_begin(title.GetUTF8());
}

document_progress::~document_progress()
{
    progress_end();
}

bool document_progress::ShowPlace(int64_t done)
{
    return progress_update(float(std::min(done, total_)) / float(total_), false);
}

bool document_progress::AdvanceUnlessStopped()
{
    return !progress_update(float(std::min(++done_, total_)) / float(total_), true);
}
