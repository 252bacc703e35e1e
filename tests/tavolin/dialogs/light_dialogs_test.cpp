#include "dialog_fixture.h"
#include "tests/platform/toolbox/offscreen_port.h"
#include "tests/tavolin/document/document_fixture.h"

#include "platform/renderer/impasto.h"
#include "tavolin/effects/surface/lighting_dialog.h"
#include "tavolin/effects/surface/surface_lighting.h"
#include "tavolin/effects/surface/surface_texture.h"

namespace
{

// Places are those of the dialogs, which stand in the middle.
struct LightDialogs : DocumentTest {
    void Click(int h, int v) { shipped.screen.Click(corner.x + h, corner.y + v); }
    void Type(int key) { shipped.screen.TypeKey(key); }

    ShippedDialogs shipped;
    ShownPixels view{*document};
    POINT corner = {};
};

TEST_F(LightDialogs, PlaceLightsOnThePicture)
{
    corner = {(1024 - 720) / 2, 130};
    Click(200, 180);
    Click(250, 220);
    Type(VK_BACK);
    Click(300, 180);
    Type(VK_RETURN);
    const std::optional<Lighting> lighting = apply_lighting_dialog();
    ASSERT_TRUE(lighting);
    ASSERT_EQ(lighting->lights.size(), 2u);
    EXPECT_GT(lighting->lights[1].x, lighting->lights[0].x);

    Type(VK_ESCAPE);
    EXPECT_FALSE(apply_lighting_dialog());
}

TEST_F(LightDialogs, AddALightToATextureAndTurnIt)
{
    corner = {192, 124};
    const LitTexture last;
    Click(138, 426); // on the ball
    Click(181, 399); // the button to its right
    Type(VK_RETURN);
    const std::optional<LitTexture> lit = ask_for_surface_texture(last);
    ASSERT_TRUE(lit);
    ASSERT_EQ(lit->lights->light_count, 2);
    EXPECT_EQ(lit->direction, 2);
    EXPECT_FLOAT_EQ(lit->lights->lights[1].x, lit->lights->lights[1].z);
    EXPECT_EQ(lit->lights->lights[1].y, 0);

    Type(VK_BACK);
    Type(VK_BACK);   // the last one stays
    Click(159, 345); // the button above that, whose left half lies over the ball's corner
    Type(VK_RETURN);
    const std::optional<LitTexture> turned = ask_for_surface_texture(*lit);
    ASSERT_TRUE(turned);
    EXPECT_EQ(turned->lights->light_count, 1);
    EXPECT_EQ(turned->direction, 1);

    Type(VK_ESCAPE);
    EXPECT_FALSE(ask_for_surface_texture(last));
}

TEST_F(LightDialogs, DrawTheirColoursInNoOtherWindow)
{
    OffscreenPort other(1024, 768);
    const std::vector<uint8_t> before = other.Copy();
    Type(VK_ESCAPE);
    surface_lighting_dialog();
    EXPECT_EQ(other.Copy(), before);
}

TEST_F(LightDialogs, LeaveNoReliefWhenTheyAreCancelled)
{
    Type(VK_ESCAPE);
    surface_lighting_dialog();
    EXPECT_FALSE(database_ref_is_valid(document->depth_plane));
    EXPECT_FALSE(document->impasto_display);
}

} // namespace
