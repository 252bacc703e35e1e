#include "platform/screen/x11/splash.h"

#include "platform/screen/x11/window_manager.h"

#include <X11/Xatom.h>

#include <algorithm>
#include <vector>

namespace x11
{
Splash::Splash(const Connection& connection, int32_t width, int32_t height) : m_connection(connection)
{
    XWindowAttributes main;
    XGetWindowAttributes(connection.display, connection.window, &main);
    XSetWindowAttributes attributes{};
    attributes.colormap = main.colormap;
    const RECT area = work_area(connection);
    const int left = (area.left + area.right - width) / 2, top = (area.top + area.bottom - height) / 2;
    m_window = XCreateWindow(connection.display, connection.root, left, top, unsigned(width), unsigned(height), 0,
                             connection.depth, InputOutput, connection.visual, CWColormap | CWBorderPixel, &attributes);
    // The window manager puts it in the middle of a monitor, without a frame.
    const Atom kind = connection.Intern("_NET_WM_WINDOW_TYPE_SPLASH");
    XChangeProperty(connection.display, m_window, connection.Intern("_NET_WM_WINDOW_TYPE"), XA_ATOM, 32,
                    PropModeReplace, reinterpret_cast<const uint8_t*>(&kind), 1);
    XSizeHints hints{};
    hints.flags = PMinSize | PMaxSize;
    hints.min_width = hints.max_width = width;
    hints.min_height = hints.max_height = height;
    XSetWMNormalHints(connection.display, m_window, &hints);
}

Splash::~Splash()
{
    XDestroyWindow(m_connection.display, m_window);
    XFlush(m_connection.display);
}

void Splash::Show(const Surface& picture)
{
    std::vector<uint32_t> pixels;
    for (int32_t y = 0; y < picture.height; ++y)
        pixels.insert(pixels.end(), picture.row(y), picture.row(y) + picture.width);
    if (m_connection.depth == 32)
        std::ranges::for_each(pixels, [](uint32_t& pixel) { pixel |= 0xFF000000; });
    const auto depth = unsigned(m_connection.depth), width = unsigned(picture.width), height = unsigned(picture.height);
    XImage* const image = XCreateImage(m_connection.display, m_connection.visual, depth, ZPixmap, 0,
                                       reinterpret_cast<char*>(pixels.data()), width, height, 32, 0);
    const Pixmap background = XCreatePixmap(m_connection.display, m_window, width, height, depth);
    const GC context = XCreateGC(m_connection.display, background, 0, nullptr);
    XPutImage(m_connection.display, background, context, image, 0, 0, 0, 0, width, height);
    XSetWindowBackgroundPixmap(m_connection.display, m_window, background);
    XFreeGC(m_connection.display, context);
    XFreePixmap(m_connection.display, background); // the window still holds it
    image->data = nullptr;
    XDestroyImage(image);
    XClearWindow(m_connection.display, m_window);
    XMapRaised(m_connection.display, m_window);
    XFlush(m_connection.display);
}

void Splash::TakeKeyboard()
{
    XWindowAttributes attributes;
    if (XGetWindowAttributes(m_connection.display, m_window, &attributes) && attributes.map_state == IsViewable)
        XSetInputFocus(m_connection.display, m_window, RevertToPointerRoot, CurrentTime);
}
} // namespace x11
