#include "tavolin/effects/vintrel/vintrel_apply.h"
#include "tavolin/effects/vintrel/vintrel_history.h"
#include "tavolin/effects/vintrel/vintrel_program.h"

#include "tests/tavolin/document/document_fixture.h"

#include "riplib/picture_database.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/effects/fade.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"

#include "platform/drawing/graphics.h"

#include <map>
#include <sstream>
#include <string>

namespace
{

constexpr int first = int(VintrelType::FirstChannel), second = int(VintrelType::SecondChannel);

// Programs are written as words; words that stand for no token are variables.
VintrelTokens tokens_of(const std::string& program)
{
    static const std::map<std::string, VintrelToken> words = {{"Ared", {VintrelType(first)}},
                                                              {"Agreen", {VintrelType(first + 1)}},
                                                              {"Ablue", {VintrelType(first + 2)}},
                                                              {"Aclear", {VintrelType(first + 3)}},
                                                              {"Ahue", {VintrelType(first + 7)}},
                                                              {"Bred", {VintrelType(second)}},
                                                              {"Bgreen", {VintrelType(second + 1)}},
                                                              {"=", {VintrelType::Assign}},
                                                              {"+", {VintrelType::Add}},
                                                              {"-", {VintrelType::Subtract}},
                                                              {"*", {VintrelType::Multiply}},
                                                              {"/", {VintrelType::Divide}},
                                                              {"+=", {VintrelType::AssignSum}},
                                                              {"/=", {VintrelType::AssignQuotient}},
                                                              {";", {VintrelType::Semicolon}},
                                                              {",", {VintrelType::Comma}},
                                                              {"(", {VintrelType::Open}},
                                                              {")", {VintrelType::Close}},
                                                              {"across", {VintrelType::Across}},
                                                              {"random", {VintrelType::RandomPixels}},
                                                              {"columns", {VintrelType::RandomColumns}},
                                                              {"min", {VintrelType::Min}},
                                                              {"mix", {VintrelType::Mix}},
                                                              {"power", {VintrelType::Power}},
                                                              {"log", {VintrelType::Logarithm}},
                                                              {"exp", {VintrelType::Exponential}},
                                                              {"sqrt", {VintrelType::SquareRoot}},
                                                              {"wave", {VintrelType::Wave}},
                                                              {"angle", {VintrelType::Angle}},
                                                              {"step", {VintrelType::Step}},
                                                              {"clamp", {VintrelType::Clamp}},
                                                              {"abs", {VintrelType::Absolute}},
                                                              {"fraction", {VintrelType::Fraction}},
                                                              {"resample", {VintrelType::Resample}},
                                                              {"swap", {VintrelType::Swap}}};
    VintrelTokens tokens;
    std::istringstream stream(program);
    for (std::string word; stream >> word;) {
        if (const auto found = words.find(word); found != words.end())
            tokens.push_back(found->second);
        else if (std::isdigit(word[0]) || (word[0] == '-' && word.size() > 1))
            tokens.push_back({VintrelType::Number, int16_t(std::stod(word) * 4096)});
        else
            tokens.push_back({VintrelType::Variable});
        tokens.back().name = word;
    }
    return tokens;
}

std::vector<int> messages_of(const std::string& program)
{
    std::vector<int> texts;
    for (const VintrelMessage& message : vintrel_compile(tokens_of(program)).messages)
        texts.push_back(message.text);
    return texts;
}

// A row of pixels after a program; a second picture of green.
std::vector<uint32_t> run_on(const std::string& program, std::vector<uint32_t> row)
{
    const VintrelCompilation compiled = vintrel_compile(tokens_of(program));
    EXPECT_TRUE(compiled.can_run && compiled.messages.empty()) << program;
    EXPECT_EQ(vintrel_obstacle(compiled.program, true), 0) << program;
    std::vector<uint32_t> below(row.size(), 0x00FF00);
    VintrelRunner(compiled.program, {0, 0, 1, int16_t(row.size())}, {0, 0}, 1).Run(0, row, below);
    return row;
}

int red_after(const std::string& program, uint32_t pixel = 0x102030)
{
    return int(run_on(program, {pixel, pixel})[0] >> 16 & 0xFF);
}

struct Vintrel : DocumentTest {
    bool Run(const std::string& program)
    {
        const auto targets = VintrelTargets::Find();
        return targets && run_vintrel(vintrel_compile(tokens_of(program)).program, *targets, 7);
    }
    uint32_t ColourAt(int v, int h) const { return document->pixels->GetPixel(v, h) & 0xFFFFFF; }
    ShownPixels view{*document};
};

} // namespace

