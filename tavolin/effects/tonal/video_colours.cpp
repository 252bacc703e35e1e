#include "tavolin/effects/tonal/video_colours.h"

#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/pixels/video_legal.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/scripts/settings_commands.h"

namespace
{

constexpr SettingsCommand record = {"enforce_video_legal", 66};
constexpr int16_t progress_title = 192;

int16_t last_system = int16_t(VideoSystem::Ntsc);

std::vector<ScriptSetting> settings_of(int16_t& system)
{
    return {short_setting("system", system, {1, 2})};
}

// The tables are there for as long as it lives.
class VideoLimits
{
public:
    VideoLimits() : m_ready(video_legal_alloc_tables())
    {
        if (!m_ready)
            show_alert_message(message_out_of_memory);
    }
    ~VideoLimits() { video_legal_free_tables(); }
    VideoLimits(const VideoLimits&) = delete;
    VideoLimits& operator=(const VideoLimits&) = delete;

    explicit operator bool() const { return m_ready; }

private:
    const bool m_ready;
};

EffectWork limit_to(const int16_t& system)
{
    return [&system](EffectSurface& surface) {
        video_legal_build_tables(system == int16_t(VideoSystem::Pal) ? VideoSystem::Pal : VideoSystem::Ntsc);
        return change_rows(surface, [](const EffectRow& row) {
            constexpr size_t part = 1024;
            std::array<uint32_t, part> limited;
            for (size_t at = 0; at < row.pixels.size(); at += part) {
                const std::span<uint32_t> pixels = row.pixels.subspan(at, std::min(part, row.pixels.size() - at));
                video_legal_limit_row(pixels.data(), limited.data(), int(pixels.size()));
                for (size_t i = 0; i < pixels.size(); ++i)
                    pixels[i] = (pixels[i] & 0xFF000000) | (limited[i] & 0xFFFFFF);
            }
        });
    };
}

void run_video_legal(int16_t system)
{
    last_system = system;
    const VideoLimits limits;
    if (limits && run_effect({record.opcode, progress_title}, limit_to(system)))
        record_settings(record, settings_of(system));
}

bool video_legal_script(const ScriptCall& call)
{
    int16_t system = last_system;
    return run_settings_command(call, record, video_legal_script, settings_of(system),
                                [&] { run_video_legal(system); });
}

const ScriptCommands commands = {video_legal_script};

bool ask_for_system(int16_t& system)
{
    constexpr int16_t dialog_id = 105, systems_menu = 96;
    enum Item : int16_t { kPreview = 3, kSystem = 5 };

    const VideoLimits limits;
    EffectDialog dialog(dialog_id, limit_to(system));
    if (!limits || !dialog.IsReady())
        return false;
    dialog.AddPreview(kPreview);
    dialog.AddPopup(kSystem, systems_menu, system);
    return dialog.Run();
}

} // namespace

void video_legal_colors_command()
{
    int16_t system = last_system == int16_t(VideoSystem::Pal) ? last_system : int16_t(VideoSystem::Ntsc);
    if (ask_for_system(system))
        run_video_legal(system);
}
