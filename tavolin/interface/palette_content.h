#pragma once

#include "platform/toolbox/menus.h"
#include "platform/windows/handles.h"

// What stands below a palette's title: a window without a frame that the program's main window owns. It neither knows
// where it stands nor moves itself. Sizes are in pixels.
class PaletteContent
{
public:
    PaletteContent() = default;
    virtual ~PaletteContent() = default;
    PaletteContent(const PaletteContent&) = delete;
    PaletteContent& operator=(const PaletteContent&) = delete;

    virtual HWND NativeWindow() const = 0;
    virtual void SetBounds(const RECT& on_screen) = 0;
    virtual void Show(bool show) = 0;
    virtual bool IsShown() const = 0;

    virtual int HeightFor(int width) const = 0;
    virtual int LeastHeight() const { return 0; }            // of one that may have any height; 0: it has but one
    virtual int WidthFor(int /*height*/) const { return 0; } // 0: any
    virtual int UsualWidth() const { return 0; }             // of one that may have any, while it floats; 0: a column's

    virtual MenuHandle Menu() const { return nullptr; } // opens from the title, and by the right mouse button
};
