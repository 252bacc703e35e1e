#include "tavolin/io/formats/plain_pictures.h"
#include "tests/fuzz/pictures.h"

#include <fstream>
#include <vector>

// Small sound files to start from.
extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    const std::pair<const char*, const PlainPictureFormat&> formats[] = {
        {"bmp", bmp_format}, {"pcx", pcx_format}, {"targa", targa_format}};
    for (const auto& [name, format] : formats) {
        const PlainPictureForm form = {.width = 9, .height = 5, .resolution = 72, .with_alpha = true, .name = name};
        std::string file = format.header(form);
        for (uint32_t v = 0; v < 5; v++) {
            std::vector<uint32_t> row(9, 0x10203040 * v);
            row[v] = 0xFFEEDDCC;
            format.append_row(row, form, file);
        }
        std::ofstream(std::string("build/fuzz/corpus/plain_pictures/") + name, std::ios::binary) << file;
    }
    return 0;
}

// Each of the three types, whatever the file looks like.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    for (const auto& open : {read_bmp_picture, read_pcx_picture, read_targa_picture}) {
        std::istringstream file = as_file(bytes, size);
        const auto reader = open(file);
        if (reader->Open() != 0 || reader->width() > largest_side || reader->height() > largest_side)
            continue;
        std::vector<uint32_t> row(size_t(reader->width()));
        for (int i = 0; i < reader->height() && reader->ReadRow(row); i++)
            ;
    }
    return 0;
}
