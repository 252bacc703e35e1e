#pragma once

#include "tavolin/framework/data/formatter_object.h"
#include "tavolin/framework/services/data_set.h"
#include "tavolin/framework/widgets/hosted_control.h"

#include <memory>
#include <string>
#include <vector>

namespace Framework
{

class Label;

// The entries that a layout gives to a list: written out, those of a category of the string table, or those of a
// source.
std::vector<std::wstring> split_items(const std::string& text); // with ";", ":" or "," between them
std::vector<std::wstring> string_table_items(const std::wstring& category);

// One entry out of a list that drops down. Its source holds the entry's index, its text, or what the text means to the
// element's formatter.
class ComboBox : public HostedControl, public FormatterObject
{
public:
    using HostedControl::HostedControl;
    ~ComboBox() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    bool FitToContent(Utility::Bounds& place) override;
    Utility::Size GetCaptionExtent() override;
    int32_t GetNormalWidth() override;
    int32_t GetSmallWidth() override;
    int32_t GetNormalHeight() override;

    const std::vector<std::wstring>& Entries() const { return m_entries; }
    void RefillList();
    void SelectByText(const std::wstring& text); // none: no entry is chosen
    void SelectIndex(int index);                 // among all entries
    int GetSelectedIndex();                      // -1: none
    std::wstring GetSelectedText();

protected:
    Utility::Bounds GetControlRect() override;
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;
    bool HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    void LoadEntries(AttributeMap& attributes);
    void StoreSelection(int index);
    int DropHeight();

    std::vector<std::wstring> m_entries;
    std::vector<int> m_rows; // of the native list: entries by index; separators have none
    DataBinding::SourceBinding<std::vector<std::wstring>> m_entries_source;
    std::string m_entries_name;
    std::unique_ptr<DataSet> m_data_set;
    Label* m_label = nullptr; // a child
    bool m_scales_font = false;
};

namespace Win
{
using ComboBox = Framework::ComboBox;
}

} // namespace Framework
