#include "tavolin/transforms/resize_image.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/outline_state.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/transforms/reshaped_guides.h"
#include "tavolin/transforms/reshaping.h"
#include "tavolin/transforms/resized_pixels.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>
#include <cstdio>

namespace
{

constexpr uint16_t resize_opcode = 79;
constexpr double least_factor = 0.01, most_factor = 100;

// --- Layers

void scale_shape_outline(shape& object, const Resizing& resizing)
{
    undo_entry_save_shape_outline(object);
    for_each_outline(object, [&](shape& outline) {
        undo_entry_save_shape_attributes(&outline);
        for (ShapePoint& point : outline.points)
            for (TNxPoint* const place : {&point.anchor, &point.c1, &point.c2})
                *place = resizing.Scaled(*place);
        outline.stroke_width = resizing.Scaled(TNxPoint{outline.stroke_width, 0}).x;
    });
    refresh_shape(object);
}

bool resize_item(cruiser& item, const Resizing& resizing);

bool resize_members(cruiser_group& holder, const Resizing& resizing)
{
    for (cruiser& member : list_members<cruiser>(holder.members))
        if (!resize_item(member, resizing))
            return false;
    return true;
}

// The mask of a shape or text; those of layers go with their databases.
bool resize_mask_alone(cruiser& item, const Resizing& resizing)
{
    if (!item.layer_mask)
        return true;
    layer_mask_channel* const before = duplicate_layer_mask(*item.layer_mask);
    if (!before)
        return false;
    undo_entry_take_layer_mask(&item);
    item.layer_mask = before;
    undo_entry_add_layer_mask(&item);
    return resizing.Mask(*before);
}

// Pixels may touch more than its scaled bounds, and the mask lies right already.
void fit_resized_layer(layer& object)
{
    {
        const MaskPutAside aside(object);
        include_layer_content(object);
    }
    if (layer_mask_channel* const mask = object.layer_mask) {
        mask->mask_area = moved_rect(mask_channel_get_bounds(*mask), -object.bounds.left, -object.bounds.top);
        mask->mask_origin = object.bounds;
    }
}

bool resize_item(cruiser& item, const Resizing& resizing)
{
    switch (item.type) {
    case CruiserType::Group:
        undo_entry_add_group_refresh(static_cast<cruiser_group*>(&item));
        if (!resize_members(static_cast<cruiser_group&>(item), resizing))
            return false;
        update_group_bounds(static_cast<cruiser_group&>(item));
        return true;
    case CruiserType::Shape:
        scale_shape_outline(static_cast<shape&>(item), resizing);
        drop_masked_copy(item);
        return resize_mask_alone(item, resizing);
    case CruiserType::Text:
        scale_text_layer(static_cast<text_cruiser&>(item), resizing.Factor());
        drop_masked_copy(item);
        return resize_mask_alone(item, resizing);
    default:
        break;
    }
    auto& object = static_cast<layer&>(item);
    if (!resizing.Layer(object) || !resize_members(object, resizing))
        return false;
    if (object.type == CruiserType::LiquidInk)
        static_cast<liquid_ink_layer&>(object).RenderRect(nullptr);
    if (object.type == CruiserType::WaterColor)
        static_cast<water_color_layer&>(object).FindWetArea();
    fit_resized_layer(object);
    return true;
}

// --- The document

bool resize_canvas(canvas& document, const Resizing& resizing)
{
    const Rect before = document.Whole();
    if (!resizing.Canvas(document))
        return false;
    transform_quad quad = quad_init_from_rect(document.bounds);
    quad.start = before;
    reshape_what_lies_on(document, quad, resizing.Factor());
    keep_view_on_picture(document, resizing.Factor());
    document.op_rect = common_rect(resizing.Scaled(document.op_rect), document.bounds);
    document.mask_bounds = common_rect(resizing.Scaled(document.mask_bounds), document.bounds);
    return true;
}

bool has_room(canvas& document, double factor)
{
    const auto fits = [factor](const picture& object, int most) {
        return std::max(object.height, object.width) * factor + 0.5 < most + 1;
    };
    bool fit = fits(document, max_picture_side);
    for_each_layer_in(document, [&](cruiser& item) {
        if (item.type != CruiserType::Shape && item.type != CruiserType::Text && item.type != CruiserType::Group)
            fit = fit && fits(static_cast<const layer&>(item), INT16_MAX);
    });
    return fit;
}

// Letters count in points, but have to stay as large as what lies around them. They are laid out anew afterwards.
void change_resolution(canvas& document, float resolution)
{
    const auto in_use = [](float stored) { return stored > 0 ? stored : 72.0f; };
    const double factor = in_use(document.resolution) / in_use(resolution);
    for_each_layer_in(document, [factor](cruiser& item) {
        if (item.type == CruiserType::Text && static_cast<text_cruiser&>(item).text)
            scale_letters(static_cast<text_cruiser&>(item), factor);
    });
    undo_entry_remember(document.resolution, [&document] { relayout_text_layers(document); });
    document.resolution = resolution;
}

bool resize_within_step(canvas& document, double factor, float resolution)
{
    constexpr int16_t titles = 1, title_item = 156;
    const ProgressScope progress(indexed_text(titles, title_item));
    const Resizing resizing(document, factor);
    undo_entry_save_selection(&document);
    clear_selection(&document);
    if (resolution > 0)
        change_resolution(document, resolution);
    if (!resize_canvas(document, resizing) || !resize_members(document, resizing))
        return false;
    if (resolution > 0)
        relayout_text_layers(document);
    return true;
}

} // namespace

