#pragma once

#include "tavolin/framework/widgets/hosted_control.h"

#include <memory>
#include <string>
#include <vector>

namespace Framework
{

// The categories of the brush library as tabs with pictures, in as many rows as they need: what stands below them goes
// by the source "brush-tabs-height". Choosing one browses it; the brush in use stays.
class Tabs : public HostedControl
{
public:
    explicit Tabs(Object* parent);
    ~Tabs() override;

    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    void HandleNotification(const std::string& name, NotificationMap& arguments) override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    int32_t GetNormalWidth() override;
    int32_t GetNormalHeight() override { return GetNormalWidth(); }
    bool HasCaption() const override { return false; }
    void SelectTab(int index);

protected:
    bool HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    void Fill(); // anew, when the library has other categories than the tabs
    int32_t HeightFor(int32_t width) const;

    DataBinding::DataSource<int32_t> m_height_source{"brush-tabs-height", 0};
    std::vector<std::unique_ptr<NativeBitmap>> m_pictures;
    std::string m_library;
    std::vector<std::string> m_categories;
    std::vector<std::wstring> m_names; // that painters read
    int m_listener = 0;
};

namespace Win
{
using Tabs = Framework::Tabs;
}

} // namespace Framework
