#pragma once

#include "platform/windows/controls/control.h"
#include "platform/windows/controls/scroll_tracking.h"

#include <optional>
#include <string>
#include <vector>

// Lines of text with a scroll bar, one of them chosen: the inside of list boxes and of the open lists of combo boxes.
class ListView : public Control
{
public:
    explicit ListView(HWND window) : Control(window) {}

    LRESULT Handle(UINT message, WPARAM w, LPARAM l) override;

protected:
    enum class Reason { Press, Key };

    virtual void Chosen(Reason reason) = 0; // by the user; `m_selected` is the new line
    virtual void FitsNoLine(const std::wstring& /*typed*/) {}
    virtual void PaintItem(HDC context, const RECT& place, int index);
    virtual int ItemHeight();
    virtual bool ForReading() const { return false; } // no line can be chosen
    UINT ColourMessage() const override { return WM_CTLCOLORLISTBOX; }
    void Paint(HDC context, const RECT& client) override;

    int Count() const { return int(m_items.size()); }
    void Select(int index); // out of range: none
    void Reveal(int index);
    int IndexAt(POINT point);
    RECT BarPlace() const;
    bool OverBar(POINT point);
    void TrackBar(POINT point);
    bool PressKey(int key);
    void Type(wchar_t character);

    std::vector<std::wstring> m_items;
    int m_selected = -1;

private:
    RECT ListPlace() const; // within the border
    int VisibleRows();
    std::optional<int> LineForKey(int key, int from); // may lie outside
    std::optional<int> LineWith(const std::wstring& beginning, int start) const;
    void ScrollTo(int row);
    void Choose(int index, Reason reason);
    ScrollBarState BarState();

    int m_top = 0;
    ScrollBarState::Part m_active = ScrollBarState::Part::None;
    std::wstring m_typed; // the beginning of the line that is looked for
    uint32_t m_typed_at = 0;
};
