// Decodes what the tests write: a text with the picture's width, height, whether it is deep, and the row that fails.

#include "tavolin/io/formats/zem_decoder.h"

#include <fstream>

namespace
{

struct Picture {
    explicit Picture(const char* path) { std::ifstream(path) >> width >> height >> is_deep >> failing_row; }

    int32_t width = 0, height = 0, is_deep = 0, failing_row = -1, row = 0;
};

} // namespace

int32_t GetZEMFileAPIInfo(const char* path, int32_t* width, int32_t* height, int32_t*, uint8_t* is_deep,
                          double* resolution, uint8_t* in_centimetres, int32_t one, int32_t* row_bytes, int32_t zero)
{
    const Picture picture(path);
    *width = picture.width;
    *height = picture.height;
    *is_deep = uint8_t(picture.is_deep);
    *resolution = 150.5;
    *in_centimetres = 1;
    *row_bytes = picture.width * (picture.is_deep ? 8 : 4);
    return picture.width > 0 && one == 1 && zero == 0 ? 0 : 5;
}

int32_t StartDecodeZEMCompositeRows(const char* path, int32_t one, void** decoder, int32_t* row_bytes, int32_t before)
{
    *decoder = new Picture(path);
    return one == 1 && *row_bytes == before ? 0 : 5;
}

// Blue tells the column, green the row.
int32_t GetNextZEMCompositeRows(void* decoder, void* row, int32_t* rows)
{
    auto& picture = *static_cast<Picture*>(decoder);
    auto* to = static_cast<uint8_t*>(row);
    *rows = picture.row != picture.failing_row;
    for (int32_t h = 0; h < picture.width; ++h)
        for (const int value : {h, int(picture.row), 0x12, 0xEE}) {
            if (picture.is_deep)
                *to++ = 0xAB;
            *to++ = uint8_t(value);
        }
    ++picture.row;
    return 0;
}

int32_t StopDecodeZEMCompositeRows(void* decoder)
{
    delete static_cast<Picture*>(decoder);
    return 0;
}
