#include <gtest/gtest.h>

#include "tavolin/colour/cmyk_converter.h"
#include "tavolin/colour/told_profiles.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/colour/exchanged_profile.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

namespace
{

constexpr uint32_t red = 0x00FF0000, blue = 0x000000FF;

struct DocumentColours : DocumentTest {
    uint32_t OnScreen(uint32_t pixel)
    {
        translate_for_screen(*document, {&pixel, 1});
        return pixel;
    }
    CMDocument& colours = colours_of(*document);
};

std::vector<uint8_t> renamed_exchanged_profile()
{
    std::vector<uint8_t> profile = exchanged_profile();
    constexpr uint8_t usual_name[] = {'s', 0, 'R', 0, 'G', 0, 'B'};
    std::ranges::search(profile, usual_name).front() = 'x';
    return profile;
}

} // namespace

TEST_F(DocumentColours, ShowPixelsAsTheyStandWhenTheScreenHasTheSameColours)
{
    EXPECT_EQ(colours.GetDisplayTransform(screen_profile_of(*document)), nullptr);
    EXPECT_EQ(OnScreen(0x80123456), 0x80123456u);
}

TEST_F(DocumentColours, FollowTheProfileUntilManagingEnds)
{
    ASSERT_TRUE(colours.OpenProfileFromMemory(exchanged_profile()));
    EXPECT_EQ(OnScreen(red), blue);
    colours.SetUntagged(true);
    EXPECT_EQ(OnScreen(red), red);
    colours.SetUntagged(false);
    colours.SetManaged(false);
    EXPECT_EQ(OnScreen(red), red);
}

TEST_F(DocumentColours, AreDullerWhenPrintingIsProofed)
{
    colours.SetManaged(false);
    colours.SetProofing(true);
    EXPECT_TRUE(colours.IsManaged());
    EXPECT_LT(OnScreen(blue) & 0xFF, 200u);
    EXPECT_EQ(OnScreen(white), white);
    colours.SetManaged(false);
    EXPECT_FALSE(colours.IsProofing());
}

TEST_F(DocumentColours, AreConvertedByScriptsToo)
{
    session_init();
    const layer* const painted = add_layer({0, 0, 20, 20}, red);
    const auto colour = [painted] { return painted->pixels->GetPixel(5 - painted->origin_v, 5 - painted->origin_h); };
    const auto exchanged = std::make_shared<CMProfile>();
    ASSERT_TRUE(exchanged->OpenFromMemory(exchanged_profile()));
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    ASSERT_TRUE(convert_to_told_profile(*document, exchanged, 0, ConvertedLayers::Kept));
    recorded->live = false;
    session_finish(*recorded);
    undo_last(false);
    ASSERT_EQ(colour(), red);
    play_script_now(session_reopen(*recorded), PlaybackMode::Script);
    EXPECT_EQ(colour(), blue);
    EXPECT_EQ(OnScreen(colour()), red);
}

TEST_F(DocumentColours, LookTheSameAfterAConversion)
{
    layer* const painted = add_layer({0, 0, 20, 20}, red);
    const auto colour = [painted] { return painted->pixels->GetPixel(5 - painted->origin_v, 5 - painted->origin_h); };
    const auto exchanged = std::make_shared<CMProfile>();
    ASSERT_TRUE(exchanged->OpenFromMemory(exchanged_profile()));
    ASSERT_TRUE(convert_picture_to_profile(*document, exchanged));
    EXPECT_EQ(colour(), blue);
    EXPECT_EQ(OnScreen(colour()), red);
    EXPECT_EQ(document->pixels->GetPixel(100, 100), white);
    EXPECT_TRUE(document->modified);

    undo_last(false);
    EXPECT_EQ(colour(), red);
    EXPECT_EQ(OnScreen(colour()), red);
    redo_last();
    EXPECT_EQ(colour(), blue);
    EXPECT_EQ(OnScreen(colour()), red);

    EXPECT_FALSE(convert_picture_to_profile(*document, std::make_shared<CMProfile>()));
    painted->flags |= cruiser_flag::locked;
    EXPECT_FALSE(convert_picture_to_profile(*document, exchanged, 0, ConvertedLayers::Dropped));
    EXPECT_EQ(colour(), blue);
    painted->flags = 0;
    EXPECT_TRUE(convert_picture_to_profile(*document, exchanged, 0, ConvertedLayers::Dropped));
    EXPECT_TRUE(list_is_empty(&document->members));
}

TEST_F(DocumentColours, MeanOthersWithAnAssignedProfileUntilItIsUndone)
{
    const auto exchanged = std::make_shared<CMProfile>();
    ASSERT_TRUE(exchanged->OpenFromMemory(exchanged_profile()));
    assign_profile(*document, {.own = exchanged});
    EXPECT_EQ(OnScreen(red), blue);
    undo_last(false);
    EXPECT_EQ(OnScreen(red), red);
}

