#pragma once

#include "tavolin/base/binding/events.h"
#include "tavolin/framework/core/window_element.h"
#include "tavolin/framework/drawing/drawing_traits.h"

#include <memory>
#include <string>

namespace Framework
{

class Button;
class Group;

// A modal dialog whose elements change the program's named values directly. Unless it ends with its OK button, every
// value that they are bound to becomes what it was.
class Dialog : public WindowElement
{
public:
    explicit Dialog(Object* parent);
    ~Dialog() override;

    // The button that ended it; null when something else did. Compare it with the OK button.
    Button* Run();
    void EndWith(Button* button);
    Button* GetOkButton() const { return m_ok.button; }
    Button* GetCancelButton() const { return m_cancel.button; }
    Button* GetDefaultButton() const;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void Show() override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    Utility::Bounds GetClientRect() override;
    bool LayoutChildren() override;
    bool IsDialog() const override { return true; }
    Utility::IDrawingTraits* GetDrawingTraits() override;
    int32_t GetDefaultWidth() override;
    int32_t GetDefaultHeight() override;
    int32_t GetDefaultX() override;
    int32_t GetDefaultY() override;
    int32_t GetIndentX() const override { return 0; }
    int32_t GetIndentY() const override { return 0; }
    int32_t GetSpacingX() const override { return 0; }
    int32_t GetSpacingY() const override { return 0; }

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    class Traits;
    class ButtonResponder;
    struct EndingButton {
        bool exists = false;
        bool is_default = false;
        std::wstring caption;
        Button* button = nullptr;
    };

    static void LoadEndingButton(EndingButton& ending, const std::string& text, const std::string& caption,
                                 const wchar_t* usual);
    void MakeButtonBar();
    void MakeEndingButton(EndingButton& ending);
    void RunModal();
    bool TakeKey(HWND receiver, WPARAM key);

    std::unique_ptr<Traits> m_traits;
    std::unique_ptr<ButtonResponder> m_responder;
    EndingButton m_ok, m_cancel;
    Group* m_button_bar = nullptr; // a child
    int32_t m_between_padding = 10;
    int32_t m_border_padding = 20;
    bool m_places_bar = false;
    bool m_running = false;
    Button* m_result = nullptr;
};

namespace Win
{
using Dialog = Framework::Dialog;
}

} // namespace Framework

// From the folder of dialogs; ".xml" may be left out. Null, and said on stderr, when there is none.
std::unique_ptr<Framework::Dialog> load_dialog_layout(const std::wstring& name);

// Whether it ended with its OK button.
bool run_dialog_layout(const std::wstring& name);
