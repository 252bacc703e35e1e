#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/document/wet_area.h"

#include <random>

using LayerContent = DocumentTest;

TEST_F(LayerContent, IsBoundedByItsOutermostPixels)
{
    constexpr uint32_t paint = 0x10203040;
    std::mt19937 random(6);
    for (int round = 0; round < 60; ++round) {
        layer* const object = add_layer({0, 0, 400, 600}, clear);
        Rect expected = {400, 600, 0, 0};
        for (int pixels = 0; pixels <= round % 4; ++pixels) {
            const auto v = int16_t(random() % 400), h = int16_t(random() % 600);
            object->pixels->pb_put(v + object->content_v, h + object->content_h, 1, &paint);
            expected = {std::min(expected.top, v), std::min(expected.left, h),
                        std::max(expected.bottom, int16_t(v + 1)), std::max(expected.right, int16_t(h + 1))};
        }
        layer_content_bounds(object, true);
        EXPECT_EQ(object->bounds, expected);
    }
}

TEST_F(LayerContent, IsNoWetPaintThatHasThinnedOutToWhite)
{
    layer* const object = add_layer({0, 0, 400, 600}, clear);
    wet_area(*object, {90, 90, 170, 270}, 0x43FFFFFF);
    EXPECT_FALSE(content_area(*object));
    wet_area(*object, {100, 100, 160, 260});
    layer_content_bounds(object, true);
    EXPECT_EQ(object->bounds, (Rect{100, 100, 160, 260}));
}

TEST_F(LayerContent, OfAnEmptyLayerLiesWhereItsOwnDocumentIs)
{
    layer* const empty = add_layer({10, 10, 20, 20}, clear);
    const Owned<canvas> in_front(new_document(50, 50, "", white, false));
    set_current_document(in_front.get());
    layer_content_bounds(empty, false);
    set_current_document(document.get());
    EXPECT_EQ(empty->bounds, document->bounds);
}
