#pragma once

#include "platform/windows/fine_timer.h"
#include "tavolin/framework/core/window_element.h"

namespace Framework
{

// A panel that slides out from under the left edge of the documents, and back when the keys go elsewhere. Its source, a
// switch, says whether it is open. Closed it shows a strip of its right side, or nothing.
class Drawer : public WindowElement
{
public:
    using WindowElement::WindowElement;
    ~Drawer() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    void HandleNotification(const std::string& name, NotificationMap& arguments) override;
    void UpdateLayout() override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void Show() override;
    void Hide() override;
    void ShowEnabled(bool enabled) override;
    int32_t GetDefaultWidth() override;
    int32_t GetDefaultHeight() override;

    void Open();
    void Close();
    bool IsOpen() const { return m_open; }
    int32_t GetClosedWidth() const { return m_closed_width; }
    int32_t GetStrip() const; // that the documents leave free for it

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    void SlideTo(int32_t width);
    void Slide();
    void ShowPart(int32_t width);
    void GiveStripFree();
    void StoreState(bool open);
    void CloseWhenLeft();
    void TellState();

    HWND m_frame = nullptr; // as wide as what is out; the panel moves inside it
    bool m_open = false;
    bool m_starts_open = false;
    int32_t m_animation_time = 0; // milliseconds
    int32_t m_closed_width = 0;
    int32_t m_shown_width = 0;
    int32_t m_slide_start = 0, m_slide_end = 0;
    uint32_t m_slide_began = 0;
    FineTimer m_slide, m_watch;
};

namespace Win
{
using Drawer = Framework::Drawer;
}

} // namespace Framework

void toggle_brush_drawer();
