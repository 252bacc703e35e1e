#include "tavolin/layers/operation_target.h"

#include "tests/tavolin/document/document_fixture.h"

namespace
{

struct OperationTargets : DocumentTest {
    ShownPixels view{*document};
};

TEST_F(OperationTargets, AreTheDocumentOrTheLayerAsFarAsSelected)
{
    document->view_state.content_rect = {0, 0, 400, 600};
    OperationTarget target = get_operation_target(document.get());
    EXPECT_TRUE(target.whole && target.rect_only && !target.layer_target);
    EXPECT_EQ(document->op_rect, (Rect{0, 0, 400, 600}));

    layer* object = add_layer({50, 60, 150, 200});
    document->current_layer = object;
    target = get_operation_target(document.get());
    EXPECT_TRUE(target.whole && target.rect_only && target.layer_target);
    EXPECT_EQ(document->op_rect, object->bounds);
    EXPECT_EQ(object->op_rect_layer.top, object->content_v);

    document->selection_active = document->selection_is_rect = true;
    document->op_rect = {-20, 0, 100, 9000};
    target = get_operation_target(document.get());
    EXPECT_TRUE(!target.whole && target.rect_only && target.layer_target);
    EXPECT_LE(object->op_rect_layer.right, object->width);
    EXPECT_GE(object->op_rect_layer.top, 0);
}

TEST_F(OperationTargets, AreNothingWithoutAWindow)
{
    document->view = nullptr;
    document->op_rect = {1, 2, 3, 4};
    EXPECT_FALSE(get_operation_target(document.get()).whole);
    EXPECT_EQ(document->op_rect, (Rect{1, 2, 3, 4}));
}

} // namespace
