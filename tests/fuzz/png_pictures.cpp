#include "tavolin/io/formats/png_codec.h"
#include "tests/fuzz/pictures.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    std::istringstream file = as_file(bytes, size);
    PngReader reader(file);
    if (!reader.Open() || reader.width() > largest_side || reader.height() > largest_side)
        return 0;
    reader.profile();
    std::vector<uint32_t> row(size_t(reader.width()));
    for (const PngReader::Pass& pass : reader.passes())
        for (int i = 0; i < pass.rows; i++)
            if (!reader.ReadRow(pass.columns, row.data()))
                return 0;
    return 0;
}
