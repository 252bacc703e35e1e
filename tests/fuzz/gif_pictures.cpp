#include "tavolin/io/formats/gif_codec.h"
#include "tests/fuzz/pictures.h"

#include <fstream>

// A small sound file to start from.
extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    std::ofstream file("build/fuzz/corpus/gif_pictures/sound", std::ios::binary);
    GifWriter writer(file, {.width = 20, .height = 20, .bits = 4, .interlaced = true, .transparent = true});
    writer.Begin(std::vector<uint32_t>{0, 0xFF0000, 0x00FF00});
    std::vector<uint8_t> indices;
    for (uint8_t i = 0; indices.size() < 400; i++)
        indices.insert(indices.end(), 1 + i % 13, i % 16);
    indices.resize(400);
    writer.WritePicture(indices);
    writer.Finish();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    std::istringstream file = as_file(bytes, size);
    GifReader reader(file);
    if (reader.Open() != GifReader::State::sound || reader.width() > largest_side || reader.height() > largest_side)
        return 0;
    std::vector<uint8_t> row(size_t(reader.width()));
    for (int i = 0; i < reader.height() && reader.ReadRow(row) == GifReader::Row::read; i++)
        ;
    return 0;
}
