#include "tavolin/io/formats/shown_rows.h"

#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"

#include "riplib/picture_database.h"

ShownRows::ShownRows(canvas& document, DocumentProgress& progress, const mask_channel* alpha)
    : m_document(document), m_alpha(alpha), m_progress(progress), m_row(size_t(document.width))
{
    reset_impasto_row_cache();
}

std::span<uint32_t> ShownRows::Row(int v)
{
    constexpr int top_byte = 3;
    composite_row(&m_document, v, 0, m_document.width, m_row.data());
    if (m_alpha)
        m_alpha->database->pb_get_mask(v, 0, m_document.width, m_row.data(), top_byte, m_alpha->view_masked);
    m_progress.Advance();
    return m_row;
}

const mask_channel* first_alpha_channel(const canvas& document)
{
    const bool has_one = !list_is_empty(&document.mask_channels);
    return has_one ? static_cast<const mask_channel*>(document.mask_channels.next) : nullptr;
}
