#include "tavolin/upcalls/plugin_suites.h"
#include "nxcore/strings/wide_string.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/io/formats/file_preview_controls.h"
#include "tavolin/io/formats/gif_dialogs.h"
#include "tavolin/layers/dynamic_layers.h"
#include "tavolin/painting/engine_pictures.h"
#include "tavolin/plugins/plugin_api.h"
#include "tavolin/selection/system_clipboard.h"
#include "tavolin/shapes/shape_creation.h"

#include <string_view>

namespace
{

constexpr AIPictureSuite picture_suite = {
    plugin_mark_document_modified, plugin_touch_tiles, plugin_picture_size, plugin_get_pixel,
    plugin_sample_pixel,           plugin_get_row,     plugin_put_row};

template <auto composite>
int composite_below(PictureRecord* document, PictureRecord* layer, int v, int h, int count, uint32_t* pixels)
{
    auto* const whole = dynamic_cast<canvas*>(static_cast<picture*>(document));
    if (!whole)
        return kNoPicture;
    if (v < 0 || h < 0 || count < 0 || !pixels)
        return plugin_parameter_error;
    composite(whole, layer_in_document(layer), v, h, count, pixels);
    return 0;
}

int composite_row_of(PictureRecord* document, PictureRecord* layer, int v, int h, int count, uint32_t* pixels)
{
    const auto* const whole = static_cast<const picture*>(document);
    if (!whole || v >= whole->height || h + count > whole->width)
        return whole ? plugin_parameter_error : int(kNoPicture);
    return composite_below<composite_row_below>(document, layer, v, h, count, pixels);
}

int composite_column_of(PictureRecord* document, PictureRecord* layer, int v, int h, int count, uint32_t* pixels)
{
    const auto* const whole = static_cast<const picture*>(document);
    if (!whole || h >= whole->width || v + count > whole->height)
        return whole ? plugin_parameter_error : int(kNoPicture);
    return composite_below<composite_column_below>(document, layer, v, h, count, pixels);
}

template <ShapeKind kind>
int add_shape(const Rect* area)
{
    canvas* const document = current_document();
    if (!document)
        return kNoPicture;
    if (!area || is_empty_rect(*area))
        return plugin_parameter_error;
    new_shape_from_rect(*document, *area, kind);
    return 0;
}

constexpr AICompositeSuite composite_suite = {composite_row_of, composite_column_of};
constexpr AIPaperSuite paper_suite = {get_grain_run};
constexpr AIArtSuite art_suite = {add_shape<ShapeKind::Rectangle>, add_shape<ShapeKind::Oval>};
template <class Control, class Interface>
Interface* new_preview(DialogPtr dialog, int16_t item, PictureRecord* document)
{
    auto* const shown = dynamic_cast<canvas*>(static_cast<picture*>(document));
    return dialog && shown ? new Control(dialog, item, *shown) : nullptr;
}

int show_gif_preview(PictureRecord* document, const GifExportOptions* options)
{
    auto* const shown = dynamic_cast<canvas*>(static_cast<picture*>(document));
    if (!shown)
        return kNoPicture;
    if (!options)
        return plugin_parameter_error;
    gif_preview_dialog(*shown, *options);
    return 0;
}

constexpr AILayerSuite layer_suite = {resize_own_layer};
constexpr AIPreviewSuite preview_suite = {new_preview<CJPEGPreviewCtrl, IJPEGPreviewCtrl>,
                                          new_preview<CGIFPreviewCtrl, IGIFPreviewCtrl>, show_gif_preview};
constexpr AIScrapSuite scrap_suite = {[] { return sync_clipboard_from_system(), 0; }};
constexpr AIDialogSuite dialog_suite = {[](const char* text) { show_message_box(utf8_to_w(text ? text : "")); }};

const AIBrushSuite& brush_suite()
{
    static const AIBrushSuite suite = [] {
        AIBrushSuite filled;
        Bristlon_qelBrushInit(filled);
        return filled;
    }();
    return suite;
}

const void* find_suite(const char* name, int version)
{
    if (!name || version != 1)
        return nullptr;
    if (std::string_view(name) == "AI Brush Suite")
        return &brush_suite();
    constexpr struct {
        std::string_view name;
        const void* suite;
    } suites[] = {{"AI Picture Suite", &picture_suite}, {"AI Composite Suite", &composite_suite},
                  {"AI Paper Suite", &paper_suite},     {"AI Art Suite", &art_suite},
                  {"AI Scrap Suite", &scrap_suite},     {"AI Dialog Suite", &dialog_suite},
                  {"AI Layer Suite", &layer_suite},     {"AI Preview Suite", &preview_suite}};
    for (const auto& known : suites)
        if (known.name == name)
            return known.suite;
    return nullptr;
}

} // namespace

const SuiteTable& plugin_suites()
{
    static constexpr SuiteTable table = {find_suite};
    return table;
}
