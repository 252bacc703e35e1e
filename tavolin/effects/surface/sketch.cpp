#include "tavolin/effects/surface/sketch.h"

#include "bristlon/shared/fixed_math.h"
#include "nxcore/memory/thread_errors.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/float_field.h"
#include "tavolin/effects/preset_popup.h"
#include "tavolin/effects/surroundings.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr SettingsCommand record = {"sketch", 326};
constexpr int16_t interface_texts = 400, progress_title = 159;
constexpr Fixed one = 0x10000;

struct SketchSetting {
    const char* keyword;
    float Sketch::*value;
    int16_t least, most;
    DialogSlider::ValueText text;
};
constexpr SketchSetting sketch_settings[] = {{"sensitivity", &Sketch::sensitivity, 1, 4, slider_text_2dp},
                                             {"smoothing", &Sketch::smoothing, 1, 6, slider_text_2dp},
                                             {"grain", &Sketch::grain, 0, 2, slider_text_2dp},
                                             {"threshold_high", &Sketch::high_threshold, 0, 1, slider_text_percent},
                                             {"threshold_low", &Sketch::low_threshold, 0, 1, slider_text_percent}};

std::vector<ScriptSetting> settings_of(Sketch& sketch)
{
    std::vector<ScriptSetting> settings;
    for (const SketchSetting& setting : sketch_settings)
        settings.push_back(
            single_setting(setting.keyword, sketch.*setting.value, {double(setting.least), double(setting.most)}));
    return settings;
}

// The paper breaks up all but the lightest marks.
void add_grain(FloatField& field, const EffectSurface& surface, float amount)
{
    constexpr float lightest = 0.9f, middle = 100;
    const Rect& area = field.Area();
    const Point origin = surface.Origin();
    ThreadErrors errors;
#pragma omp parallel for schedule(static)
    for (int v = area.top; v < area.bottom; ++v)
        errors.Try([&] {
            const std::span<float> row = field.Row(v);
            std::vector<uint8_t> grain(row.size(), uint8_t(middle));
            for_each_repeated_run(surface, v, area.left, field.Width(), [&](int line, int h, int before, int count) {
                get_document_grain_run(line + origin.v, h + origin.h, count, &grain[size_t(before)]);
            });
            for (size_t i = 0; i < row.size(); ++i)
                if (row[i] < lightest)
                    row[i] = std::clamp(row[i] + amount / 255 * (grain[i] - middle), 0.0f, 1.0f);
        });
    errors.Rethrow();
}

Sketch& last_sketch()
{
    static Sketch last;
    return last;
}

void run_sketch(Sketch sketch)
{
    last_sketch() = sketch;
    if (run_effect({record.opcode, progress_title, interface_texts}, draw_sketch(sketch)))
        record_settings(record, settings_of(sketch));
}

bool sketch_script_proc(const ScriptCall& call)
{
    Sketch sketch;
    return run_settings_command(call, record, sketch_script_proc, settings_of(sketch), [&] { run_sketch(sketch); });
}

const ScriptCommands commands = {sketch_script_proc};

// --- The dialog. Presets hold the settings one after the other.

class SketchDialog
{
public:
    explicit SketchDialog(Sketch& sketch) : m_sketch(sketch), m_dialog(dialog_id, draw_sketch(sketch))
    {
        if (!m_dialog.IsReady())
            return;
        constexpr int16_t first_title = 178;
        m_dialog.AddPreview(kPreview);
        m_dialog.counts_around = 20;
        TakeValues();
        for (size_t i = 0; i < m_values.size(); ++i) {
            const SketchSetting& setting = sketch_settings[i];
            m_dialog.AddSlider(int16_t(kFirstSlider + i), {setting.least * one, setting.most * one, one / 256},
                               m_values[i], setting.text, int16_t(first_title + i));
        }
        m_presets.emplace(m_dialog, kPresets, presets_menu, preset_type);
        m_dialog.AddButton(kSave, [this] { m_presets->Save(Record()); });
        m_dialog.changed = [this] { TakeChange(); };
    }

    bool Run() { return m_dialog.Run(); }

private:
    static constexpr int16_t dialog_id = 544, presets_menu = 534;
    static constexpr OSType preset_type = 'SKPS';
    enum Item : int16_t { kPreview = 3, kFirstSlider = 4, kPresets = 10, kSave = 11 };

    void TakeValues()
    {
        for (size_t i = 0; i < m_values.size(); ++i) {
            const SketchSetting& setting = sketch_settings[i];
            const float value = std::clamp(m_sketch.*setting.value, float(setting.least), float(setting.most));
            m_values[i] = nearest_fixed(value);
        }
    }

    void TakeChange()
    {
        if (const std::vector<uint8_t> preset = m_presets->NewChoice(); !preset.empty())
            Load(preset);
        for (size_t i = 0; i < m_values.size(); ++i)
            m_sketch.*sketch_settings[i].value = float(m_values[i]) / 65536;
    }

    void Load(std::span<const uint8_t> preset)
    {
        if (preset.size() < m_values.size() * sizeof(float))
            return;
        for (size_t i = 0; i < m_values.size(); ++i)
            if (const auto value = get_native<float>(preset, i * sizeof(float)); std::isfinite(value))
                m_sketch.*sketch_settings[i].value = value;
        TakeValues();
        m_dialog.RefreshItems();
    }

    std::vector<uint8_t> Record() const
    {
        std::vector<uint8_t> preset(m_values.size() * sizeof(float));
        for (size_t i = 0; i < m_values.size(); ++i)
            put_native(preset, i * sizeof(float), m_sketch.*sketch_settings[i].value);
        return preset;
    }

    Sketch& m_sketch;
    std::array<Fixed, std::size(sketch_settings)> m_values = {};
    EffectDialog m_dialog;
    std::optional<PresetPopup> m_presets;
};

} // namespace

EffectWork draw_sketch(const Sketch& sketch)
{
    return with_surroundings([&sketch](EffectSurface& surface) {
        constexpr int around = 64;
        FloatField field(surface, grey_on_white, around);
        field.Blur(sketch.smoothing);
        if (!surface.Progress(0.3f))
            return false;
        field.FindEdges(sketch.sensitivity);
        if (sketch.grain != 0)
            add_grain(field, surface, sketch.grain);
        field.FillSurrounded(1 - sketch.high_threshold, 1 - sketch.low_threshold);
        return change_rows(surface, [&field](const EffectRow& row) {
            const std::span<const float> values = field.Row(row.v, row.h);
            for (size_t i = 0; i < row.pixels.size(); ++i)
                row.pixels[i] = (row.pixels[i] & 0xFF000000) | uint32_t(values[i] * 255 + 0.5f) * 0x010101;
        });
    });
}

void sketch_command()
{
    Sketch sketch = last_sketch();
    if (SketchDialog(sketch).Run())
        run_sketch(sketch);
}