bool resize_document(canvas& document, double factor, float resolution)
{
    if (!(factor >= least_factor / 100 && factor <= most_factor * 100) || !has_room(document, factor)) {
        show_alert_message(message_picture_too_large);
        return false;
    }
    const JoinedSteps steps(document, resize_opcode);
    ChosenLayers left;
    {
        const ScriptRecordingPause pause;
        DocumentChange change(document);
        if (!commit_placed_layers(document))
            return false;
        const BusyCursor busy;
        left = leave_current_layer(document);
        prepare_undo_kind(&document, UndoKind::ImageResized, resize_opcode, false);
        if (!resize_within_step(document, factor, resolution)) {
            show_alert_message(message_out_of_memory);
            return false;
        }
        recompute_selection_marquee(document, nullptr);
        let_undo_return_to(document, left);
        change.Finish();
    }
    steps.Join([=] { record_resize_image(factor, resolution); });
    return_to_layers(document, left);
    return true;
}

bool set_document_resolution(canvas& document, float resolution)
{
    if (document.resolution != resolution) {
        DocumentChange change(document);
        prepare_undo_kind(&document, UndoKind::Resolution, resize_opcode, false);
        change_resolution(document, resolution);
        relayout_text_layers(document);
        change.Finish();
    }
    record_resize_image(1, resolution);
    return true;
}

// --- In scripts

namespace
{

constexpr double least_resolution = 0.1, most_resolution = 50000;

struct ResizeRecord {
    static constexpr int32_t number_size = 12;

    double factor = 1;
    double resolution = 0; // that changes with the size; 0: it stays

    void Write(ScriptSession& session) const
    {
        const bool has_resolution = resolution > 0;
        session_put_header(session, {resize_opcode, 0, 8 + number_size * (1 + has_resolution)});
        session_put_double(session, factor);
        if (has_resolution)
            session_put_double(session, resolution);
    }

    bool Read(const ScriptCall& call)
    {
        if (!session_get_double(*call.session, factor))
            return false;
        if (call.header.PayloadSize() < 2 * number_size)
            return true;
        if (!session_get_double(*call.session, resolution))
            return false;
        if (!(resolution >= least_resolution && resolution <= most_resolution))
            resolution = 0;
        return true;
    }

    bool Parse(ScriptTextCursor& text)
    {
        return text.ReadDouble("scale", factor, least_factor, most_factor) &&
               (text.AtEnd() || text.ReadDouble("resolution", resolution, least_resolution, most_resolution)) &&
               text.ExpectEnd();
    }

    bool Print() const
    {
        char line[100];
        int length = std::snprintf(line, sizeof line, "resize_image scale %8.5f", factor);
        if (resolution > 0)
            std::snprintf(line + length, sizeof line - size_t(length), " resolution %.5f", resolution);
        return script_print_line(line);
    }
};

bool play_resizing(const ResizeRecord& record)
{
    canvas* const document = current_document();
    if (!document)
        return false;
    if (document->frame_of) // keeps its size
        return true;
    const auto resolution = float(record.resolution);
    return record.factor == 1 && resolution > 0 ? set_document_resolution(*document, resolution)
                                                : resize_document(*document, record.factor, resolution);
}

bool resize_image_script_proc(const ScriptCall& call)
{
    ResizeRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("resize_image", resize_image_script_proc);
        register_script_opcode(resize_opcode, resize_image_script_proc, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!record.Parse(*call.text))
            return false;
        record.Write(*call.session);
        return true;
    case ScriptMode::PrintText:
        return record.Read(call) && record.Print();
    case ScriptMode::PlayBack:
        return record.Read(call) && play_resizing(record);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {resize_image_script_proc};

} // namespace

void record_resize_image(double factor, float resolution)
{
    record_with([=](ScriptSession& session) { ResizeRecord{factor, resolution}.Write(session); });
}
