#include "tavolin/engine/clone_points.h"
#include "tavolin/upcalls/scripted_work.h"

#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/variant_script.h"
#include "tavolin/colour/colour_return.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/mixer_pickup.h"
#include "tavolin/colour/paper_colour.h"
#include "tavolin/colour/told_profiles.h"
#include "tavolin/document/canvas.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/materials/item_bodies.h"
#include "tavolin/materials/kept_materials.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/nozzle_script.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/paper_script.h"
#include "tavolin/materials/paper_settings.h"
#include "tavolin/materials/path_library_script.h"
#include "tavolin/materials/pattern_script.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/lent_brush_tool.h"

#include <algorithm>
#include <span>
#include <utility>

namespace
{

void record_brush()
{
    record_current_variant();
}

// What is cloned from. A pattern becomes the source when it is played, so only one that is the source is told.
void record_cloned_picture()
{
    if (!clone_points().clone_source)
        return;
    if (clone_points().clone_source != get_current_pattern())
        return record_clone_source();
    record_whole_pattern();
}

void record_nozzle()
{
    record_nozzle_change();
    record_nozzle_scale();
    if (current_nozzle_picture())
        commit_brush_control(find_brush_control("use_brush_grid"));
}

using Recorder = void (*)();

// What brushes paint with.
constexpr Recorder materials[] = {record_brush,         record_whole_paper,    record_current_gradation,
                                  record_current_weave, record_cloned_picture, record_nozzle,
                                  record_layer_options};
constexpr Recorder others[] = {record_path_library_change, record_portfolio_change, record_current_tool,
                               note_selected_points,       tell_new_paper_color,    tell_colour_settings};

void record_all(std::span<const Recorder> parts)
{
    for (const Recorder record : parts)
        record();
}

// --- Recordings give the painter's materials back when they end. These are kept as a script, too.

struct Libraries {
    std::wstring portfolio;
    std::string selections;
};

struct PaintersState {
    BrushName brush;
    BrushVariant variant; // to the last digit
    std::unique_ptr<ScriptSession> materials;
    std::optional<PaperTexture> paper; // of a document, which no library has
    bool had_nozzle = false;
    LibraryItemPlace nozzle_place;
    ItemBody nozzle; // likewise
    Fixed nozzle_scale = 0;
    std::string gradient; // in the library, and
    Gradation gradation;  // what the painter made of it
    KeptPattern pattern;
    const canvas* document = nullptr;
    ClonePointState cloning;
    bool traces = false; // the clone source
    MixerPaint mixer;
    PaintColour main, additional;
    FillSource fill = FillSource::Colour;
    ToolKind tool = ToolKind::Brush;
    Libraries libraries;
    bool comes_back = false; // at the moment
};

PaintersState& painters_state()
{
    static PaintersState state;
    return state;
}

std::wstring portfolio_path()
{
    const std::shared_ptr<AttrLibrary> library = portfolio_library();
    return library ? library->GetPath() : std::wstring();
}

void keep_painters_state(PlaybackMode)
{
    PaintersState& state = painters_state();
    if (state.comes_back)
        return;
    state.materials = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    state.brush = current_brush();
    state.variant = current_variant();
    state.pattern = pattern_in_use();
    state.document = current_document();
    state.cloning = clone_points();
    state.traces = tracing_paper_shown();
    state.mixer = mixer_paint();
    state.main = current_colors().main;
    state.additional = current_colors().additional;
    state.fill = fill_source();
    state.tool = current_tool_kind();
    state.paper = get_current_paper().not_listed;
    keep_grain_states();
    state.had_nozzle = current_nozzle_picture();
    state.nozzle_place = current_nozzle_place();
    state.nozzle = unlisted_nozzle();
    state.nozzle_scale = get_nozzle_scale();
    state.gradient = current_gradation_name();
    state.gradation = current_gradation();
    state.libraries = {portfolio_path(), path_library_name()};
    const RecordInto only(*state.materials);
    record_all(materials);
    record_current_colors();
}

// Scripts may have opened others.
void bring_back_libraries(const Libraries& kept)
{
    if (kept.portfolio != portfolio_path() && use_portfolio_library(kept.portfolio))
        reload_image_list();
    if (kept.selections != path_library_name())
        use_path_library(kept.selections);
}

// The materials have them as red, green and blue, which tell no hue of greys.
void bring_back_colours(const PaintColour& main, const PaintColour& additional)
{
    const ColourReturn no_choice;
    current_colors().main = main;
    current_colors().additional = additional;
    hand_colors_to_brush();
}

// What the painting is cloned from that the script has made and left in front: that stays. Null: there is none.
canvas* source_of_new_painting(const PaintersState& state)
{
    const canvas* const painting = current_document();
    const std::vector<canvas*>& open = open_documents();
    const auto source =
        std::ranges::find_if(open, [](const canvas* one) { return one == clone_points().clone_source; });
    const bool is_its_own = painting && painting != state.document && source != open.end() && *source != painting &&
                            (*source)->width == painting->width && (*source)->height == painting->height;
    return is_its_own ? *source : nullptr;
}

void bring_back_cloning(const PaintersState& state)
{
    if (!state.cloning.clone_source) {
        forget_clone_source(clone_points().clone_source);
        rebuild_window_menu();
    }
    if (clone_points().clone_source == state.cloning.clone_source)
        clone_points() = state.cloning;
    show_tracing_paper(state.traces && current_document() == state.document);
}

void bring_back_painters_state(bool was_recording)
{
    PaintersState& state = painters_state();
    if (state.comes_back || !state.materials)
        return;
    const std::unique_ptr<ScriptSession> kept = std::move(state.materials);
    const Libraries libraries = std::exchange(state.libraries, {});
    const KeptPattern pattern = std::exchange(state.pattern, {}); // whose library is not held any longer
    const LibraryItemPlace nozzle_place = std::exchange(state.nozzle_place, {});
    const ItemBody nozzle = std::exchange(state.nozzle, {});
    session_finish(*kept);
    if (!was_recording)
        return;
    canvas* const source = source_of_new_painting(state);
    const bool traces = tracing_paper_shown();
    state.comes_back = true;
    lend_brush_tool(); // others have brushes of their own, or follow the colors
    bring_back_libraries(libraries);
    bring_back_pattern(pattern);
    if (nozzle_place != current_nozzle_place())
        select_nozzle_entry(nozzle_place);
    if (state.paper)
        select_paper(*state.paper); // its settings follow
    play_script_now(session_reopen(*kept), PlaybackMode::Look);
    bring_back_grain_states();            // of the other papers
    bring_back_pattern_settings(pattern); // where it is cloned from, it was loaded once more
    if (current_brush() == state.brush)
        current_variant() = state.variant;
    if (!state.had_nozzle)
        forget_nozzle();
    if (use_unlisted_nozzle(nozzle)) {
        set_nozzle_scale(state.nozzle_scale);
        record_nozzle();
    }
    if (!state.gradient.empty())
        select_gradation_by_name(state.gradient);
    set_current_gradation(state.gradation);
    record_current_gradation();
    state.comes_back = false;
    give_back_tool(state.tool);
    if (source) {
        reset_clone_point_state();
        choose_clone_source(*source);
        show_tracing_paper(traces);
    } else {
        bring_back_cloning(state);
    }
    set_fill_source(state.fill);
    bring_back_colours(state.main, state.additional);
    set_mixer_paint(state.mixer); // last: colours wash the brush
}

const PlaybackWatcher watcher(keep_painters_state, bring_back_painters_state);

} // namespace

void record_opening_state()
{
    record_all(materials);
    record_all(others);
}
