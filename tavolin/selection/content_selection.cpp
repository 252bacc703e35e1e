#include "tavolin/selection/content_selection.h"

#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/document_run.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/masks/channel_records.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/shapes/point_paths.h"
#include "tavolin/undo/recorded_group.h"

#include <algorithm>
#include <vector>

namespace
{

// What covers a run, 255 where nothing does, gets thinner by a layer's pixels.
void cover(const picture& by, int v, int h, int count, std::vector<uint32_t>& uncovered)
{
    const DocumentRun run = {v, h, count};
    const DocumentRun::Part part = run.Inside(by.bounds);
    std::vector<uint32_t> pixels(size_t(part.count));
    read_painted_run(by, run.From(part), pixels.data());
    for (int i = 0; i < part.count; ++i) {
        uint32_t& left = uncovered[size_t(part.start + i)];
        left = left * (pixels[size_t(i)] >> 24) / 255;
    }
}

// The pixels by which an item covers others; groups, shapes and texts are drawn for that.
struct Covering {
    cruiser* item;
    OwnedCruiser<layer> drawn;

    const picture& Pixels() const { return drawn ? *drawn : *dynamic_cast<const picture*>(item); }
};

void record_painters_choice(canvas& document)
{
    if (document.current_layer && count_selected_layers(document) < 2)
        record_chosen_item(document, *document.current_layer);
    else
        record_item_selection_path(document, false);
}

// Scripts select what the current layer covers, or all that are chosen.
void record_selected_content(canvas& document, cruiser& item, SelectionMode mode)
{
    if (document.CollectSelectedLayers().size() > 1) {
        record_item_selection_path(document, false);
        record_load_selection_from_chosen_layers(mode);
        return;
    }
    constexpr int16_t selection_name = 26;
    const RecordedAsOneStep one_step(selection_name);
    const bool is_chosen = &item == document.current_layer;
    if (!is_chosen)
        record_chosen_item(document, item);
    record_load_selection_from_layer(mode);
    if (!is_chosen)
        record_painters_choice(document);
    const channel_item* const painted = document.current_channel_item; // their command leaves it
    if (painted && painted->kind != ChannelKind::Composite)
        record_select_mask(*painted);
}

std::vector<cruiser*> meant_layers(canvas& document, cruiser* item)
{
    std::vector<cruiser*> selected = document.CollectSelectedLayers();
    return selected.size() < 2 ? std::vector{item} : selected;
}

std::vector<Covering> covering_of(canvas& document, const std::vector<cruiser*>& layers)
{
    std::vector<Covering> covering;
    for (cruiser* const one : layers) {
        const bool has_pixels = dynamic_cast<const picture*>(one);
        Covering found = {one, OwnedCruiser<layer>(has_pixels ? nullptr : image_of_drawing(document, *one))};
        if (has_pixels || found.drawn)
            covering.push_back(std::move(found));
    }
    return covering;
}

void select_content(canvas* document, std::vector<Covering> covering, SelectionMode mode)
{
    const Rect whole = document->Whole();
    Rect area = mode == SelectionMode::Intersect ? whole : Rect{};
    std::erase_if(covering, [&](const Covering& one) {
        const Rect bounds = common_rect(one.Pixels().bounds, whole);
        if (!is_empty_rect(bounds))
            area = is_empty_rect(area) ? bounds : united_rects(area, bounds);
        return is_empty_rect(bounds);
    });
    if (covering.empty()) {
        if (!is_script_playing()) // all lies beside the picture
            message_box_by_key("Nothing Painted");
        return;
    }
    std::vector<uint32_t> uncovered;
    const CoverageRow read = [&](int row, int column, int count, uint8_t* coverage) {
        uncovered.assign(size_t(count), 255);
        for (const Covering& one : covering)
            cover(one.Pixels(), row, column, count, uncovered);
        std::ranges::transform(uncovered, coverage, [](uint32_t left) { return uint8_t(255 - left); });
    };
    select_covered(document, area, read, mode);
    record_selected_content(*document, *covering.front().item, mode);
}

} // namespace

bool select_layer_content(canvas* document, cruiser* item, SelectionMode mode)
{
    const std::vector<cruiser*> layers = meant_layers(*document, item);
    if (!item || std::ranges::any_of(layers, &cruiser::is_canvas))
        return false;
    const bool is_drawing = layers.size() == 1 && !dynamic_cast<const picture*>(layers.front());
    if (!is_drawing)
        select_content(document, covering_of(*document, layers), mode);
    return true;
}

void select_layer_content_command()
{
    canvas* const document = current_document();
    if (document && document->current_layer)
        select_content(document, covering_of(*document, meant_layers(*document, document->current_layer)),
                       SelectionMode::Replace);
}
