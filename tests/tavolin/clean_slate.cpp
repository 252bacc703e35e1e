#include "bristlon/shared/random.h"
#include "platform/screen/answers.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/cloning/painting_styles.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/commands/shortcut_categories.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/selection/magic_wand.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/upcalls/current_tool.h"
#include "tests/tavolin/painting/painter.h"

#include <gtest/gtest.h>

// What every test finds, in whatever order they run.

namespace
{

// Nobody would answer an alert during the tests.
const AlertSilence silence;

struct CleanSlate : testing::EmptyTestEventListener {
    void OnTestProgramStart(const testing::UnitTest&) override
    {
        // Texts are read once; tests with program folders of their own would find none.
        StringTable::Instance();
        lookup_menu_label("MenuFile|Open");
        format_shortcut_text(0x6110);
        painting_styles();
        start_program_once();
    }

    // What painters chose last stays chosen, and what they have to be told waits until the program is idle.
    void OnTestStart(const testing::TestInfo&) override
    {
        set_alerts_silenced(true);
        clear_queued_answers();
        damaged_contents().clear();
        missing_libraries().clear();
        random_seed(1);
        new_tool(ToolKind::Brush);
        reset_colors();
        engine_state().captured_dab = {};
        change_text_style([](LetterStyle& style) { style = {}; });
        set_text_settings_for(TextPart::Fill);
        set_fill_source(FillSource::Colour);
        set_wand_options({});
    }
};

const bool is_listening = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new CleanSlate);
    return true;
}();

} // namespace
