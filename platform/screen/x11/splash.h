#pragma once

#include "platform/screen/surface.h"
#include "platform/screen/x11/connection.h"

namespace x11
{
// A window of its own for one picture. The display server keeps the pixels, so it needs nobody to redraw it.
class Splash
{
public:
    Splash(const Connection& connection, int32_t width, int32_t height);
    ~Splash();
    Splash(const Splash&) = delete;
    Splash& operator=(const Splash&) = delete;

    void Show(const Surface& picture); // of the window's size
    void TakeKeyboard();               // once it is seen

private:
    const Connection& m_connection;
    Window m_window;
};
} // namespace x11
