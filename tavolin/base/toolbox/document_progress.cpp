#include "tavolin/base/toolbox/document_progress.h"

#include "tavolin/base/texts/string_lists.h"

#include <algorithm>

DocumentProgress::DocumentProgress(int16_t title_item, int64_t total, int16_t title_list)
    : m_dialog(indexed_text(title_list, title_item)), m_total(std::max<int64_t>(total, 1))
{
}

bool DocumentProgress::ShowPlace(int64_t done)
{
    return progress_update(float(std::min(done, m_total)) / float(m_total), false);
}

bool DocumentProgress::AdvanceUnlessStopped()
{
    return !progress_update(float(std::min(++m_done, m_total)) / float(m_total), true);
}
