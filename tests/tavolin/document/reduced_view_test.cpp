#include "platform/renderer/impasto.h"
#include "riplib/combine_methods.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/wet/impasto.h"
#include "tests/tavolin/document/document_fixture.h"

#include <cmath>
#include <functional>
#include <random>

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

    void Raise(picture& target)
    {
        ASSERT_TRUE(ensure_impasto_depth_database(&target));
        std::vector<uint32_t> row(70);
        const int left = int(random() % 500), top = int(random() % 300);
        for (int v = top; v < top + 50; ++v) {
            for (uint32_t& height : row)
                height = 0x8000 + random() % 0x400;
            target.depth_plane->pb_put(v, left, int(row.size()), row.data());
        }
    }

    std::mt19937 random{3};
};

} // namespace

// Whatever lies on each other, lit or not, and whatever has become of it since it was shown last.
TEST_F(ReducedViews, ShowTheMeansOfWhatIsSeenAtFullSize)
{
    layer* const layers[] = {add_layer({0, 0, 400, 600}, clear), add_layer({-30, 50, 300, 500}, clear),
                             add_layer({100, -20, 420, 240}, clear)};
    const auto any = [&] { return layers[random() % 3]; };
    const std::vector<std::function<void()>> changes = {
        [&] { Scribble(*document); },
        [&] { Scribble(*any()); },
        [&] { Scribble(*any()); },
        [&] { any()->opacity = uint16_t(random()); },
        [&] { any()->composite_method = int16_t(random() % method_count); },
        [&] { any()->flags ^= cruiser_flag::hidden; },
        [&] { any()->masking_inverted ^= true; },
        [&] { any()->path_mode ^= true; },
        [&] {
            layer* const moved = any();
            const int dh = int(random() % 9) - 4, dv = int(random() % 9) - 4;
            moved->bounds = moved_rect(moved->bounds, dh, dv);
            moved->origin_h = int16_t(moved->origin_h + dh);
            moved->origin_v = int16_t(moved->origin_v + dv);
        },
        [&] {
            layer* const raised = any();
            put_layer(*raised, top_of(*document));
        },
        [&] {
            layer* const masked = any();
            if (masked->layer_mask)
                masked->layer_mask->mask_enabled ^= true;
            else
                create_layer_mask_covering(masked, document->bounds, uint8_t(random()));
        },
        [&] { Raise(*document); },
        [&] { Raise(*any()); },
        [&] { any()->depth_method = int16_t(random() % 4); },
        [&] { document->impasto_map->amount = int16_t(random() % 200); },
        [&] { document->impasto_display ^= true; },
    };
    ASSERT_TRUE(ensure_impasto_map(document.get()));
    ShownPixels shown(*document);
    for (int round = 0; round < 250; ++round) {
        const size_t change = random() % changes.size();
        changes[change]();
        shown.Show(0x10000);
        const std::vector<uint32_t> whole = shown.pixels;
        const int side = 2 << round % 2;
        shown.Show(0x10000 / side);
        for (int v = 0; v < 400 / side; ++v)
            for (int h = 0; h < 600 / side; ++h) {
                uint32_t sums[3] = {};
                for (int i = 0; i < side * side; ++i)
                    for (int channel = 0; channel < 3; ++channel)
                        sums[channel] +=
                            whole[size_t((v * side + i / side) * ShownPixels::width + h * side + i % side)] >>
                                8 * channel &
                            0xFF;
                const uint32_t pixels = uint32_t(side * side);
                ASSERT_EQ(shown.At(h, v) & 0xFFFFFF, sums[2] / pixels << 16 | sums[1] / pixels << 8 | sums[0] / pixels)
                    << "round " << round << ", change " << change << ", at " << h << ' ' << v;
            }
    }
}

TEST_F(ReducedViews, AreAsSharpInTheLastTilesAsElsewhere)
{
    constexpr int rows = 293, columns = 457;
    const Owned<canvas> odd(new_document(rows, columns, "", white, false));
    std::vector<uint32_t> pixels(size_t(rows * columns));
    for (uint32_t& pixel : pixels)
        pixel = random() % 256 * 0x010101;
    for (int v = 0; v < rows; ++v)
        odd->pixels->pb_put(v, 0, columns, &pixels[size_t(v * columns)]);
    ShownPixels shown(*odd);
    for (const int side : {2, 3, 4}) {
        shown.Show(0x10000 / side);
        for (int v = 0; v < rows / side - 1; ++v) // the last ones end with the picture
            for (int h = 0; h < columns / side - 1; ++h) {
                uint32_t sum = 0;
                for (int i = 0; i < side * side; ++i)
                    sum += pixels[size_t((v * side + i / side) * columns + h * side + i % side)] & 0xFF;
                ASSERT_EQ(shown.At(h, v) & 0xFF, sum / uint32_t(side * side)) << side << ' ' << h << ' ' << v;
            }
    }
}

