#include "tavolin/base/binding/data_source.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/layers_panel.h"
#include "tests/tavolin/document/document_fixture.h"

using LayerControls = DocumentTest;

TEST_F(LayerControls, OpacityInLayoutsFollowsTheLayerAndChangesIt)
{
    DataBinding::DataSource<int32_t> source("layer-opacity", 0);
    layer* const half = add_layer({0, 0, 50, 50});
    half->opacity = 0x8000;
    set_current_layer(document.get(), half);
    document->current_layer = half;
    half->selected = true;
    update_layer_controls(false);
    EXPECT_EQ(source.GetValue(), 0x8000);
    EXPECT_TRUE(document->history.undo.empty()) << "showing it changes nothing";

    source.SetValue(0x4000);
    EXPECT_EQ(half->opacity, 0x4000);
    undo_last(false);
    EXPECT_EQ(half->opacity, 0x8000);
    set_current_document(nullptr);
    update_layer_controls(false);
    EXPECT_EQ(source.GetValue(), 0xFFFF);
}
