#include "tavolin/io/formats/reading.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"

#include <algorithm>

namespace
{

constexpr int16_t name_of_layers = 239;
constexpr uint32_t white = 0x00FFFFFF;
constexpr uint32_t clear = 0xFF000000;

} // namespace

canvas* new_document_for_picture(int64_t height, int64_t width, const TNxStringUTF8& path, bool report)
{
    canvas* document = nullptr;
    if (height >= 1 && height <= max_picture_side && width >= 1 && width <= max_picture_side)
        document = new_document(int(height), int(width), path, white, true);
    if (!document && report)
        show_alert_message(std::max(height, width) > max_picture_side ? message_picture_too_large
                                                                      : message_no_new_document);
    return document;
}

layer* add_clear_layer(canvas& document)
{
    layer* made = new_layer_for_rect(&document, document.bounds, clear);
    if (!made)
        return nullptr;
    made->depth = 1;
    made->opacity = 0xFFFF;
    made->masking_on = true;
    get_ind_string_utf8(made->name, 1, name_of_layers);
    made->name.Replace("%d", "1", 0);
    put_layer(*made, top_of(document));
    document.flags |= cruiser_flag::hidden;
    return made;
}
