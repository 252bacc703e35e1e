#include "tavolin/effects/express_in_image.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/kept_materials.h"
#include "tavolin/materials/material_selectors.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>

namespace
{

constexpr SettingsCommand record = {"new_express_in_image", 148};
constexpr BareScriptCommand plain_record = {"express_in_image", 125, ScriptNeeds::Picture};
constexpr int16_t progress_title = 112;
constexpr Fixed one = 0x10000;

std::vector<ScriptSetting> settings_of(double& shift)
{
    return {double_setting("bias", shift, {0, 1})};
}

EffectWork colour_by(const double& shift)
{
    return [&shift](EffectSurface& surface) {
        const Fixed by = to_fixed(std::clamp(shift, 0.0, 1.0));
        return change_pixels(surface, [&ramp = current_gradation_ramp(), by](uint32_t pixel) {
            const int64_t weighed = green_of(pixel) * 59 + red_of(pixel) * 30 + blue_of(pixel) * 11;
            const auto light = Fixed(weighed * one / 25500);
            const Fixed place = by ? (light + by) & 0xFFFF : light;
            return (pixel & 0xFF000000) | ramp[size_t(place >> 4)];
        });
    };
}

void run_express_in_image(double shift)
{
    if (run_effect({record.opcode, progress_title}, colour_by(shift)))
        record_settings(record, settings_of(shift));
}

bool express_script(const ScriptCall& call)
{
    double shift = 0;
    return run_settings_command(call, record, express_script, settings_of(shift), [&] { run_express_in_image(shift); });
}

bool plain_script(const ScriptCall& call)
{
    return run_bare_script_command(call, plain_record, plain_script, [] {
        constexpr double none = 0;
        if (run_effect({plain_record.opcode, progress_title}, colour_by(none)))
            record_script_opcode(plain_record.opcode);
    });
}

const ScriptCommands commands = {express_script, plain_script};

} // namespace

void express_in_image_command()
{
    constexpr int16_t dialog_id = 38, shift_title = 101;
    enum Item : int16_t { kPreview = 3, kShift = 4, kGradient = 5 };

    static double last = 0;
    const FillMaterials before;
    double shift = last;
    Fixed shown = to_fixed(shift);
    EffectDialog dialog(dialog_id, colour_by(shift));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview);
    dialog.AddSlider(kShift, {0, one, one / 256}, shown, slider_text_percent, shift_title);
    dialog.AddPaletteItem(kGradient, make_gradient_selector());
    dialog.changed = [&] { shift = shown / double(one); };
    if (!dialog.Run())
        return before.BringBack();
    last = shift;
    run_express_in_image(shift);
}
