#include "tests/tavolin/painting/painter.h"

#include "riplib/picture_database.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/cloning/clone_source.h"
#include "tavolin/document/documents.h"
#include "tavolin/painting/engine_state.h"

namespace
{

struct CloneCase {
    CloneType type;
    int points;
    double scale; // from source to document
};

// Every place of the source has its own colour: h in the red, v in the green.
canvas* picture_of_places()
{
    canvas* const source = new_document(300, 600, L"", 0xFFFFFF, false);
    std::vector<uint32_t> row(600);
    for (int v = 0; v < 300; ++v) {
        for (int h = 0; h < 600; ++h)
            row[size_t(h)] = uint32_t(h / 4) << 16 | uint32_t(v / 2) << 8;
        source->pixels->pb_put(v, 0, 600, row.data());
    }
    return source;
}

struct ClonedStroke : Painter, testing::WithParamInterface<CloneCase> {
    ClonedStroke() { clone_points().clone_source = source; }
    ~ClonedStroke() override
    {
        clone_points() = {};
        release_cruiser(source);
    }
    canvas* const source = picture_of_places();
};

TEST_P(ClonedStroke, BringsTheColoursOfTheMatchingPlaces)
{
    const CloneCase& clone = GetParam();
    const auto in_document = [&](Point place) {
        return Point{int16_t(place.v * clone.scale + 60), int16_t(place.h * clone.scale + 80)};
    };
    BrushVariant brush = PlainBrush();
    brush.clone_type = clone.type;
    brush.clone_sample = true;
    brush.radius = 6;
    current_variant() = brush;
    apply_chosen_variant(false);
    ASSERT_EQ(clone_points().point_count, clone.points);

    constexpr Point corners[] = {{100, 100}, {100, 200}, {180, 200}, {180, 100}};
    for (int i = 0; i < clone.points; ++i)
        add_clone_point(corners[i]);
    for (int i = 0; i < clone.points; ++i)
        set_next_clone_destination(in_document(corners[i]));

    const Point from = in_document(corners[0]), to = in_document(corners[1]);
    Stroke({At(from.h, from.v), At((from.h + to.h) / 2, from.v), At(to.h, to.v)});

    const uint32_t middle = Pixel((from.h + to.h) / 2, from.v);
    EXPECT_NEAR(int(middle >> 16 & 0xFF), 150 / 4, 3);
    EXPECT_NEAR(int(middle >> 8 & 0xFF), 100 / 2, 3);
}

INSTANTIATE_TEST_SUITE_P(
    Types, ClonedStroke,
    testing::Values(CloneCase{CloneType::NormalClone1, 1, 1}, CloneCase{CloneType::RotateScaleClone2, 2, 0.5},
                    CloneCase{CloneType::ScaleClone2, 2, 0.5}, CloneCase{CloneType::RotateClone2, 2, 1},
                    CloneCase{CloneType::RotateMirrorClone2, 2, 1},
                    CloneCase{CloneType::RotateScaleShearClone3, 3, 0.5}, CloneCase{CloneType::BilinearClone4, 4, 0.5},
                    CloneCase{CloneType::PerspectiveClone4, 4, 0.5}));

} // namespace
