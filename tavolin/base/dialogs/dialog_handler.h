#pragma once

#include "platform/toolbox/dialogs.h"

#include <cstdint>

// A modal dialog as an object: it owns the dialog of a resource and runs it, and subclasses answer what happens there.
//
//     struct SizeDialog : CDialogHandler {
//         SizeDialog() : CDialogHandler({.dialog = 150}) {}
//         bool Accept() override { … }
//     };
//     SizeDialog dialog;
//     if (dialog.IsOpen() && dialog.RunModal()) …
class CDialogHandler
{
public:
    struct Setup {
        int16_t dialog;
        WindowPtr secondary = nullptr; // another window that works meanwhile; not owned
        const Point* place = nullptr;  // on the screen; none: centred
        WindowPtr behind = nullptr;
    };
    enum class Request { GoOn = 0, Accept = 1, Cancel = 2 };

    explicit CDialogHandler(const Setup& setup);
    virtual ~CDialogHandler();
    CDialogHandler(const CDialogHandler&) = delete;
    CDialogHandler& operator=(const CDialogHandler&) = delete;

    bool IsOpen() const { return m_dialog != nullptr; } // false: the resource is missing
    bool RunModal(bool keep_menus = false);             // true: accepted

protected:
    // --- What subclasses answer. Item 1 accepts and item 2 cancels by themselves.
    virtual void DrawItem(int16_t /*item*/) {} // after InstallUserItem
    virtual Request ItemHit(int16_t /*item*/, const EventRecord& /*event*/) { return Request::GoOn; }
    virtual Request HandleEvent(const EventRecord& event); // outside the dialog
    virtual Request SecondaryMouseDown(const EventRecord&, Point /*place*/) { return Request::GoOn; }
    virtual void SecondaryMouseOver(const EventRecord& /*event*/, Point /*place*/) {}
    virtual bool FilterKey(uint8_t /*character*/, const EventRecord& /*event*/) { return false; } // true: taken
    virtual bool Accept() { return true; }                                                        // false: stays open
    virtual void Cancel() {}
    virtual void Idle(const EventRecord& /*event*/) {}

    // --- Items
    void InstallUserItem(int16_t item);
    void SetControlValue(int16_t item, int16_t value);
    int16_t GetControlValue(int16_t item) const;
    void SetItemText(int16_t item, ConstPascal text);
    void SetItemText(int16_t item, const std::wstring& text);
    void GetItemText(int16_t item, PascalBuffer text) const; // as much as fits
    std::wstring GetItemText(int16_t item) const;
    void SetItemNumber(int16_t item, int32_t number);
    void EnableControl(int16_t item, bool enable); // grey or not
    void EnableItem(int16_t item, bool enable);    // whether it reports clicks
    void HideItem(int16_t item);
    Handle ItemHandle(int16_t item) const;

    DialogPtr Dialog() const { return m_dialog; }

    bool m_return_accepts = true;
    bool m_accept_enabled = true;

private:
    static void DrawUserItem(DialogPtr dialog, int16_t item);

    bool IsForDialog(const EventRecord& event) const;
    Request HandleDialogEvent(const EventRecord& event);
    Request HandleKey(const EventRecord& event, bool& taken);
    Request HandleOtherEvent(const EventRecord& event);
    bool IsOverSecondary(const EventRecord& event, Point& place) const;

    const DialogPtr m_dialog;
    const WindowPtr m_secondary;
};
