#include "platform/drawing/jpeg_codec.h"
#include "tests/fuzz/pictures.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    std::istringstream file = as_file(bytes, size);
    JpegReader reader(file);
    if (reader.Open() != JpegReader::State::sound || reader.width() > largest_side || reader.height() > largest_side)
        return 0;
    reader.profile();
    std::vector<uint32_t> row(size_t(reader.width()));
    while (reader.ReadRow(row.data()))
        ;
    return 0;
}
