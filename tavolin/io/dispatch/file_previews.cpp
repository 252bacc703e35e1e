#include "tavolin/io/file_previews.h"

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/memory.h"
#include "platform/windows/dialogs.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/pixel_handle.h"
#include "tavolin/document/row_compositing.h"
#include "tavolin/io/document_preview.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/file_type_table.h"
#include "tavolin/io/movies/new_movies.h"

#include <algorithm>
#include <fstream>

namespace
{

using preview = std::unique_ptr<NativeBitmap>;

constexpr uint32_t opaque = 0xFF000000;

preview read_stored_preview(std::istream& file)
{
    const Handle pixels = read_riff_preview(file);
    if (!pixels)
        return nullptr;
    Rect size;
    pixel_handle_get_bounds(pixels, &size);
    auto made = std::make_unique<NativeBitmap>(size.right, size.bottom);
    const auto* from = reinterpret_cast<const uint32_t*>(*pixels + sizeof(Rect));
    for (int v = 0; v < size.bottom; v++, from += size.right)
        std::transform(from, from + size.right, made->Row(v), [](uint32_t pixel) { return pixel | opaque; });
    DisposeHandle(pixels);
    return made;
}

// Every so many pixels.
template <class GetRow>
preview reduce_rows(int height, int width, int side, GetRow&& get_row)
{
    const int step = (std::max(height, width) + side - 1) / side;
    auto made = std::make_unique<NativeBitmap>((width + step - 1) / step, (height + step - 1) / step);
    std::vector<uint32_t> row(size_t(width), 0);
    for (int v = 0; v < made->Height(); v++) {
        get_row(v * step, row.data());
        for (int h = 0; h < made->Width(); h++)
            made->Row(v)[h] = row[size_t(h) * size_t(step)] | opaque;
    }
    return made;
}

preview reduce_picture(std::istream& file, const std::wstring& path, int side)
{
    document_read_options options;
    options.report = false;
    canvas* const document = read_tiff_document(file, path, options);
    if (!document)
        return nullptr;
    preview made = reduce_rows(document->height, document->width, side,
                               [&](int v, uint32_t* row) { composite_row(document, v, 0, document->width, row); });
    release_cruiser(document);
    return made;
}

preview reduce_first_frame(const std::wstring& path, int side)
{
    const std::unique_ptr<FrameStack> frames = FrameStack::Open(path);
    if (!frames || !frames->LoadFrame(0))
        return nullptr;
    return reduce_rows(frames->Format().height, frames->Format().width, side,
                       [&](int v, uint32_t* row) { frames->GetRow(v, row); });
}

preview make_preview(const std::wstring& path, int side)
{
    if (type_of_file_name(path) == frame_stack_type)
        return reduce_first_frame(path, side);
    std::ifstream file(w_to_utf8(path), std::ios::binary);
    switch (file_format_from_ostype(type_of_file_name(path))) {
    case file_type_id::riff:
        return read_stored_preview(file);
    case file_type_id::tiff:
        return reduce_picture(file, path, side);
    default:
        return nullptr;
    }
}

} // namespace

void show_documents_in_file_dialogs()
{
    set_preview_maker(make_preview);
}
