#pragma once

#include "tavolin/base/binding/events.h"
#include "tavolin/framework/widgets/hosted_control.h"

#include <string>
#include <vector>

namespace Framework
{

// A list of texts. A filter leaves those that contain it; what is chosen is told as its place among all items.
class ListBox : public HostedControl, public DataBinding::IEventSender
{
public:
    using HostedControl::HostedControl;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    bool HasCaption() const override { return false; }
    int32_t GetNormalWidth() override;
    int32_t GetSmallWidth() override;
    int32_t GetNormalHeight() override;

    void ApplyFilter();
    void Refresh();
    void SetSelection(int index); // among all items; -1 and what is hidden: none
    int GetSelection();
    void SendDoubleClick() { m_doubleClick.Fire(this); }
    void SendRightClick() { m_rightClick.Fire(this); }

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;
    bool HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    void StoreSelection();

    std::vector<std::wstring> m_items;
    std::vector<int> m_rows; // items by index
    std::wstring m_filter;
    int m_selected = -1;
    std::string m_selectedSpec, m_filterSpec;
    DataBinding::SourceBinding<int32_t> m_selectedSource;
    DataBinding::SourceBinding<std::wstring> m_filterSource;
    DataBinding::EventDoubleClick m_doubleClick;
    DataBinding::EventRightClick m_rightClick;
};

namespace Win
{
using ListBox = Framework::ListBox;
}

} // namespace Framework