TEST(VintrelPrograms, BecomeInstructionsInTheOrderOfTheirOperators)
{
    const VintrelProgram scaled = vintrel_compile(tokens_of("Ared = Bgreen * 2")).program;
    ASSERT_EQ(scaled.size(), 2u);
    EXPECT_EQ(scaled[0].operation, VintrelOperator::Multiply);
    EXPECT_EQ(scaled[0].operands[0].flags, VintrelOperand::of_second);
    EXPECT_EQ(scaled[1].operation, VintrelOperator::Assign);
    EXPECT_EQ(scaled[1].operands[0], scaled[0].destination);
    EXPECT_EQ(scaled[1].destination.flags, VintrelOperand::of_first);

    const VintrelProgram chain = vintrel_compile(tokens_of("x = y = 1")).program;
    ASSERT_EQ(chain.size(), 2u);
    EXPECT_EQ(chain[0].destination, chain[1].destination) << "both go to x";
    EXPECT_EQ(vintrel_compile(tokens_of("x += 1")).program.size(), 2u);
    EXPECT_TRUE(vintrel_compile({}).program.empty());
}

TEST(VintrelPrograms, TellWhatIsWrongWithThem)
{
    const struct {
        const char* program;
        std::vector<int> messages;
        bool can_run;
    } cases[] = {{"Ared =", {5}, true},
                 {"Ared +", {6}, true},
                 {"Ared +=", {7}, true},
                 {"Ared = min ( Ablue )", {10}, false},
                 {"Ared = ( Ablue Ared )", {12}, true},
                 {"Ared = Ablue )", {11}, false},
                 {"Ared , Ablue", {11}, false},
                 {"Ared = ( Ablue", {33}, true}};
    for (const auto& each : cases) {
        EXPECT_EQ(messages_of(each.program), each.messages) << each.program;
        EXPECT_EQ(vintrel_compile(tokens_of(each.program)).can_run, each.can_run) << each.program;
    }
    std::string long_program = "x = 1", deep_program = "x = ";
    for (int i = 0; i < 70; ++i) {
        long_program += " ; x = 1";
        deep_program += "( ";
    }
    for (const std::string& program : {long_program, deep_program}) {
        EXPECT_EQ(messages_of(program), std::vector{8});
        EXPECT_FALSE(vintrel_compile(tokens_of(program)).can_run);
    }
    EXPECT_EQ(vintrel_obstacle(vintrel_compile(tokens_of("Ared = Bred")).program, false), 13);
    EXPECT_EQ(vintrel_obstacle(vintrel_compile(tokens_of("Ared = x ; x = 1")).program, true), 14);
    EXPECT_EQ(vintrel_obstacle(vintrel_compile(tokens_of("Ared + 0.1")).program, true), 34);
    EXPECT_EQ(vintrel_obstacle(vintrel_compile(tokens_of("Bred = 0")).program, true), 0);
}

TEST(VintrelPrograms, ComputeWithFixedPointValues)
{
    const struct {
        const char* program;
        int red;
    } cases[] = {{"Ared = Agreen", 0x20},
                 {"Ared = Agreen + Ablue * 2", 0x80},
                 {"Ared = ( Agreen + Ablue ) * 2", 0xA0},
                 {"Ared = 3 - 7", 0},
                 {"Ared = 1 / 0", 255},
                 {"Ared = ( 0 - 1 ) / 0", 0},
                 {"Ared = 7 * 7 - 7", 255},
                 {"Ared = mix ( 1 , 0 , 0.25 )", 64},
                 {"Ared = min ( Agreen , Ablue )", 0x20},
                 {"Ared = power ( 0.5 , 2 )", 64},
                 {"Ared = power ( 0 - 1 , 0.5 )", 0},
                 {"Ared = abs ( log ( exp ( 0 - 0.5 ) ) )", 128},
                 {"Ared = sqrt ( 0.25 )", 128},
                 {"Ared = wave ( 0.25 )", 255},
                 {"Ared = angle ( 0 - 1 , 0 )", 191},
                 {"Ared = step ( Agreen , Ablue )", 0},
                 {"Ared = clamp ( 3 ) / 2", 128},
                 {"Ared = fraction ( 0 - 0.25 )", 191},
                 {"x = Agreen ; x += Ablue ; Ared = x", 0x50},
                 {"x = 1 ; x /= 4 ; Ared = x", 64},
                 {"Ared = Bgreen", 255}};
    for (const auto& each : cases)
        EXPECT_EQ(red_after(each.program), each.red) << each.program;
    EXPECT_EQ(run_on("swap ( Ared , Ablue )", {0x102030})[0], 0x302010u);
}

