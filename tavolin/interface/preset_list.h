#pragma once

#include "tavolin/interface/drop_down_list.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// Under which name to keep the present ones; one of `names` is replaced only once the painter agrees. Nothing:
// cancelled.
std::optional<std::string> ask_preset_name(const std::string& proposed,
                                           const std::function<std::vector<std::string>()>& names);

// A list of values that the painter keeps by name. It ends with what can be done with it: keep the present ones, and
// delete those that are chosen.
class PresetList : public CDropDownListControl
{
public:
    struct Presets {
        std::function<std::vector<std::string>()> names;
        std::function<std::string()> chosen; // empty: none
        std::function<void(const std::string&name)> apply, remove;
        std::function<bool(const std::string& name)> save; // false: it could not be written
    };
    // Its words stand in that category of the texts: "Presets", "Save", "Delete".
    PresetList(int16_t object_id, const wchar_t* texts, Presets presets);

protected:
    CellInfo CurrentCell() const override;
    std::vector<CellInfo> Cells() const override;
    void SelectionChanged(const CellInfo& cell) override;

private:
    std::wstring Text(const wchar_t* key) const;

    const wchar_t* const m_texts;
    const Presets m_presets;
};
