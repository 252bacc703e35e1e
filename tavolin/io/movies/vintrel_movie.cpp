#include "tavolin/io/movies/movie_commands.h"

#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/effects/vintrel/vintrel_commands.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/upcalls/interface_state.h"

namespace
{

// Another movie that goes on with the current one is the second picture.
canvas* second_movie(const canvas& document)
{
    picture* const source = clone_points().clone_source;
    if (!clone_source_is_movie() || !source || !source->is_canvas || source == &document)
        return nullptr;
    canvas* const found = static_cast<canvas*>(source);
    return found->frame_of ? found : nullptr;
}

std::optional<VintrelTargets> frames_at_hand()
{
    const movie* const shown = current_movie();
    if (!shown)
        return {};
    canvas& document = *shown->document;
    VintrelTargets frames = {EffectTarget(document, document, document.Whole()), {}};
    if (canvas* const second = second_movie(document))
        frames.second.emplace(*second, *second, second->Whole());
    return frames;
}

// One frame among others, in their progress.
class FrameSurface : public TargetSurface
{
public:
    FrameSurface(const EffectTarget& target, int frame, int count)
        : TargetSurface(target), m_frame(frame), m_count(count)
    {
    }
    bool Progress(float fraction) override
    {
        return !progress_update((float(m_frame) + fraction) / float(m_count), true);
    }

private:
    const int m_frame, m_count;
};

// Frames that were changed half go back to what is stored.
void take_back(const VintrelTargets& frames)
{
    for (canvas* const document : {&frames.first.Document(), frames.second ? &frames.second->Document() : nullptr})
        if (document)
            movie_show_frame(document->frame_of, document->frame_of->current_frame);
}

bool change_frame(const VintrelProgram& program, uint32_t noise, int frame, int count)
{
    const std::optional<VintrelTargets> frames = frames_at_hand();
    if (!frames)
        return false;
    const VintrelRunner runner(program, frames->first.Area(), frames->first.Origin(), noise);
    FrameSurface surface(frames->first, frame, count);
    if (vintrel_apply(runner, *frames, surface))
        return true;
    take_back(*frames);
    return false;
}

} // namespace

void vintrel_movie_command()
{
    constexpr int16_t progress_title = 922;
    const std::optional<VintrelChoice> choice = vintrel_dialog(frames_at_hand);
    const std::optional<VintrelTargets> frames = choice ? frames_at_hand() : std::nullopt;
    if (!frames)
        return;
    const bool has_second = frames->second.has_value();
    const auto program = compile_choice(*choice, has_second);
    movie* const shown = current_movie();
    if (!program || !movie_store_current_frame(shown))
        return;
    if (has_second && !movie_store_current_frame(frames->second->Document().frame_of))
        return;
    const ModalMenuBar menus;
    const int count = shown->FrameCount();
    const DocumentProgress progress(progress_title, count);
    change_movie_frames(*shown, has_second, [&](int frame) {
        return change_frame(*program, choice->noise + uint32_t(frame), frame, count);
    });
}
