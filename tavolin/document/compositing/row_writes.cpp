#include "tavolin/document/compositing/row_writes.h"

#include "tavolin/document/canvas.h"
#include "tavolin/layers/layer_changes.h"

#include "riplib/picture_database.h"

#include <vector>

namespace
{

constexpr uint32_t colour_bits = 0x00FFFFFF;

// A horizontal run of a picture, or a vertical one.
struct Run {
    int row, column, count;
    bool vertical;

    void Read(const PictureRecord& source, uint32_t* pixels) const
    {
        if (vertical)
            source.pixels->pb_get_column_extended(row, column, count, pixels);
        else
            source.pixels->pb_get_extended(row, column, count, pixels);
    }

    void Write(PictureRecord& target, const uint32_t* pixels) const
    {
        if (vertical)
            target.pixels->pb_put_column(row, column, count, pixels);
        else
            target.pixels->pb_put(row, column, count, pixels);
    }

    // The document's pixels under a layer.
    Run Under(const PicturePlace& object) const
    {
        return {row + object.origin_v, column + object.origin_h, count, vertical};
    }
};

void write_colours(picture& target, const Run& run, uint32_t* pixels)
{
    if (!run.vertical) {
        target.pixels->pb_put_nomask(run.row, run.column, run.count, pixels);
        return;
    }
    std::vector<uint32_t> old(run.count);
    run.Read(target, old.data());
    for (int i = 0; i < run.count; ++i)
        pixels[i] = (pixels[i] & colour_bits) | (old[i] & ~colour_bits);
    run.Write(target, pixels);
}

void put_run(const canvas& document, picture* target, const Run& run, uint32_t* pixels, const uint32_t* old)
{
    if (!target)
        return;
    if (!document.path_mode) {
        write_colours(*target, run, pixels);
        return;
    }
    std::vector<uint32_t> read;
    if (!old) {
        read.resize(run.count);
        run.Read(*target, read.data());
        old = read.data();
    }
    if (target == &document)
        merge_row_by_own_alpha(pixels, old, run.count);
    else {
        std::vector<uint32_t> selection(run.count);
        run.Under(*target).Read(document, selection.data());
        merge_row_masked(pixels, old, selection.data(), run.count);
    }
    run.Write(*target, pixels);
}

} // namespace

void layer_put_row(const canvas& document, picture* target, int row, int column, int count, uint32_t* new_pixels,
                   const uint32_t* old_pixels)
{
    put_run(document, target, {row, column, count, false}, new_pixels, old_pixels);
}

void layer_put_column(const canvas& document, picture* target, int row, int column, int count, uint32_t* new_pixels,
                      const uint32_t* old_pixels)
{
    put_run(document, target, {row, column, count, true}, new_pixels, old_pixels);
}

void merge_canvas_row_under_layer(const canvas& document, picture* target, int row, int column, int count,
                                  uint32_t* new_pixels, const uint32_t* old_pixels, bool blend_transparency)
{
    if (!target)
        return;
    if (target == &document || !document.selection_active) {
        merge_row_by_own_alpha(new_pixels, old_pixels, count);
        return;
    }
    std::vector<uint32_t> selection(count);
    Run{row, column, count, false}.Under(*target).Read(document, selection.data());
    if (blend_transparency)
        merge_row_with_alpha(new_pixels, old_pixels, selection.data(), count);
    else
        merge_row_masked(new_pixels, old_pixels, selection.data(), count);
}
