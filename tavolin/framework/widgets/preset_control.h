#pragma once

#include "tavolin/framework/services/data_set.h"
#include "tavolin/framework/widgets/container.h"

#include <memory>
#include <string>
#include <vector>

namespace Framework
{

class Button;
class ComboBox;

// Named sets of the values that a group of elements shows: a list to choose one from, and buttons that keep the present
// values under a new name and forget the chosen one. The elements belong to the group by their "presetID". While a
// preset is chosen, a change of its values makes another one beside it, marked as changed, which goes with the next
// choice.
class PresetControl : public Container
{
public:
    explicit PresetControl(Object* parent);
    ~PresetControl() override;
    static PresetControl* Find(const std::string& id); // null: none

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    bool LayoutChildren() override;
    bool HasCaption() const override { return false; } // its label shows it

    void CollectPresetMembers(); // whenever an element joins the group
    void ApplySelection(const std::wstring& name);
    void AddPreset();
    void DeletePreset();
    bool IsNewPresetName(const std::wstring& name) const;

private:
    struct MemberListener;
    class ButtonResponder;

    void MakeParts();
    Button* MakeButton(const wchar_t* picture, const wchar_t* tip, void (PresetControl::*command)());
    void KeepChange();
    bool IsModified(const std::wstring& name) const;
    std::wstring StoredName(const std::wstring& shown) const; // of one that the program's texts name
    std::wstring ShownName() const;

    std::string m_id;
    std::wstring m_default_key, m_default_name;
    std::wstring m_caption;
    bool m_allows_custom = true;
    bool m_applying = false;
    DataSet m_set;
    std::vector<std::wstring> m_stored_names; // of the shown ones, in their order
    DataBinding::DataSource<std::wstring> m_new_name{"Add-Preset-Name", L""};
    std::vector<std::unique_ptr<MemberListener>> m_members;
    std::vector<std::unique_ptr<ButtonResponder>> m_responders;
    ComboBox* m_list = nullptr; // children
    Button* m_add = nullptr;
    Button* m_remove = nullptr;
};

} // namespace Framework
