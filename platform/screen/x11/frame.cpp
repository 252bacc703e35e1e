#include "platform/screen/x11/frame.h"

#include <sys/ipc.h>
#include <sys/shm.h>

#include <algorithm>
#include <new>

namespace x11
{
namespace
{
bool attach_failed = false;

int note_attach_error(Display*, XErrorEvent*)
{
    attach_failed = true;
    return 0;
}

// A server on another machine offers shared memory too, and refuses it only now.
bool attach(Display* display, XShmSegmentInfo* segment)
{
    attach_failed = false;
    XSync(display, 0);
    const XErrorHandler before = XSetErrorHandler(note_attach_error);
    const bool asked = XShmAttach(display, segment);
    XSync(display, 0);
    XSetErrorHandler(before);
    return asked && !attach_failed;
}
} // namespace

Frame::Frame(const Connection& connection)
    : connection(connection), context(XCreateGC(connection.display, connection.window, 0, nullptr))
{
    if (XShmQueryExtension(connection.display))
        completion_event = XShmGetEventBase(connection.display) + ShmCompletion;
}

Frame::~Frame()
{
    Drop();
    XFreeGC(connection.display, context);
}

void Frame::Drop()
{
    if (!image)
        return;
    if (segment.shmaddr) {
        XShmDetach(connection.display, &segment);
        XSync(connection.display, 0);
        shmdt(segment.shmaddr);
        segment = {};
    }
    image->data = nullptr; // the pixels are not the image's
    XDestroyImage(image);
    image = nullptr;
    plain.reset();
    pending = 0;
}

bool Frame::MakeShared(int32_t width, int32_t height)
{
    if (completion_event < 0)
        return false;
    image = XShmCreateImage(connection.display, connection.visual, unsigned(connection.depth), ZPixmap, nullptr,
                            &segment, unsigned(width), unsigned(height));
    if (!image)
        return false;
    segment.shmid = shmget(IPC_PRIVATE, size_t(image->bytes_per_line) * size_t(height), IPC_CREAT | 0600);
    void* const nowhere = reinterpret_cast<void*>(-1);
    void* const address = segment.shmid < 0 ? nowhere : shmat(segment.shmid, nullptr, 0);
    bool attached = false;
    if (address != nowhere) {
        segment.shmaddr = image->data = static_cast<char*>(address);
        attached = attach(connection.display, &segment);
    }
    if (segment.shmid >= 0)
        shmctl(segment.shmid, IPC_RMID, nullptr); // goes with its last user
    if (attached)
        return true;
    if (address != nowhere) {
        shmdt(address);
        completion_event = -1; // the server refuses it for good
    }
    segment = {};
    image->data = nullptr;
    XDestroyImage(image);
    image = nullptr;
    return false;
}

void Frame::MakePlain(int32_t width, int32_t height)
{
    plain.reset(new (std::nothrow) uint32_t[size_t(width) * size_t(height)]());
    if (!plain)
        return;
    image = XCreateImage(connection.display, connection.visual, unsigned(connection.depth), ZPixmap, 0,
                         reinterpret_cast<char*>(plain.get()), unsigned(width), unsigned(height), 32, 0);
}

void Frame::Resize(int32_t width, int32_t height)
{
    if (image && image->width == width && image->height == height)
        return;
    Drop();
    if (!MakeShared(width, height))
        MakePlain(width, height);
}

Surface Frame::Pixels()
{
    while (pending > 0) {
        XEvent event;
        XIfEvent(
            connection.display, &event,
            [](Display*, XEvent* candidate, XPointer type) {
                return int(candidate->type == *reinterpret_cast<int*>(type));
            },
            reinterpret_cast<XPointer>(&completion_event));
        --pending;
    }
    if (!image)
        return {};
    return {image->width, image->height, image->bytes_per_line / 4, reinterpret_cast<uint32_t*>(image->data)};
}

void Frame::Show(std::span<const RECT> parts)
{
    for (const RECT& part : parts) {
        const unsigned width = unsigned(part.right - part.left), height = unsigned(part.bottom - part.top);
        const bool last = &part == &parts.back();
        if (segment.shmaddr)
            XShmPutImage(connection.display, connection.window, context, image, part.left, part.top, part.left,
                         part.top, width, height, last);
        else
            XPutImage(connection.display, connection.window, context, image, part.left, part.top, part.left, part.top,
                      width, height);
    }
    if (segment.shmaddr && !parts.empty())
        ++pending;
    XFlush(connection.display);
}

bool Frame::TakeEvent(const XEvent& event)
{
    if (event.type != completion_event)
        return false;
    pending = std::max(0, pending - 1);
    return true;
}
} // namespace x11
