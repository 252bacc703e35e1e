#pragma once

#include "tavolin/framework/core/window_element.h"

namespace Framework
{

class Button;

// A button of the toolbox that stands for a family of them. Its children lie in a strip that opens when the button is
// held; the button looks like the one that was chosen last, and a click on it chooses that one again. The strip closes
// with a choice, or when the keys go elsewhere.
class Flyout : public WindowElement
{
public:
    explicit Flyout(Object* parent);
    ~Flyout() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void FinishLoading() override;
    void HandleNotification(const std::string& name, NotificationMap& arguments) override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    Utility::Bounds GetClientRect() override;
    void Show() override;
    void Hide() override;
    void ToggleStrip();
    Button* GetButton() const { return m_button; }

    int32_t GetIndentX() const override { return GetSpacingX(); }
    int32_t GetIndentY() const override { return GetSpacingX(); }
    int32_t GetSpacingX() const override;
    int32_t GetSpacingY() const override { return GetSpacingX(); }
    int32_t GetNormalWidth() override;
    int32_t GetNormalHeight() override;

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    struct Opener;

    Button* FindChoice(DataBinding::IDataSource* source) const;
    void PlaceStrip();

    DataBinding::Attribute<int32_t> m_strip_width{*this, "flyout-width", 0};
    DataBinding::Attribute<int32_t> m_strip_height{*this, "flyout-height", 0};
    DataBinding::Attribute<int32_t> m_hold_time{*this, "hold-time", 500};
    DataBinding::Attribute<int16_t> m_default{*this, "default", 0};
    Utility::Size m_strip{0, 0};
    Button* m_button = nullptr; // the parent's
    std::unique_ptr<Opener> m_opener;
};

namespace Win
{
using Flyout = Framework::Flyout;
}

} // namespace Framework
