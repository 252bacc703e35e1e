#include "tavolin/selection/content_selection.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/document_run.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/layer_script.h"
#include "tavolin/masks/channel_records.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <vector>

namespace
{

// What covers a run, 255 where nothing does, gets thinner by a layer's pixels.
void cover(const picture& by, int v, int h, int count, std::vector<uint32_t>& uncovered)
{
    const document_run run = {v, h, count};
    const document_run::Part part = run.Inside(by.bounds);
    std::vector<uint32_t> pixels(size_t(part.count));
    read_painted_run(by, run.From(part), pixels.data());
    for (int i = 0; i < part.count; ++i) {
        uint32_t& left = uncovered[size_t(part.start + i)];
        left = left * (pixels[size_t(i)] >> 24) / 255;
    }
}

// Scripts select what the current layer covers, so they choose one after the other. What is shared with several at
// once they cannot tell.
void record_selected_content(canvas& document, const std::vector<const picture*>& layers, SelectionMode mode)
{
    if (layers.size() > 1 && mode == SelectionMode::Intersect)
        return;
    const bool all_chosen = layers.size() == 1 && layers.front() == document.current_layer;
    for (const picture* const one : layers) {
        if (!all_chosen)
            record_layer_choice(document, one);
        record_load_selection_from_layer(mode);
        mode = mode == SelectionMode::Replace ? SelectionMode::Add : mode;
    }
    if (!all_chosen)
        record_chosen_layers(document);
    const channel_item* const painted = document.current_channel_item; // their command leaves it
    if (painted && painted->kind != ChannelKind::Composite)
        record_select_mask(*painted);
}

} // namespace

bool select_layer_content(canvas* document, cruiser* item, SelectionMode mode)
{
    std::vector<cruiser*> meant = document->CollectSelectedLayers();
    if (meant.size() < 2)
        meant = {item};
    if (meant.front()->is_canvas)
        return false;
    const Rect whole = document->Whole();
    Rect area = mode == SelectionMode::Intersect ? whole : Rect{};
    std::vector<const picture*> covering;
    for (const cruiser* const one : meant) {
        const auto* const pixels = dynamic_cast<const picture*>(one);
        const Rect bounds = pixels ? common_rect(pixels->bounds, whole) : Rect{};
        if (is_empty_rect(bounds))
            continue;
        covering.push_back(pixels);
        area = is_empty_rect(area) ? bounds : united_rects(area, bounds);
    }
    if (covering.empty())
        return true;
    std::vector<uint32_t> uncovered;
    const CoverageRow read = [&](int row, int column, int count, uint8_t* coverage) {
        uncovered.assign(size_t(count), 255);
        for (const picture* const one : covering)
            cover(*one, row, column, count, uncovered);
        std::ranges::transform(uncovered, coverage, [](uint32_t left) { return uint8_t(255 - left); });
    };
    select_covered(document, area, read, mode);
    record_selected_content(*document, covering, mode);
    return true;
}

void select_layer_content_command()
{
    canvas* const document = current_document();
    if (document && document->current_layer)
        select_layer_content(document, document->current_layer, SelectionMode::Replace);
}
