#pragma once

#include "platform/drawing/bitmap.h"
#include "platform/screen/screen.h"

#include <memory>

// What hangs on the mouse while something small is dragged from one place to another.
class DragPicture
{
public:
    DragPicture(std::shared_ptr<const NativeBitmap> picture, const std::wstring& label); // the label without a picture

    void Follow(POINT on_screen); // shows it there
    void Hide() { m_window.Show(false); }

private:
    ScreenWindow m_window;
    SIZE m_size;
};