TEST(VintrelPrograms, TakeChannelsFromOtherPlacesOfTheRow)
{
    std::vector<uint32_t> row(8);
    for (size_t i = 0; i < row.size(); ++i)
        row[i] = uint32_t(i * 30) << 16;
    EXPECT_EQ(run_on("Ared = resample ( Ared , across )", row), row);
    const std::vector<uint32_t> mirrored = run_on("Ared = resample ( Ared , 1 - across )", row);
    EXPECT_NEAR(int(mirrored[1] >> 16), 6 * 30, 1);
    const std::vector<uint32_t> halved = run_on("Ared = resample ( Ared , across * 2 )", row);
    EXPECT_NEAR(int(halved[1] >> 16), 75, 1) << "the mean of two pixels";
    run_on("Ared = resample ( Ared , random )", {0xFF0000});
}

TEST(VintrelPrograms, ReadAndWriteTheirStoredForm)
{
    VintrelTokens program = vintrel_palette(3);
    program.push_back({VintrelType::Variable, 0, 4, false, "\xC3\xA4"});
    std::vector<uint8_t> stored = store_vintrel_tokens(program);
    ASSERT_EQ(stored.size(), 2 + program.size() * 46);
    EXPECT_EQ(stored[1], program.size());
    EXPECT_EQ(stored[2 + 46 + 12], 0x10) << "1 is 4096, high byte first";
    EXPECT_TRUE(is_same_vintrel(*read_vintrel_tokens(stored), program));
    stored[2 + 14] = 200; // a name longer than its field
    EXPECT_FALSE(read_vintrel_tokens(stored));
    stored[2 + 14] = 1;
    stored.pop_back();
    EXPECT_FALSE(read_vintrel_tokens(stored));
}

TEST(VintrelHistory, GoesBackThroughProgramsAndRoundAgain)
{
    VintrelHistory history;
    VintrelTokens shown;
    EXPECT_FALSE(history.StepBack(shown));
    const std::vector<VintrelTokens> programs = {tokens_of("p = 1"), tokens_of("q = 1"), tokens_of("r = 1")};
    for (const VintrelTokens& program : programs)
        history.Remember(program);
    history.Remember(programs.back());
    history.StartAtNewest();
    for (const VintrelTokens& expected : {programs[2], programs[1], programs[0], VintrelTokens(), programs[2]}) {
        EXPECT_TRUE(history.StepBack(shown));
        EXPECT_TRUE(is_same_vintrel(shown, expected));
    }
}

TEST_F(Vintrel, ChangesWhatIsSelectedInOneStep)
{
    fill(*document, {0, 0, 400, 600}, 0x102030);
    select_shape(document.get(), Path().Ellipse({20, 20, 300, 300}), SelectionMode::Replace);
    EXPECT_TRUE(Run("Ared = Ablue"));
    EXPECT_EQ(ColourAt(170, 170), 0x302030u);
    EXPECT_EQ(ColourAt(21, 21), 0x102030u);
    EXPECT_FALSE(Run("x = Ablue")) << "changes nothing, and leaves no step";
    undo_last(false);
    EXPECT_EQ(ColourAt(170, 170), 0x102030u);
}

TEST_F(Vintrel, ReachesTheCanvasUnderALayer)
{
    fill(*document, {0, 0, 400, 600}, 0x102030);
    layer* const above = add_layer({50, 60, 150, 160}, 0x00405060);
    fill(*above, {70, 80, 80, 90}, 0xFF123456);
    set_current_layer(document.get(), above);
    const auto layer_pixel = [&](int v, int h) {
        return above->pixels->GetPixel(v - above->origin_v, h - above->origin_h);
    };
    EXPECT_TRUE(Run("swap ( Ared , Bred )"));
    EXPECT_EQ(layer_pixel(100, 100), 0x00105060u);
    EXPECT_EQ(ColourAt(100, 100), 0x402030u);
    EXPECT_EQ(ColourAt(100, 200), 0x102030u);
    undo_last(false);
    EXPECT_EQ(layer_pixel(100, 100), 0x00405060u);
    EXPECT_EQ(ColourAt(100, 100), 0x102030u);
    redo_last();
    EXPECT_EQ(ColourAt(100, 100), 0x402030u);
    undo_last(false);
    EXPECT_TRUE(Run("Aclear = 0"));
    EXPECT_EQ(layer_pixel(75, 85), 0x00FFFFFFu) << "clear pixels had no colour";
}

TEST_F(Vintrel, TakesAllPaintAwayAndChangesWhatLiesUnderAClearLayer)
{
    layer* const above = add_layer({50, 60, 150, 160}, 0x00405060);
    set_current_layer(document.get(), above);
    EXPECT_TRUE(Run("Aclear = 1"));
    EXPECT_EQ(above->pixels->GetPixel(100 - above->origin_v, 100 - above->origin_h) >> 24, 255u);
    EXPECT_FALSE(Run("Ared = 0")) << "a clear layer has no red";
    EXPECT_TRUE(Run("Bred = 0"));
    EXPECT_EQ(ColourAt(100, 100), 0x00FFFFu);
    EXPECT_FALSE(can_fade()) << "which knows the layer only";
}
