#include "platform/screen/x11/cursors.h"

#include <X11/extensions/Xrender.h>

#include <algorithm>

namespace x11
{
Cursor make_cursor(const Connection& connection, const NativeCursor* shape)
{
    static const NativeCursor hidden{1, 1, {}, {0}};
    if (!shape || shape->pixels.empty())
        shape = &hidden;
    Display* display = connection.display;
    const unsigned width = unsigned(shape->width), height = unsigned(shape->height);
    const Pixmap pixmap = XCreatePixmap(display, connection.root, width, height, 32);
    XImage* image =
        XCreateImage(display, nullptr, 32, ZPixmap, 0,
                     reinterpret_cast<char*>(const_cast<uint32_t*>(shape->pixels.data())), width, height, 32, 0);
    const GC context = XCreateGC(display, pixmap, 0, nullptr);
    XPutImage(display, pixmap, context, image, 0, 0, 0, 0, width, height);
    XFreeGC(display, context);
    image->data = nullptr; // the cursor's own
    XDestroyImage(image);

    const XRenderPictFormat* format = XRenderFindStandardFormat(display, PictStandardARGB32);
    const Picture picture = XRenderCreatePicture(display, pixmap, format, 0, nullptr);
    const Cursor cursor =
        XRenderCreateCursor(display, picture, unsigned(std::clamp(shape->hot_spot.x, 0, shape->width - 1)),
                            unsigned(std::clamp(shape->hot_spot.y, 0, shape->height - 1)));
    XRenderFreePicture(display, picture);
    XFreePixmap(display, pixmap);
    return cursor;
}
} // namespace x11
