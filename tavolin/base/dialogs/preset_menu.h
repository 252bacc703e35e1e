#pragma once

#include "tavolin/base/binding/preset_file.h"
#include "tavolin/base/dialogs/popup_control.h"

#include <functional>
#include <string>

// The presets of a dialog's fields as a pop-up: their names, and behind them the commands that keep the present values
// under a new name and forget the chosen preset. What is kept stays when the dialog is cancelled.
//
//     PresetMenu presets(dialog, preset_item, "New Document", {[&] { return values(); }, [&](auto& kept) { show(kept);
//     }}); … if (item == preset_item)
//         presets.TrackClick();
//     else if (item is a field)
//         presets.ValuesChanged();
class PresetMenu
{
public:
    using Values = DataBinding::PresetFile::Values;
    struct Fields {
        std::function<Values()> read;
        std::function<void(const Values& values)> show; // a value may be missing
    };

    PresetMenu(DialogPtr dialog, int16_t item, const std::string& group, Fields fields);
    ~PresetMenu();
    PresetMenu(const PresetMenu&) = delete;
    PresetMenu& operator=(const PresetMenu&) = delete;

    void TrackClick();
    void ValuesChanged(); // by hand: they are no preset any more

private:
    void Build(const std::wstring& chosen); // empty: none
    void Keep();
    void Forget();

    DataBinding::PresetFile& m_file;
    const Fields m_fields;
    std::vector<std::wstring> m_names;
    const MenuHandle m_menu;
    int16_t m_choice = 1; // the line that stands for no preset
    PopupControl m_popup;
};

// A number among them.
double preset_number(const PresetMenu::Values& values, const char* name, double otherwise);
