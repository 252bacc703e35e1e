#include "bristlon/host/brush_variant.h"

TEST(BrushVariant, DiffersOnlyInWhatAPainterCanSee)
{
    BrushVariant variant;
    variant.radius = 10;
    BrushVariant other = variant;
    other.identifier = "spray";
    other.private_data[0] = 1;
    other.opacity = 0.000005f;
    EXPECT_FALSE(variant.Differs(other));

    other.opacity = 0.00002f;
    EXPECT_TRUE(variant.Differs(other));
}
