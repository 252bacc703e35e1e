#pragma once

#include "tavolin/effects/effect_presets.h"

#include <cstdint>
#include <span>
#include <vector>

class EffectDialog;

// The presets of an effect as a pop-up in its dialog.
class PresetPopup
{
public:
    // `menu` is an empty one for their names.
    PresetPopup(EffectDialog& dialog, int16_t item, int16_t menu, OSType type);

    std::vector<uint8_t> NewChoice();           // its record, once after the painter has chosen another one
    void Save(std::span<const uint8_t> record); // under a name that the painter gives

private:
    void Show();

    EffectDialog& m_dialog;
    const int16_t m_item, m_menu;
    EffectPresets m_presets;
    std::vector<std::string> m_names;
    int16_t m_choice = 0, m_used_choice = 0;
};
