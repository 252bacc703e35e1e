#include "tavolin/io/formats/tiff_kinds.h"
#include "tavolin/io/formats/tiff_rows.h"
#include "tests/fuzz/pictures.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    std::istringstream stream = as_file(bytes, size);
    TiffFile file(stream);
    TiffProblem problem;
    const std::optional<TiffDirectory> picture = file.FindPicture(problem);
    if (!picture || tiff_obstacle(*picture) || picture->width < 1 || picture->width > largest_side ||
        picture->height < 1 || picture->height > largest_side)
        return 0;
    TiffRows rows(file, *picture);
    std::vector<uint8_t> samples(size_t(picture->width) * picture->samples);
    for (uint32_t row = 0; row < picture->height && rows.Next(samples); row++)
        ;
    return 0;
}
