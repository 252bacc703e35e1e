#include "tavolin/io/psd/rows.h"
#include "tests/fuzz/pictures.h"

#include <algorithm>

namespace
{

void read_some(PsdRows rows, int64_t height, int64_t width)
{
    std::vector<uint8_t> values(size_t(std::clamp<int64_t>(width, 0, largest_side)));
    if (int64_t(values.size()) == width)
        for (int64_t row = 0; row < std::min(height, largest_side); row++)
            rows.Read(row, values);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    std::istringstream file = as_file(bytes, size);
    try {
        PsdInput input(file);
        PsdContents contents = read_psd_contents(input);
        take_own_psd_layers(input, contents);
        if (contents.relief.size > 0) {
            input.Seek(contents.relief.position);
            input.Skip(contents.relief.size);
        }
        try {
            checksum_of_layers(input, contents);
        } catch (const PsdProblem&) {
        }
        for (const PsdLayer& layer : contents.layers)
            for (const PsdChannel& channel : layer.channels)
                if (!layer.area.IsEmpty())
                    read_some(rows_of_layer_channel(input, channel, layer.area), layer.area.height(),
                              layer.area.width());
        for (const PsdRows& rows : rows_of_merged_image(input, contents))
            read_some(rows, contents.height, contents.width);
    } catch (const PsdProblem&) {
    }
    return 0;
}
