#include "tavolin/upcalls/document_windows.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/automatic_names.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/touch/tactiva.h"
#include "tavolin/views/brush_creator_pad.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>

namespace
{

TNxStringUTF8 name_of(const NewDocument& wanted)
{
    constexpr int16_t pad_texts = 800;
    std::wstring name = wanted.name;
    std::ranges::replace(name, L'/', L'-'); // of a date
    if (wanted.kind == DocumentKind::Ordinary)
        return name.empty() ? make_default_document_name() : TNxStringUTF8(name);
    get_ind_string_w(name, pad_texts, 1);
    return name;
}

bool enter_brush_creator(DocumentKind kind)
{
    DbryEditArea& pad = *get_current_edit_area();
    std::unique_ptr<BLEventHandler> handler = new_brush_creator(pad, kind == DocumentKind::BrushCreatorPad);
    if (!handler) {
        close_front_document(false);
        return false;
    }
    pad.SetPadHandler(std::move(handler));
    pad.GetPadHandler()->Show(true, true);
    return true;
}

} // namespace

canvas* create_document_picture(const NewDocument& wanted, const TNxStringUTF8& path)
{
    canvas* const document = new_document(wanted.height, wanted.width, path, wanted.paper_colour & 0xFFFFFF, true);
    if (!document)
        return nullptr;
    document->resolution = float(wanted.resolution);
    document->width_unit = wanted.width_unit;
    document->height_unit = wanted.height_unit;
    document->resolution_unit = document->resolution_display_unit = wanted.resolution_unit;
    return document;
}

bool open_new_document(const NewDocument& wanted)
{
    canvas* const document = create_document_picture(wanted, name_of(wanted));
    if (!document) {
        show_alert_message(message_no_new_document);
        return false;
    }
    const bool pad = wanted.kind != DocumentKind::Ordinary;
    return open_document_window(document, pad) && (!pad || enter_brush_creator(wanted.kind));
}

TNxStringUTF8 make_default_document_name()
{
    static int number = 0;
    ++number;
    if (touch_mode_is_on())
        number = NextFreeDefaultNumber(number);
    return default_document_name(number);
}
