#include "tavolin/io/file_previews.h"

#include "platform/media/movies.h"
#include "platform/windows/dialogs.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/io/document_types.h"
#include "tavolin/io/movies/movie_exchange.h"
#include "tavolin/io/movies/new_movies.h"

#include <fstream>
#include <optional>

namespace
{

// A line of text with numbers in it.
std::wstring numbers_text(int16_t item, std::initializer_list<int64_t> numbers)
{
    TNxStringUTF8 text;
    get_ind_string_utf8(text, 1, item);
    int place = 0;
    for (const int64_t number : numbers)
        text.Replace("{" + std::to_string(++place) + "}", std::to_string(number), 0);
    return L"\n" + std::wstring(text);
}

std::wstring describe(const PictureSize& size, OSType type, std::optional<int> frames = {})
{
    constexpr int16_t size_text = 102, memory_text = 103, frames_text = 311;
    const int64_t bytes = int64_t(size.height) * size.width * frames.value_or(1) * 4;
    return StringTable::Instance().Lookup(L"File Type Names", std::to_wstring(type)) +
           numbers_text(size_text, {size.width, size.height}) + numbers_text(memory_text, {(bytes + 1023) / 1024}) +
           (frames ? numbers_text(frames_text, {*frames}) : L"");
}

FilePreview preview_movie(const std::wstring& path, int side)
{
    const std::unique_ptr<FrameStack> frames = FrameStack::Open(path);
    if (!frames || !frames->LoadFrame(0))
        return {};
    const int height = frames->Format().height, width = frames->Format().width;
    return {reduce_rows(height, width, side, [&](int v, uint32_t* row) { frames->GetRow(v, row); }),
            describe({height, width}, frame_stack_type, frames->FrameCount())};
}

FilePreview describe_frames(const std::wstring& path, OSType type)
{
    const std::unique_ptr<MovieReader> movie = MovieReader::Open(path);
    if (!movie)
        return {};
    const MovieInfo& info = movie->info();
    return {nullptr, describe({info.height, info.width}, type, info.frame_count)};
}

FilePreview make_preview(const std::wstring& path, int side)
{
    const OSType type = type_of_file_name(path);
    if (type == frame_stack_type)
        return preview_movie(path, side);
    if (type == avi_type || type == mov_type)
        return describe_frames(path, type);
    const DocumentTypeRow& row = document_type_row(file_format_from_ostype(type));
    std::ifstream file(w_to_utf8(path), std::ios::binary);
    if (!file)
        return {};
    FilePreview made;
    PictureSize size = row.size ? row.size(file) : PictureSize();
    file.clear();
    file.seekg(0);
    if (row.type == file_type_id::zem) {
        const Point sides = get_zem_image_size(path);
        size = {sides.v, sides.h};
    } else if (row.preview)
        made.picture = row.preview(file, side);
    else if (row.read)
        made.picture = reduce_picture(row.read, file, path, side, size);
    if (size.height > 0 && size.width > 0)
        made.text = describe(size, type);
    return made;
}

} // namespace

void show_documents_in_file_dialogs()
{
    set_preview_maker(make_preview);
}
