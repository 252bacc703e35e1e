#include "platform/toolbox/paths.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/files/file_paths.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/formats/reading.h"
#include "tavolin/io/formats/zem_decoder.h"

#include "riplib/picture_database.h"

#include <algorithm>
#include <fstream>

#include <dlfcn.h>

namespace
{

constexpr int16_t message_not_read = 32;
constexpr int16_t title_opening = 246, title_list = 400;
constexpr int bytes_of_pixel = 4; // twice as many in deep pictures

// Loaded when it is first needed; then it stays.
void* decoder_library()
{
    static void* library = nullptr;
    for (const FolderKind kind : {FolderKind::Program, FolderKind::Support})
        if (!library)
            library =
                dlopen((to_path(GetContentsManager().GetFolderPath(kind)) / "Plug-ins" / zem_library_name).c_str(),
                       RTLD_NOW | RTLD_LOCAL);
    return library;
}

// -1 when the decoder does not have the function.
template <class Function, class... Arguments>
int32_t call_decoder(const char* name, Arguments... arguments)
{
    void* const library = decoder_library();
    const auto function = library ? reinterpret_cast<Function>(dlsym(library, name)) : nullptr;
    return function ? function(arguments...) : -1;
}

struct ZemInfo {
    int32_t width = 0, height = 0;
    uint8_t is_deep = 0, in_centimetres = 0;
    double resolution = 0;
    int32_t row_bytes = 0;

    int32_t LeastRowBytes() const { return width * bytes_of_pixel * (is_deep ? 2 : 1); }
    bool IsTooLarge() const { return std::max(width, height) > max_picture_side; }
};

bool get_info(const std::string& path, ZemInfo& info)
{
    int32_t unused = 0;
    return call_decoder<decltype(&GetZEMFileAPIInfo)>("GetZEMFileAPIInfo", path.c_str(), &info.width, &info.height,
                                                      &unused, &info.is_deep, &info.resolution, &info.in_centimetres, 1,
                                                      &info.row_bytes, 0) == 0;
}

class ZemRows
{
public:
    ZemRows(const std::string& path, const ZemInfo& info) : m_info(info)
    {
        int32_t row_bytes = info.row_bytes;
        m_started = call_decoder<decltype(&StartDecodeZEMCompositeRows)>("StartDecodeZEMCompositeRows", path.c_str(), 1,
                                                                         &m_decoder, &row_bytes, info.row_bytes) == 0;
        m_row.resize(size_t(std::max({row_bytes, info.row_bytes, info.LeastRowBytes()})));
    }
    ~ZemRows()
    {
        if (m_started)
            call_decoder<decltype(&StopDecodeZEMCompositeRows)>("StopDecodeZEMCompositeRows", m_decoder);
    }
    ZemRows(const ZemRows&) = delete;

    explicit operator bool() const { return m_started; }

    // The upper bytes stay 0. False: there is none.
    bool Read(std::vector<uint32_t>& pixels)
    {
        int32_t rows = 0;
        if (call_decoder<decltype(&GetNextZEMCompositeRows)>("GetNextZEMCompositeRows", m_decoder,
                                                             static_cast<void*>(m_row.data()), &rows) != 0 ||
            rows == 0)
            return false;
        const size_t step = m_info.is_deep ? 2 : 1; // the higher byte is the last
        const uint8_t* from = m_row.data() + step - 1;
        for (uint32_t& pixel : pixels) {
            pixel = uint32_t(from[2 * step] << 16 | from[step] << 8 | from[0]);
            from += bytes_of_pixel * step;
        }
        return true;
    }

private:
    const ZemInfo m_info;
    void* m_decoder = nullptr;
    bool m_started = false;
    std::vector<uint8_t> m_row;
};

// The decoder opens files by itself; what scripts bring has none.
std::string file_of(std::istream& stream, const TNxStringUTF8& path)
{
    if (dynamic_cast<std::ifstream*>(&stream))
        return path.GetUTF8();
    const std::string copy = make_temp_file_path().GetUTF8();
    std::ofstream(copy, std::ios::binary) << stream.rdbuf();
    return copy;
}

} // namespace

Point get_zem_image_size(const std::wstring& path)
{
    ZemInfo info;
    if (!get_info(w_to_utf8(path), info) || info.IsTooLarge())
        return {};
    return {int16_t(info.height), int16_t(info.width)};
}

canvas* read_zem_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options)
{
    const auto tell = [&options](int16_t message) {
        if (options.report)
            show_alert_message(message);
    };
    const std::string file = file_of(stream, path);
    ZemInfo info;
    if (!get_info(file, info) || info.IsTooLarge()) {
        tell(info.IsTooLarge() ? int16_t(message_picture_too_large) : message_not_read);
        return nullptr;
    }
    ZemRows rows(file, info);
    if (!rows) {
        tell(message_not_read);
        return nullptr;
    }
    canvas* const document = new_document_for_picture(info.height, info.width, path, options.report);
    if (!document)
        return nullptr;
    document->resolution = float(info.resolution);
    document->resolution_display_unit = info.in_centimetres ? 2 : 1;

    DocumentProgress progress(title_opening, info.height, title_list);
    std::vector<uint32_t> pixels(size_t(info.width));
    for (int v = 0; v < info.height; v++) {
        if (!rows.Read(pixels)) {
            tell(message_not_read);
            break; // what came is kept
        }
        if (!options.alpha_zero)
            std::ranges::for_each(pixels, [](uint32_t& pixel) { pixel |= 0xFF000000; });
        document->pixels->pb_put(v, 0, info.width, pixels.data());
        progress.Advance();
    }
    return document;
}
