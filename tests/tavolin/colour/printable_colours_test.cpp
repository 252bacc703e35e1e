#include "tavolin/colour/printable_colours.h"

#include "platform/toolbox/resources.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/colour/current_colours.h"
#include "tests/tavolin/painting/painter.h"

namespace
{

// A green that no press reaches. What is printed of it would look darker still if it were converted again.
struct PrintableColoursOnly : Painter {
    PrintableColoursOnly()
    {
        set_resource_conversion({resource_type_table, resource_swap_callback}); // for the tables of the press
        set_main_and_additional_colors(green, red);
        set_printable_colors_only(true);
        cmyk_preview_color(&printed_green);
    }
    ~PrintableColoursOnly() override
    {
        set_printable_colors_only(false);
        set_resource_conversion({});
    }

    static constexpr uint32_t green = 0x00FF00, red = 0xFF0000;
    uint32_t printed_green = green;
};

} // namespace

TEST_F(PrintableColoursOnly, AreLaidByEveryBrush)
{
    ASSERT_NE(printed_green, green);
    for (const DabType type :
         {DabType::Circular, DabType::CamelHair, DabType::Flat, DabType::PaletteKnife, DabType::Rendered})
        for (const bool varies : {false, true}) {
            BrushVariant brush = PlainBrush();
            brush.dab_type = type;
            brush.radius = 20;
            brush.opacity = brush.oil_load = 1;
            brush.h_jitter = varies ? 0.001f : 0; // hardly
            Use(brush);
            Stroke({At(50, 100), At(100, 100), At(150, 100)});
            for (const int shift : {0, 8, 16})
                EXPECT_NEAR(int(Pixel(100, 100) >> shift & 0xFF), int(printed_green >> shift & 0xFF), 3)
                    << int(type) << varies;
        }
    Use(PlainBrush());
}

TEST_F(PrintableColoursOnly, GiveBackTheChosenOnes)
{
    EXPECT_EQ(current_colors().main.rgb, printed_green) << "for fills, texts and shapes";
    swap_colors();
    swap_colors();
    set_printable_colors_only(false);
    EXPECT_EQ(current_colors().main.rgb, green);
    EXPECT_EQ(current_colors().additional.rgb, red);
}
