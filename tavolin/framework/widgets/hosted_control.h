#pragma once

#include "tavolin/framework/core/object.h"

// What elements have in common that consist of one native control.
namespace Framework
{

class HostedControl : public Object, public Win::IHostedControl, public Win::SubclassHelper
{
public:
    explicit HostedControl(Object* parent) : Object(parent) {}
    ~HostedControl() override;

    HWND GetWindow() override { return m_host.GetHostWindow(); }
    HWND GetInnerWindow() override { return m_control; }
    void Show() override;
    void Hide() override;
    void Invalidate() override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    Utility::Size GetCaptionExtent() override; // in the control's font

protected:
    struct NativeControl {
        const wchar_t* class_name;
        uint32_t style;
        uint32_t extended_style = 0;
        int id = 1;
        bool takes_keys = false; // also outside dialogs
    };

    // Once. An element that stands in no window stays without one, and is inert.
    void MakeControl(const NativeControl& control);

    // The control's part of the element; the element's own coordinates.
    virtual Utility::Bounds GetControlRect() { return {0, 0, GetClientRect().width, GetClientRect().height}; }
    void PlaceWindows();

    // Keys belong to the document: only fields take them, and give them back here. In dialogs they stay.
    void GiveFocusBack();
    bool IsInDialog() { return m_ancestry.IsInDialog(); }

    bool HandleHostMessage(UINT, WPARAM, LPARAM, LRESULT&) override { return false; }
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override; // asked last

private:
    Win::ControlHost m_host;
    HWND m_control = nullptr;
    DialogAncestry m_ancestry{*this};
};

// Gives the keys to the main window, and with it to the document.
void give_focus_to_document();

} // namespace Framework
