#include "tavolin/brushes/variant_fields.h"
#include "tavolin/brushes/variant_texts.h"
#include "tavolin/brushes/variant_xml.h"

#include <sstream>

namespace
{

std::string definition(const BrushVariant& variant)
{
    std::ostringstream out;
    write_brush_variant_xml(out, variant);
    return out.str();
}

bool read(const std::string& text, BrushVariant& variant)
{
    std::istringstream in(text);
    return read_brush_variant_xml(variant, in, L"test");
}

std::string replaced(std::string text, const std::string& from, const std::string& to)
{
    const size_t at = text.find(from);
    EXPECT_NE(at, std::string::npos) << from;
    return at == std::string::npos ? text : text.replace(at, from.size(), to);
}

BrushVariant sample()
{
    BrushVariant variant;
    variant.variant_name = "Fusain \"doux\" & é";
    variant.radius = 20;
    variant.dab_type = DabType::Flat;
    variant.pen_type = PaintMethod::GrainPenOpacity;
    variant.behavior_flags = BehaviorFlags::Grain | BehaviorFlags::MultiColorBrush | BehaviorFlags::TwoDimensionalWell;
    variant.base_angle = 1.5707964f;
    variant.spread = 0.0175f;
    variant.min_flow = 0.125f;
    variant.oil_subtractive = true;
    variant.foreground_color = 0x102030;
    return variant;
}

} // namespace

TEST(BrushDefinition, GivesBackTheVariant)
{
    const std::string text = definition(sample());
    EXPECT_NE(text.find("base-angle=\"90.0\""), std::string::npos);
    EXPECT_NE(text.find("behavior-flags=\"Grain|MultiColorBrush|TwoDimensionalWell\""), std::string::npos);
    EXPECT_NE(text.find("substitution-table=\"-1\""), std::string::npos);

    BrushVariant back;
    ASSERT_TRUE(read(text, back));
    EXPECT_NEAR(back.radius, 20, 0.0002);
    back.radius = 20;
    EXPECT_FALSE(variant_differs(back, sample()));
    EXPECT_EQ(definition(back), text);
}

TEST(BrushDefinition, MayLackWhatOlderProgramsDidNotWrite)
{
    const std::string text = definition(sample());
    BrushVariant back;
    ASSERT_TRUE(read(replaced(text, "oil-load=\"0.0\"", ""), back));
    EXPECT_FLOAT_EQ(back.oil_load, 0.35f);
    EXPECT_FALSE(read(replaced(text, "version-number=\"10\"", ""), back));

    ASSERT_TRUE(read(replaced(text, "version-number=\"10\"", "version-number=\"7\""), back));
    EXPECT_EQ(back.angle_animator, ExpressionSource::Bearing);
    ASSERT_TRUE(read(replaced(text, "min-radius-fraction=\"", "min-radius-fraction=\"7"), back));
    EXPECT_EQ(back.min_radius_fraction, 1) << "no dab is larger than the brush";
}

TEST(BrushDefinition, ThatIsDamagedChangesNothing)
{
    const std::string text = definition(sample());
    const std::pair<const char*, const char*> damages[] = {
        {"radius=\"20.0\"", "radius=\"1.5.2\""},
        {"radius=\"20.0\"", "radius=\" 20\""},
        {"wet=\"False\"", "wet=\"false\""},
        {"(16,32,48)", "(16,32,480)"},
        {"pen-type=\"Plugin--95\"", "pen-type=\"Plugin-101\""},
        {"</daubery-brush-definition>", ""},
        {"daubery-brush-definition", "something-else"},
    };
    for (const auto& [from, to] : damages) {
        BrushVariant variant;
        variant.radius = 3;
        EXPECT_FALSE(read(replaced(text, from, to), variant)) << to;
        EXPECT_EQ(variant.radius, 3);
    }
}

TEST(BrushDefinition, KeepsWhatFollowsAnUnknownSection)
{
    const std::string text = replaced(definition(sample()), "\t<brush-type-parameters",
                                      "\t<later-parameters><more/></later-parameters>\n\t<brush-type-parameters");
    BrushVariant back;
    ASSERT_TRUE(read(text, back));
    EXPECT_EQ(back.dab_type, DabType::Flat);
}

TEST(VariantTexts, ReadFlagsUpToTheFirstMistake)
{
    uint32_t value = 0;
    EXPECT_EQ(parse_flags(clone_flag_names, "Clone4PtTiling|", value), FlagsError::None);
    EXPECT_EQ(value, 4u);
    EXPECT_EQ(parse_flags(clone_flag_names, "Clone4PtTiling Other", value), FlagsError::TextBehind);
    EXPECT_EQ(parse_flags(clone_flag_names, "Other|Clone4PtTiling", value), FlagsError::UnknownName);
    EXPECT_EQ(value, 4u);
}

TEST(BrushVariant, DiffersOnlyInWhatAPainterCanSee)
{
    BrushVariant variant;
    variant.radius = 10;
    BrushVariant other = variant;
    other.identifier = "spray";
    other.private_data[0] = 1;
    other.opacity = 0.000005f;
    EXPECT_FALSE(variant_differs(variant, other));

    other.opacity = 0.00002f;
    EXPECT_TRUE(variant_differs(variant, other));
}
