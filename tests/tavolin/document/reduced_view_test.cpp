#include "tavolin/document/picture_databases.h"
#include "tests/tavolin/document/document_fixture.h"

#include <cmath>
#include <random>

// What a reduced view keeps of a picture must not outlive a change, whoever makes it.

namespace
{

struct ReducedViews : DocumentTest {
    void Scribble(picture& target)
    {
        std::vector<uint32_t> row(90);
        const int left = int(random() % 500), top = int(random() % 300);
        for (int v = top; v < top + 90; ++v) {
            for (uint32_t& pixel : row)
                pixel = random() & 0x7FFFFFFF;
            target.pixels->pb_put(v, left, int(row.size()), row.data());
        }
    }

    std::mt19937 random{3};
};

} // namespace

TEST_F(ReducedViews, FollowEveryChange)
{
    layer* const object = add_layer({0, 0, 400, 600});
    ShownPixels shown(*document);
    for (int round = 0; round < 20; ++round) {
        const Fixed zoom = 0x10000 / (2 + round % 3 * 2);
        Scribble(round % 2 ? static_cast<picture&>(*object) : *document);
        shown.Show(zoom);
        const std::vector<uint32_t> pixels = shown.pixels;
        shown.Show(zoom); // from what is kept
        EXPECT_EQ(shown.pixels, pixels);

        // The same pixels in tiles that no view has seen.
        picture_database fresh[2];
        picture* const pictures[] = {document.get(), object};
        for (int i = 0; i < 2; ++i) {
            picture& owner = *pictures[i];
            ASSERT_TRUE(new_database_ref_like(fresh[i], &owner, owner.width, owner.height, owner.pixels));
            std::vector<uint32_t> row(size_t(owner.width));
            for (int v = 0; v < owner.height; ++v) {
                owner.pixels->pb_get(v, 0, owner.width, row.data());
                fresh[i]->pb_put(v, 0, owner.width, row.data());
            }
            std::swap(owner.pixels, fresh[i]);
        }
        shown.Show(zoom);
        EXPECT_EQ(shown.pixels, pixels) << round;
    }
}

// A layer goes on beyond the document, clear.
TEST_F(ReducedViews, KeepTheColourOfLayersUpToTheEdge)
{
    add_layer({0, 0, 400, 600});
    ShownPixels shown(*document);
    for (const double scale : {0.75, 0.66, 0.51, 0.4, 0.27, 0.13}) {
        shown.Show(Fixed(scale * 0x10000));
        for (int h = 0; h < int(600 * scale); ++h)
            for (const int v : {0, int(400 * scale) - 1})
                ASSERT_EQ(shown.At(h, v) & 0xFFFFFF, 0xFF0000u) << scale << ' ' << h << ' ' << v;
        for (int v = 0; v < int(400 * scale); ++v)
            for (const int h : {0, int(600 * scale) - 1})
                ASSERT_EQ(shown.At(h, v) & 0xFFFFFF, 0xFF0000u) << scale << ' ' << h << ' ' << v;
    }
}

TEST_F(ReducedViews, ShowThinLinesWithoutGaps)
{
    constexpr uint32_t black[2] = {};
    for (int v = 0; v < 400; ++v)
        document->pixels->pb_put(v, 100 + v / 5, 2, black);
    ShownPixels shown(*document);
    for (const double scale : {0.9, 0.75, 0.6, 0.45, 0.36, 0.28, 0.22, 0.13}) {
        shown.Show(Fixed(scale * 0x10000));
        for (int v = 0; v < int(400 * scale); ++v) {
            int darkness = 0;
            for (int h = 0; h < int(600 * scale); ++h)
                darkness += 255 - int(shown.At(h, v) & 0xFF);
            ASSERT_GT(darkness, 255 * scale) << scale << ' ' << v;
        }
    }
}

// Moved or made anew, a layer has its databases elsewhere.
TEST_F(ReducedViews, ShowTheSamePaintAlikeWhereverItsLayerBegins)
{
    layer* const object = add_layer({-13, -27, 333, 471});
    std::vector<uint32_t> row(498);
    for (int v = -13; v < 333; ++v) {
        for (uint32_t& pixel : row)
            pixel = (random() % 3 ? 0 : random() << 24) | (random() & 0xFFFFFF);
        object->pixels->pb_put(v - object->origin_v, -27 - object->origin_h, int(row.size()), row.data());
    }
    layer* const copy = add_layer({-200, -200, 400, 600}, clear);
    copy->flags |= cruiser_flag::hidden;
    for (int v = -13; v < 333; ++v) {
        object->pixels->pb_get(v - object->origin_v, -27 - object->origin_h, int(row.size()), row.data());
        copy->pixels->pb_put(v - copy->origin_v, -27 - copy->origin_h, int(row.size()), row.data());
    }
    ShownPixels shown(*document);
    for (const double scale : {0.9, 0.75, 0.5, 0.41, 0.33, 0.25, 0.125})
        for (const double angle : {0.0, 0.3}) {
            const auto turn = [angle](double (*of)(double)) { return Fixed(of(angle) * 0x10000); };
            const view_matrix matrix = {turn(std::cos), turn(std::sin), -turn(std::sin), turn(std::cos)};
            shown.Show(Fixed(scale * 0x10000), matrix);
            const std::vector<uint32_t> pixels = shown.pixels;
            for (layer* const each : {object, copy})
                each->flags ^= cruiser_flag::hidden;
            shown.Show(Fixed(scale * 0x10000), matrix);
            EXPECT_EQ(shown.pixels, pixels) << scale << ' ' << angle;
        }
}