TEST_F(ReducedViews, ShowThinBordersOnAllSides)
{
    constexpr std::pair<int, int> sizes[] = {{1890, 1417}, {1207, 843}, {977, 1310}, {730, 489}, {487, 733}};
    for (const auto& [rows, columns] : sizes) {
        const Owned<canvas> framed(new_document(rows, columns, "", white, false));
        DocumentTest::fill(*framed, framed->bounds, 0);
        DocumentTest::fill(*framed, {1, 1, int16_t(rows - 1), int16_t(columns - 1)}, white);
        ShownPixels shown(*framed);
        const double fitting = std::min(480.0 / rows, 640.0 / columns), whole = 1 / std::ceil(1 / fitting);
        for (const double scale :
             {fitting, 0.97 * fitting, 0.9 * fitting, 0.77 * fitting, 0.6 * fitting, 0.5 * fitting, whole}) {
            shown.Show(Fixed(scale * 0x10000));
            const int last_row = int(std::lround(rows * scale)) - 1,
                      last_column = int(std::lround(columns * scale)) - 1;
            const auto darkness = [&](int h, int v, int dh, int dv) {
                return 510 - int(shown.At(h, v) & 0xFF) - int(shown.At(h + dh, v + dv) & 0xFF);
            };
            const int least = int(100 * scale);
            EXPECT_GT(darkness(last_column, last_row / 2, -1, 0), least) << columns << ' ' << scale;
            EXPECT_GT(darkness(last_column / 2, last_row, 0, -1), least) << rows << ' ' << scale;
            EXPECT_GT(darkness(0, last_row / 2, 1, 0), least) << columns << ' ' << scale;
        }
    }
}

// Its squares are as large as in any other view.
TEST_F(ReducedViews, ShowLayersOnTheCheckerboardAsOnPaperOfItsColours)
{
    for (const int16_t method : {0, 11, 12}) {
        layer* const object = add_layer({0, 0, 400, 600}, clear);
        object->composite_method = method;
        for (int i = 0; i < 20; ++i)
            Scribble(*object);
    }
    ShownPixels shown(*document);
    for (const double scale : {3.0, 1.0, 0.75, 0.5, 0.3}) {
        std::vector<uint32_t> on_paper[2];
        for (const bool white_paper : {false, true}) {
            fill(*document, document->bounds, white_paper ? 0xFFFFFF : 0xCCCCCC);
            shown.Show(Fixed(scale * 0x10000));
            on_paper[white_paper] = shown.pixels;
        }
        document->flags ^= cruiser_flag::hidden;
        shown.Show(Fixed(scale * 0x10000));
        document->flags ^= cruiser_flag::hidden;
        for (int v = 0; v < std::min<int>(ShownPixels::height, int(400 * scale)); ++v)
            for (int h = 0; h < std::min<int>(ShownPixels::width, int(600 * scale)); ++h)
                ASSERT_EQ(shown.At(h, v), on_paper[(h / 8 + v / 8) % 2][size_t(v * ShownPixels::width + h)])
                    << scale << ' ' << h << ' ' << v;
    }
}

