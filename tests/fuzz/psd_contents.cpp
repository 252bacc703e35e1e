#include "tavolin/io/psd/rows.h"
#include "tests/fuzz/pictures.h"

#include <algorithm>

namespace
{

void read_some(psd_rows rows, int64_t height, int64_t width)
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
        psd_input input(file);
        psd_contents contents = read_psd_contents(input);
        take_own_psd_layers(input, contents);
        if (contents.relief.size > 0) {
            input.Seek(contents.relief.position);
            input.Skip(contents.relief.size);
        }
        try {
            checksum_of_layers(input, contents);
        } catch (const psd_problem&) {
        }
        for (const psd_layer& layer : contents.layers)
            for (const psd_channel& channel : layer.channels)
                if (!layer.area.IsEmpty())
                    read_some(rows_of_layer_channel(input, channel, layer.area), layer.area.height(),
                              layer.area.width());
        for (const psd_rows& rows : rows_of_merged_image(input, contents))
            read_some(rows, contents.height, contents.width);
    } catch (const psd_problem&) {
    }
    return 0;
}
