#pragma once

#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/effects/effect_presets.h"

#include "platform/toolbox/lists.h"

#include <optional>
#include <string>
#include <vector>

// A dialog that lists what is kept under names: item 1 takes the chosen name, 3 deletes it after a question, 4 is the
// list.
class PresetChooser : public CDialogHandler
{
public:
    PresetChooser(EffectPresets& presets, int16_t dialog, int16_t question);
    ~PresetChooser() override;

    std::optional<std::string> Choose(); // nothing: none was chosen

private:
    enum Item : int16_t { kLoad = 1, kDelete = 3, kList = 4 };

    std::string Selected() const;
    void ShowButtons();
    void DeleteSelected();
    void DrawItem(int16_t item) override;
    Request ItemHit(int16_t item, const EventRecord& event) override;
    bool Accept() override;

    EffectPresets& m_presets;
    const int16_t m_question;
    const std::vector<std::string> m_names;
    ListHandle m_list = nullptr;
    std::string m_chosen;
    bool m_deletes = false;
};