// Else round edges would get notches.
TEST_F(ReducedViews, ShowNoColumnTwice)
{
    std::vector<uint32_t> ramp(240);
    for (uint32_t h = 0; h < ramp.size(); ++h)
        ramp[h] = h * 0x010101;
    for (int v = 0; v < 240; ++v)
        document->pixels->pb_put(v, 0, int(ramp.size()), ramp.data());
    ShownPixels shown(*document);
    for (const double scale : {0.9, 0.71, 0.59, 0.37}) {
        shown.Show(Fixed(scale * 0x10000));
        for (int h = 1; h < int(235 * scale); ++h)
            ASSERT_GT(shown.At(h, 20) & 0xFF, shown.At(h - 1, 20) & 0xFF) << scale << ' ' << h;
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

// Also where they cross from one tile to the next.
TEST_F(ReducedViews, ShowUprightLinesAboutAsWideAsTheyAre)
{
    constexpr int columns = 6000, rows = 4, apart = 61, wide = 3;
    const Owned<canvas> large(new_document(rows, columns, "", white, false));
    ShownPixels shown(*large);
    for (const auto& [scale, widest] : {std::pair{0.9, 1.2}, {0.48, 1.2}, {0.41, 1.4}, {0.22, 1.3}, {0.14, 1.3}})
        for (int first = apart; first < 2 * apart; ++first) {
            std::vector<uint32_t> row(columns, white);
            for (int h = first; h < columns - apart; h += apart)
                std::fill_n(&row[size_t(h)], wide, 0u);
            for (int v = 0; v < rows; ++v)
                large->pixels->pb_put(v, 0, columns, row.data());
            std::vector<int> darkness(columns / apart + 1); // of each line
            for (int left = 0; left < int(columns * scale); left += ShownPixels::width) {
                shown.Show(Fixed(scale * 0x10000), {}, left);
                for (int h = 0; h < ShownPixels::width && left + h < int(columns * scale); ++h) {
                    const double from_first = (left + h + 0.5) / scale - first + apart / 2;
                    darkness[size_t(std::max(0.0, from_first / apart))] += 255 - int(shown.At(h, 0) & 0xFF);
                }
            }
            for (int i = 0; first + (i + 1) * apart < columns - apart; ++i) {
                const double shown_width = darkness[size_t(i)] / 255.0 / scale / wide;
                ASSERT_GT(shown_width, 0.65) << scale << ' ' << first + i * apart;
                ASSERT_LT(shown_width, widest) << scale << ' ' << first + i * apart;
            }
        }
}

// But for a few pixels at the borders of tiles.
TEST_F(ReducedViews, ShowTheMeanAroundEachPlaceOfTurnedPictures)
{
    constexpr uint32_t black[3] = {};
    constexpr int apart = 40, wide = 3;
    const auto first_line = [](int v) { return 20 + v / 10 % 20; };
    for (int v = 0; v < 400; ++v)
        for (int h = first_line(v); h < 600 - wide; h += apart)
            document->pixels->pb_put(v, h, wide, black);
    ShownPixels shown(*document);
    for (const double scale : {0.48, 0.29}) {
        const auto turn = [](double (*of)(double)) { return Fixed(of(0.3) * 0x10000); };
        shown.Show(Fixed(scale * 0x10000), {turn(std::cos), -turn(std::sin), turn(std::sin), turn(std::cos)});
        const double half = 0.5 / scale;
        const auto part_around = [half](double middle, double first, double end) {
            return std::max(0.0, std::min(end, middle + half) - std::max(first, middle - half)) / (2 * half);
        };
        int far_off = 0, all = 0;
        for (int v = 0; v < ShownPixels::height; ++v)
            for (int h = 0; h < ShownPixels::width; ++h) {
                TNxPoint place = {h * 0x10000 + 0x8000, v * 0x10000 + 0x8000};
                document->view_state.mapping.window_to_picture.MapPoint(place);
                const double x = place.x / 65536.0, y = place.y / 65536.0;
                if (x < half || y < half || x > 600 - half || y > 400 - half)
                    continue;
                double darkness = 0;
                for (int row = int(y - half); row < y + half; ++row)
                    for (int line = first_line(row); line < 600 - wide; line += apart)
                        darkness += part_around(y, row, row + 1) * part_around(x, line, line + wide);
                far_off += std::abs(255 * (1 - darkness) - (shown.At(h, v) & 0xFF)) > 90;
                ++all;
            }
        EXPECT_LT(far_off, all / 500) << scale;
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
            const ViewMatrix matrix = {turn(std::cos), turn(std::sin), -turn(std::sin), turn(std::cos)};
            shown.Show(Fixed(scale * 0x10000), matrix);
            const std::vector<uint32_t> pixels = shown.pixels;
            for (layer* const each : {object, copy})
                each->flags ^= cruiser_flag::hidden;
            shown.Show(Fixed(scale * 0x10000), matrix);
            EXPECT_EQ(shown.pixels, pixels) << scale << ' ' << angle;
        }
}
