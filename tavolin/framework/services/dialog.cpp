#include "tavolin/framework/services/dialog.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/modal.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/framework/core/window_areas.h"
#include "tavolin/framework/services/data_set.h"
#include "tavolin/framework/widgets/button.h"
#include "tavolin/framework/widgets/group.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace Framework
{

namespace
{

constexpr const wchar_t* window_class = L"Daubery_DialogWindow";

void register_window_class()
{
    static const bool registered = RegisterClass(
        {.name = window_class, .procedure = DefWindowProcW, .background = GetSysColorBrush(COLOR_BTNFACE)});
    (void)registered;
}

int32_t padding_of(const std::string& text, double units)
{
    int32_t padding = 0;
    const bool given = std::from_chars(text.data(), text.data() + text.size(), padding).ec == std::errc();
    return given ? theme::scaled(padding) : int32_t(layout_unit() * units);
}

} // namespace

// What a dialog's layout doesn't say looks like the program's other dialogs.
class Dialog::Traits : public Utility::DrawingTraits
{
public:
    Traits() : DrawingTraits(nullptr) {}

    Utility::Color GetColor(Utility::ColorKey key, Utility::Color otherwise) override
    {
        using Utility::ColorKey;
        using Utility::system_color;
        switch (HasColor(key) ? ColorKey::GradientOne : key) {
        case ColorKey::Background:
        case ColorKey::Frame:
            return system_color(COLOR_BTNFACE);
        case ColorKey::Foreground:
            return system_color(COLOR_BTNTEXT);
        case ColorKey::HotTrack:
            return {255, 238, 154, 0};
        case ColorKey::Selected:
            return system_color(COLOR_HIGHLIGHT);
        case ColorKey::Disabled:
            return system_color(COLOR_GRAYTEXT);
        case ColorKey::ThinBorder:
        case ColorKey::ThickBorder:
            return system_color(COLOR_BTNSHADOW);
        default:
            return HasColor(key) ? DrawingTraits::GetColor(key, otherwise) : otherwise;
        }
    }
};

class Dialog::ButtonResponder : public DataBinding::EventResponder
{
public:
    explicit ButtonResponder(Dialog& dialog) : EventResponder(""), m_dialog(dialog) {}
    void OnClick(intptr_t sender, intptr_t) override
    {
        if (auto* const button = DataBinding::event_sender<Button>(sender))
            m_dialog.EndWith(button);
    }

private:
    Dialog& m_dialog;
};

Dialog::Dialog(Object* parent)
    : WindowElement(parent), m_traits(std::make_unique<Traits>()), m_responder(std::make_unique<ButtonResponder>(*this))
{
}

Dialog::~Dialog()
{
    DestroyOwnWindow();
}

Utility::IDrawingTraits* Dialog::GetDrawingTraits()
{
    return m_traits.get();
}

// --- Its layout

void Dialog::LoadEndingButton(EndingButton& ending, const std::string& text, const std::string& caption,
                              const wchar_t* usual)
{
    ending.exists = text.find("true") != text.npos;
    ending.is_default = text.find("default") != text.npos;
    ending.caption = caption.empty() ? StringTable::Instance().Lookup(L"Dialogs", usual)
                                     : StringTable::Instance().LookupPath(mb_to_w(caption));
}

void Dialog::LoadAttributes(AttributeMap& attributes)
{
    WindowElement::LoadAttributes(attributes);
    LoadEndingButton(m_ok, attributes["ok-button"], attributes["ok-caption"], L"OK");
    LoadEndingButton(m_cancel, attributes["cancel-button"], attributes["cancel-caption"], L"Cancel");
    m_border_padding = padding_of(attributes["border-padding"], 1);
    m_between_padding = padding_of(attributes["between-padding"], 0.5);
    m_traits->SetFromText(mb_to_w(attributes["color"]));
}

int32_t Dialog::GetDefaultWidth()
{
    return theme::scaled(640);
}

int32_t Dialog::GetDefaultHeight()
{
    return theme::scaled(480);
}

int32_t Dialog::GetDefaultX()
{
    return (get_main_screen_rect().width - GetBounds().width) / 2;
}

int32_t Dialog::GetDefaultY()
{
    return (get_main_screen_rect().height - GetBounds().height) / 2;
}

// Its width and height are those of the area inside the frame.
void Dialog::BindDataSource()
{
    register_window_class();
    constexpr uint32_t style = WS_POPUPWINDOW | WS_DLGFRAME | WS_CAPTION | WS_CLIPCHILDREN;
    const Utility::Bounds place = GetBounds();
    RECT frame = {place.x, place.y, place.x + place.width, place.y + place.height};
    AdjustWindowRectEx(&frame, style, false, WS_EX_DLGMODALFRAME);
    TakeWindow(CreateWindowExW(WS_EX_DLGMODALFRAME, window_class, GetCaption().c_str(), style, frame.left, frame.top,
                               frame.right - frame.left, frame.bottom - frame.top, program_windows().main, 0, nullptr,
                               nullptr));
    if (m_ok.exists || m_cancel.exists)
        MakeButtonBar();
    Object::BindDataSource();
    SetVisibleByDefault(false); // it is shown when it runs
}

void Dialog::MakeButtonBar()
{
    m_button_bar = ItemFactory::Instance().Create<Group>("group", this);
    if (!m_button_bar)
        return;
    m_button_bar->SetAnchor(kAnchorRight | kAnchorBottom);
    m_button_bar->SetFlow(Flow::LeftToRight);
    m_button_bar->SetFlowable(false);
    m_button_bar->SetSpacingX(m_between_padding);
    m_places_bar = true; // it has no height yet
    m_button_bar->BindDataSource();
    for (EndingButton* ending : {&m_ok, &m_cancel})
        if (ending->exists)
            MakeEndingButton(*ending);
    m_button_bar->FinishLoading();
    m_places_bar = false;
}

void Dialog::MakeEndingButton(EndingButton& ending)
{
    auto* const button = dynamic_cast<Button*>(
        ItemFactory::Instance().CreateChild("button", m_button_bar,
                                            {{"caption", w_to_mb(ending.caption)},
                                             {"image-button-type", "pushbutton"},
                                             {"text-style", "h-center; fit"},
                                             {"default-pushed", ending.is_default ? "true" : "false"}}));
    ending.button = button;
    if (!button)
        return;
    button->ClickEvent().AddResponder(m_responder.get());
    Utility::Bounds place = {0, 0, button->GetBounds().width, button->GetBounds().height};
    button->FitToContent(place);
    button->SetRect({0, 0, place.width, std::max(place.height, button->GetBounds().height)});
}

Utility::Bounds Dialog::GetClientRect()
{
    RECT area = {};
    if (!GetWindow() || !::GetClientRect(GetWindow(), &area))
        return Object::GetClientRect();
    const int32_t bar = m_button_bar && !m_places_bar ? m_button_bar->GetBounds().height + m_border_padding : 0;
    return {m_border_padding, m_border_padding, area.right - 2 * m_border_padding,
            area.bottom - 2 * m_border_padding - bar};
}

bool Dialog::LayoutChildren()
{
    const bool fits = WindowElement::LayoutChildren();
    if (m_button_bar) {
        m_places_bar = true; // it stands in the whole area
        m_button_bar->ReapplyBounds();
        m_places_bar = false;
    }
    return fits;
}

void Dialog::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    Object::SetBounds(x, y, width, height);
    if (!GetWindow())
        return;
    const Utility::Bounds place = GetBounds();
    RECT frame = {place.x, place.y, place.x + place.width, place.y + place.height};
    AdjustWindowRectEx(&frame, uint32_t(GetWindowLong(GetWindow(), GWL_STYLE)), false, WS_EX_DLGMODALFRAME);
    MoveWindow(GetWindow(), frame.left, frame.top, frame.right - frame.left, frame.bottom - frame.top, true);
}

