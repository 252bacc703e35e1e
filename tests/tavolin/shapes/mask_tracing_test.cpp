#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/shapes/mask_tracing.h"
#include "tests/tavolin/document/document_fixture.h"

#include <memory>
#include <random>

namespace
{

constexpr Fixed one = 0x10000;

} // namespace

class MaskTracing : public DocumentTest
{
protected:
    using Group = std::unique_ptr<frisket, decltype(&frisket_dispose)>;

    MaskTracing() { Fill(document->Whole(), 255); }

    void Fill(const Rect& area, uint32_t value)
    {
        const std::vector<uint32_t> row(size_t(area.right - area.left), value << 24);
        for (int v = area.top; v < area.bottom; ++v)
            document->pixels->pb_put_alpha(v, area.left, area.right - area.left, row.data());
    }

    Group Trace() const { return {trace_mask_to_friskets(*document, {-5, -5, 900, 900}), frisket_dispose}; }

    static std::vector<const frisket*> Members(const frisket& path)
    {
        std::vector<const frisket*> members;
        for (const frisket& member : list_members<frisket>(path.children))
            members.push_back(&member);
        return members;
    }
};

TEST_F(MaskTracing, FindsTheFourCornersOfASquare)
{
    Fill({20, 10, 30, 20}, 0);
    const Group group = Trace();
    ASSERT_TRUE(group);
    const auto paths = Members(*group);
    ASSERT_EQ(paths.size(), 1u);
    EXPECT_EQ(paths[0]->points.size(), 5u);
    EXPECT_EQ(paths[0]->points.front(), paths[0]->points.back());
    EXPECT_TRUE(paths[0]->flags & frisket_flag::active);
    for (const TNxPoint corner : paths[0]->points) {
        EXPECT_NEAR(std::abs(corner.x - 15 * one), 5 * one, one / 50);
        EXPECT_NEAR(std::abs(corner.y - 25 * one), 5 * one, one / 50);
    }
}

TEST_F(MaskTracing, KeepsASelectedPixelButNotAFaintOne)
{
    Fill({20, 10, 21, 11}, 0);
    const Group group = Trace();
    ASSERT_TRUE(group);
    EXPECT_EQ(Members(*group)[0]->points.size(), 5u);
    Fill({20, 10, 21, 11}, 64);
    EXPECT_FALSE(Trace());
}

// Recordings name outlines by their places among all.
TEST_F(MaskTracing, LeavesOutSpecksThatStraightSidesWouldMakeLarger)
{
    Fill({10, 10, 11, 11}, 204);
    Fill({10, 11, 11, 12}, 136);
    Fill({11, 10, 12, 11}, 119);
    Fill({11, 11, 12, 12}, 102);
    EXPECT_FALSE(Trace());
}

// A ring, an island in it, and a selection that touches the edges of the picture.
TEST_F(MaskTracing, MakesHolesOfInnerPaths)
{
    Fill({0, 0, 400, 50}, 0);
    Fill({10, 10, 40, 40}, 255);
    Fill({20, 20, 30, 30}, 0);
    const Group group = Trace();
    ASSERT_TRUE(group);
    const auto paths = Members(*group);
    ASSERT_EQ(paths.size(), 2u);
    const frisket& island = paths[0]->bounds.GetWidth() < 20 * one ? *paths[0] : *paths[1];
    const frisket& ring = &island == paths[0] ? *paths[1] : *paths[0];
    ASSERT_EQ(Members(ring).size(), 1u);
    const frisket& hole = *Members(ring)[0];
    EXPECT_TRUE(hole.flags & frisket_flag::inverted);
    EXPECT_FALSE(frisket_is_counterclockwise(ring));
    EXPECT_TRUE(frisket_is_counterclockwise(hole));
    EXPECT_TRUE(Members(island).empty());
}

// Squares at random make outlines within outlines, which touch at corners.
TEST_F(MaskTracing, PathsCoverExactlyWhatIsSelected)
{
    constexpr int side = 4, rows = 40;
    std::minstd_rand random(7);
    std::vector<bool> selected;
    for (int i = 0; i < rows * rows; ++i) {
        selected.push_back(random() % 5 < 2 + i / rows / 20u);
        const Rect square = {int16_t(i / rows * side), int16_t(i % rows * side), int16_t(i / rows * side + side),
                             int16_t(i % rows * side + side)};
        if (selected.back())
            Fill(square, 0);
    }
    const Group group = Trace();
    ASSERT_TRUE(group);
    for (int i = 0; i < rows * rows; ++i) {
        const TNxPoint middle = {(i % rows * side + side / 2) * one, (i / rows * side + side / 2) * one};
        ASSERT_EQ(point_in_frisket(middle, *group), selected[size_t(i)]) << i;
    }
}
