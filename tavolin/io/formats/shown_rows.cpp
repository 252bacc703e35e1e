#include "tavolin/io/formats/shown_rows.h"

#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"

#include "riplib/picture_database.h"

shown_rows::shown_rows(canvas& document, document_progress& progress, const mask_channel* alpha)
    : document_(document), alpha_(alpha), progress_(progress), row_(size_t(document.width))
{
    reset_impasto_row_cache();
}

std::span<uint32_t> shown_rows::Row(int v)
{
    constexpr int top_byte = 3;
    composite_row(&document_, v, 0, document_.width, row_.data());
    if (alpha_)
        alpha_->database->pb_get_mask(v, 0, document_.width, row_.data(), top_byte, alpha_->view_masked);
    progress_.Advance();
    return row_;
}

const mask_channel* first_alpha_channel(const canvas& document)
{
    const bool has_one = !list_is_empty(&document.mask_channels);
    return has_one ? static_cast<const mask_channel*>(document.mask_channels.next) : nullptr;
}