// Inks have been converted already; the document says to what.
TEST_F(DocumentColours, OfPicturesInInksAreThoseOfTheNewDocument)
{
    const std::vector<uint8_t> press = make_press_profile("Press");
    for (const std::vector<uint8_t>& profile : {press, {}}) {
        CMYKConverter inks;
        ASSERT_TRUE(inks.Prepare(colours, profile, L"Poster.tif", false));
        uint32_t pixels[] = {0, 0xFF0000FF};
        inks.Convert(pixels);
        EXPECT_EQ(pixels[0], white);
        EXPECT_LT(pixels[1], 0x404040u);
        EXPECT_FALSE(colours.IsUntagged());
        EXPECT_TRUE(colours.IsManaged());
    }
}

// A document opens whatever the profile in its file is like.
TEST_F(DocumentColours, TakeTheProfileOfAFileOrTheUsualOne)
{
    std::vector<uint8_t> damaged = exchanged_profile();
    std::fill(damaged.begin() + 128, damaged.end(), 0xFF);
    const std::vector<uint8_t> own = exchanged_profile();
    struct Case {
        std::vector<uint8_t> profile;
        bool interactive, managed, changed, takes_it;
    };
    for (const Case& file :
         {Case{own, false, true, false, true}, Case{own, true, true, false, true}, Case{{}, false, true, true, false},
          Case{{}, true, false, false, false}, Case{damaged, true, true, true, false},
          Case{{1, 2, 3}, true, true, true, false}, Case{make_press_profile("Press"), true, true, true, false}}) {
        CMDocument opened;
        opened.SetUntagged(file.profile.empty()); // as the file says
        ProfileResolveRequest request;
        request.profile = file.profile;
        request.interactive = file.interactive;
        EXPECT_TRUE(opened.ResolveProfileOnOpen(request));
        EXPECT_EQ(opened.IsManaged(), file.managed);
        EXPECT_EQ(opened.IsUntagged(), !file.managed);
        EXPECT_EQ(opened.WasChangedOnOpen(), file.changed);
        EXPECT_EQ(opened.GetProfile().GetBytes() == own, file.takes_it);
        EXPECT_TRUE(opened.GetProfile().IsOpen());
    }
}

// As long as the recording plays.
TEST_F(DocumentColours, OfNewPicturesAreThoseOfTheRecording)
{
    session_init();
    const std::vector<uint8_t> usual = CMDocument().GetProfile().GetBytes(), own = renamed_exchanged_profile();
    const uint32_t intent = get_cms_intent();
    ToldColourSettings& told = told_colour_settings();
    told.rgb = [&] {
        const auto profile = std::make_shared<CMProfile>();
        EXPECT_TRUE(profile->OpenFromMemory(own));
        return profile;
    }();
    told.intent = 1;
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    tell_colour_settings();
    recorded->live = false;
    session_finish(*recorded);
    told = {};
    ASSERT_EQ(CMDocument().GetProfile().GetBytes(), usual);

    ASSERT_TRUE(playback_start(session_reopen(*recorded), PlaybackMode::Script));
    while (!told.rgb && is_script_playing())
        playback_idle_step();
    EXPECT_EQ(CMDocument().GetProfile().GetBytes(), own);
    EXPECT_NE(get_cms_intent(), intent);
    playback_end(true);
    EXPECT_EQ(CMDocument().GetProfile().GetBytes(), usual);
    EXPECT_EQ(get_cms_intent(), intent);
}

// What the painter answered when he placed it has changed the document in a record of its own.
TEST_F(DocumentColours, AreNoQuestionWhenAScriptPlacesAPicture)
{
    const std::vector<uint8_t> own = renamed_exchanged_profile();
    const auto exchanged = std::make_shared<CMProfile>();
    ASSERT_TRUE(exchanged->OpenFromMemory(own));
    const auto place = [&](bool is_converted, bool is_untagged) {
        ProfileResolveRequest request;
        request.profile = own;
        request.target = document.get();
        request.interactive = false;
        CMDocument placed;
        EXPECT_TRUE(placed.ResolveProfileOnOpen(request));
        EXPECT_EQ(request.must_convert, is_converted);
        EXPECT_EQ(placed.IsUntagged(), is_untagged);
    };
    place(true, false);
    assign_profile(*document, {.own = exchanged});
    place(false, false);
    undo_last(false);
    assign_profile(*document, {.own = colours.ShareProfile(), .untagged = true});
    const size_t steps = document->history.undo.size();
    place(false, true);
    EXPECT_EQ(document->history.undo.size(), steps);

    session_init();
    ASSERT_TRUE(playback_start(script_of("convert_placed_colors checked"), PlaybackMode::Script));
    while (!placed_colours_are_converted() && is_script_playing())
        playback_idle_step();
    place(true, false);
    playback_end(true);
    place(false, true);
}
