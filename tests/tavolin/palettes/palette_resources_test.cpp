#include "tavolin/palettes/palette_resources.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/interface/palette_object.h"
#include "tests/tavolin/materials/contents.h"

#include <array>
#include <numeric>

namespace
{

using PaletteResources = Contents;

TEST_F(PaletteResources, PicturesGetNumbersOfTheirOwnOrTakeTheOneThatIsAskedFor)
{
    const std::wstring path = to_wide(Shipped("Layout.rsr"));
    CreateResFileW(path);
    const int16_t file = open_res_file_once(path, true);
    ASSERT_NE(file, -1);
    const ResFileScope scope(file);
    const auto write = [](uint8_t value, int16_t id) {
        const Handle picture = NewHandle(12);
        std::fill_n(*picture, 12, value);
        const int16_t used = write_p3pc_resource(picture, id, nullptr);
        DisposeHandle(picture);
        return used;
    };
    const int16_t first = write(1, next_palette_picture);
    EXPECT_EQ(write(2, next_palette_picture), first + 1);
    EXPECT_EQ(write(3, first), first);
    EXPECT_EQ(write_p3pc_resource(nullptr, first, nullptr), -1);
    EXPECT_EQ(count_resources_in(file, 'P3PC'), 2);
    EXPECT_EQ(read_resource_bytes(file, 'P3PC', first), std::vector<uint8_t>(12, 3));
    CloseResFile(file);
}

TEST(PaletteLayouts, TheirHeadIsTurnedAndTurnedBack)
{
    std::array<uint8_t, palette_header_size> header;
    std::iota(header.begin(), header.end(), uint8_t(0));
    const auto before = header;
    swap_palette_resource(header);
    EXPECT_EQ(header[0], 3);
    EXPECT_EQ(header[8], 9);
    EXPECT_EQ(header[12], 12);
    EXPECT_EQ(header[145], 144);
    swap_palette_resource(header);
    EXPECT_EQ(header, before);
}

TEST(PaletteSlots, GrowUpToTheIndex)
{
    palette_obj palette;
    EXPECT_EQ(set_palette_slot(5, &palette), nullptr);
    EXPECT_EQ(set_palette_slot(4, nullptr), nullptr);
    EXPECT_EQ(set_palette_slot(5, nullptr), &palette);
}

} // namespace
