#include "tavolin/io/formats/shown_rows.h"

#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"

#include "riplib/picture_database.h"

#include <algorithm>

void read_shown_row(canvas& document, int v, std::span<uint32_t> row)
{
    constexpr uint32_t selected = 0xFF000000;
    composite_row(&document, v, 0, document.width, row.data());
    if (!document.IsHidden())
        return;
    std::vector<uint32_t> own(size_t(document.width));
    read_layer_row(&document, v, 0, document.width, own.data());
    std::ranges::transform(row, own, row.begin(),
                           [](uint32_t shown, uint32_t hidden) { return (shown & ~selected) | (hidden & selected); });
}

ShownRows::ShownRows(canvas& document, DocumentProgress& progress, const mask_channel* alpha)
    : m_document(document), m_alpha(alpha), m_progress(progress), m_row(size_t(document.width))
{
    reset_impasto_row_cache();
}

std::span<uint32_t> ShownRows::Row(int v)
{
    constexpr int top_byte = 3;
    read_shown_row(m_document, v, m_row);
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
