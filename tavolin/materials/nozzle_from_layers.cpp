#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/document_windows.h"

#include <cmath>
#include <memory>

namespace
{

struct Cell {
    std::unique_ptr<layer, decltype(&release_cruiser)> picture;
    Rect painted; // in its pixels
};

Rect painted_part(const layer& picture)
{
    const Rect content = moved_rect(picture.bounds, -picture.origin_h, -picture.origin_v);
    Rect painted = {content.bottom, content.right, content.top, content.left};
    std::vector<uint32_t> row(size_t(std::max(rect_width(content), 0)));
    const auto is_painted = [](uint32_t pixel) { return pixel >> 24 != 0xFF; };
    for (int16_t v = content.top; v < content.bottom; ++v) {
        picture.pixels->pb_get(v, content.left, rect_width(content), row.data());
        const auto first = std::ranges::find_if(row, is_painted);
        if (first == row.end())
            continue;
        const auto last = std::find_if(row.rbegin(), row.rend(), is_painted).base();
        painted.top = std::min(painted.top, v);
        painted.bottom = int16_t(v + 1);
        painted.left = std::min(painted.left, int16_t(content.left + (first - row.begin())));
        painted.right = std::max(painted.right, int16_t(content.left + (last - row.begin())));
    }
    return painted;
}

cruiser_group& holder_of_cells(canvas& document)
{
    const bool is_group = document.current_layer && document.current_layer->type == CruiserType::Group;
    return is_group ? static_cast<cruiser_group&>(*document.current_layer) : document;
}

std::vector<Cell> cells_of(canvas& document)
{
    std::vector<Cell> cells;
    for (cruiser& member : list_members<cruiser>(holder_of_cells(document).members)) {
        cruiser* const item = &member;
        Cell cell = {{flatten_to_layer(document, {&item, 1}), release_cruiser}, {}};
        if (!cell.picture)
            continue;
        make_plain_paint(*cell.picture);
        cell.painted = painted_part(*cell.picture);
        if (!is_empty_rect(cell.painted))
            cells.push_back(std::move(cell));
    }
    return cells;
}

// Nearly as many rows as columns.
int columns_for(int count)
{
    return int(std::ceil(std::sqrt(double(count))));
}

void put_into_cell(const Cell& cell, const picture& nozzle, const canvas& shown, const Rect& place)
{
    const int width = rect_width(cell.painted), height = rect_height(cell.painted);
    const int left = place.left + (rect_width(place) - width) / 2, top = place.top + (rect_height(place) - height) / 2;
    std::vector<uint32_t> row(size_t(width), clear_pixel);
    for (int v = 0; v < height; ++v) {
        cell.picture->pixels->pb_get(cell.painted.top + v, cell.painted.left, width, row.data());
        nozzle.pixels->pb_put(top + v, left, width, row.data());
        put_nozzle_row(shown, top + v, left, width, row.data());
    }
}

void open_behind(canvas& front, canvas* nozzle_document)
{
    if (!open_document_window(nozzle_document))
        return;
    tell_document_changed(*nozzle_document);
    nozzle_document->UpdateView();
    set_current_picture(&front);
}

} // namespace

bool make_nozzle_from_layers()
{
    canvas* const document = current_document();
    if (!document)
        return false;
    const std::vector<Cell> cells = cells_of(*document);
    if (cells.empty())
        return false;
    const int count = int(cells.size()), columns = columns_for(count), rows = (count + columns - 1) / columns;
    int width = 0, height = 0;
    for (const Cell& cell : cells) {
        width = std::max(width, rect_width(cell.painted));
        height = std::max(height, rect_height(cell.painted));
    }
    if (width * columns > max_picture_side || height * rows > max_picture_side)
        return false;
    const StructuredCloneParams size = {.width = int16_t(width),
                                        .height = int16_t(height),
                                        .rank_counts = {int16_t(count), 1, 1},
                                        .rank_dimensions = 1};
    layer* const nozzle = new_layer(height * rows, width * columns, clear_pixel);
    canvas* const shown = nozzle ? new_nozzle_document(nozzle->height, nozzle->width, size) : nullptr;
    if (!shown) {
        if (nozzle)
            release_cruiser(nozzle);
        return false;
    }
    for (int i = 0; i < count; ++i) {
        const int left = i % columns * width, top = i / columns * height;
        const Rect place = {int16_t(top), int16_t(left), int16_t(top + height), int16_t(left + width)};
        put_into_cell(cells[size_t(i)], *nozzle, *shown, place);
    }
    open_behind(*document, shown);
    return use_nozzle(nozzle, size);
}
