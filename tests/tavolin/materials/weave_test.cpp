#include <gtest/gtest.h>

#include "tavolin/materials/weave.h"

namespace
{

constexpr uint32_t red = 0xFF0000, blue = 0x0000FF;

WeavingDraft plain_weave()
{
    WeavingDraft draft;
    draft.warp = {2, 1, "12", "R"};
    draft.weft = {1, 0, "12", "B"};
    draft.lifted[0][0] = draft.lifted[1][1] = true;
    draft.color_symbols = "RB";
    draft.colors = {red, blue};
    return draft;
}

} // namespace

TEST(Weave, ShowsTheThreadsThatTheTreadlesLift)
{
    const std::optional<Cloth> cloth = Cloth::Weave(plain_weave());
    ASSERT_TRUE(cloth);
    uint32_t run[9];
    cloth->GetRun(-2, -3, 9, run); // the same as two rows below and a thread before
    EXPECT_EQ(std::vector(run, run + 9), (std::vector<uint32_t>{blue, blue, blue, red, red, blue, blue, blue, blue}));
    cloth->GetRun(1, 0, 6, run);
    EXPECT_EQ(std::vector(run, run + 6), (std::vector<uint32_t>{blue, blue, blue, red, red, blue}));
}

TEST(Weave, ComesBackFromItsRecordAndRefusesWhatNobodyCanWeave)
{
    const std::vector<uint8_t> record = write_weaving_draft(plain_weave());
    const std::optional<WeavingDraft> back = read_weaving_draft(record);
    ASSERT_TRUE(back);
    EXPECT_EQ(write_weaving_draft(*back), record);

    EXPECT_FALSE(read_weaving_draft(std::span(record).first(record.size() - 1)));
    for (const size_t place : {1, 3, 4109, 5139}) { // version, thread width, shafts, colours
        std::vector<uint8_t> damaged = record;
        damaged[place] = 0;
        EXPECT_FALSE(read_weaving_draft(damaged)) << place;
    }
    WeavingDraft senseless = plain_weave();
    senseless.warp.order = "12 * 0";
    EXPECT_FALSE(Cloth::Weave(senseless));
}