void Dialog::Show()
{
    Object::Show();
    if (GetWindow())
        ShowWindow(GetWindow(), SW_SHOWNORMAL);
}

// --- Its run

Button* Dialog::GetDefaultButton() const
{
    return m_ok.is_default ? m_ok.button : m_cancel.is_default ? m_cancel.button : nullptr;
}

void Dialog::EndWith(Button* button)
{
    if (button && (button == m_ok.button || button == m_cancel.button))
        m_result = button;
    m_running = false;
}

Button* Dialog::Run()
{
    if (!GetWindow())
        return nullptr;
    LayoutChildren();
    DialogValueSnapshot before(*this);
    before.Take();
    m_running = true;
    m_result = nullptr;
    {
        const HWND keys = GetFocus(); // a field may have taken them
        const ModalMenuBar menus;
        const ModalScope modal(GetWindow());
        set_cursor(cursor_arrow);
        Show();
        SetFocus(keys && IsChild(GetWindow(), keys) ? keys : GetWindow());
        RunModal();
        end_presses_on(GetWindow());
        Hide();
    }
    m_running = false;
    if (!m_result || m_result != m_ok.button)
        before.Restore();
    return m_result;
}

void Dialog::RunModal()
{
    MSG message;
    while (m_running && GetWindow()) {
        if (!GetMessage(&message, nullptr, 0, 0)) {
            PostQuitMessage(int(message.wParam)); // also for the loop around this one
            return;
        }
        if (message.message == WM_KEYDOWN && TakeKey(message.hwnd, message.wParam))
            continue;
        if (message.message >= WM_KEYDOWN && message.message <= WM_UNICHAR && IsDialogMessage(GetWindow(), &message))
            continue;
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
}

// A field stores what was typed into it when it loses the keys. An open list has its own use for them.
bool Dialog::TakeKey(HWND receiver, WPARAM key)
{
    if ((receiver != GetWindow() && !IsChild(GetWindow(), receiver)) ||
        (SendMessage(receiver, WM_GETDLGCODE, 0, 0) & DLGC_WANTALLKEYS))
        return false;
    if (key == VK_ESCAPE) {
        EndWith(m_cancel.button);
    } else if (key == VK_RETURN || key == VK_ENTER) {
        SetFocus(GetWindow());
        EndWith(GetDefaultButton());
    } else {
        return false;
    }
    return true;
}

bool Dialog::HandleMessage(HWND, UINT message, WPARAM, LPARAM, LRESULT& result)
{
    if (message != WM_CLOSE)
        return false;
    EndWith(m_cancel.button);
    result = 0;
    return true;
}

} // namespace Framework

std::unique_ptr<Framework::Dialog> load_dialog_layout(const std::wstring& name)
{
    const std::wstring file = name.ends_with(L".xml") ? name : name + L".xml";
    TNxStringUTF8 path;
    if (!find_resource_folder(L"Framework/Dialogs/" + file, path)) {
        Framework::report_layout_problem("there is no dialog \"" + w_to_utf8(file) + "\"");
        return nullptr;
    }
    Framework::Object* const top = load_layout_file(path, nullptr);
    std::unique_ptr<Framework::Dialog> dialog(dynamic_cast<Framework::Dialog*>(top));
    if (!dialog)
        delete top;
    return dialog;
}

bool run_dialog_layout(const std::wstring& name)
{
    const std::unique_ptr<Framework::Dialog> dialog = load_dialog_layout(name);
    const Framework::Button* const button = dialog ? dialog->Run() : nullptr;
    return button && button == dialog->GetOkButton();
}
