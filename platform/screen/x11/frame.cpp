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
    : m_connection(connection), m_context(XCreateGC(connection.display, connection.window, 0, nullptr))
{
    if (XShmQueryExtension(connection.display))
        m_completion_event = XShmGetEventBase(connection.display) + ShmCompletion;
}

Frame::~Frame()
{
    Drop();
    XFreeGC(m_connection.display, m_context);
}

void Frame::Drop()
{
    if (!m_image)
        return;
    if (m_segment.shmaddr) {
        XShmDetach(m_connection.display, &m_segment);
        XSync(m_connection.display, 0);
        shmdt(m_segment.shmaddr);
        m_segment = {};
    }
    m_image->data = nullptr; // the pixels are not the image's
    XDestroyImage(m_image);
    m_image = nullptr;
    m_plain.reset();
    m_pending = 0;
}

bool Frame::MakeShared(int32_t width, int32_t height)
{
    if (m_completion_event < 0)
        return false;
    m_image = XShmCreateImage(m_connection.display, m_connection.visual, unsigned(m_connection.depth), ZPixmap, nullptr,
                              &m_segment, unsigned(width), unsigned(height));
    if (!m_image)
        return false;
    m_segment.shmid = shmget(IPC_PRIVATE, size_t(m_image->bytes_per_line) * size_t(height), IPC_CREAT | 0600);
    void* const nowhere = reinterpret_cast<void*>(-1);
    void* const address = m_segment.shmid < 0 ? nowhere : shmat(m_segment.shmid, nullptr, 0);
    bool attached = false;
    if (address != nowhere) {
        m_segment.shmaddr = m_image->data = static_cast<char*>(address);
        attached = attach(m_connection.display, &m_segment);
    }
    if (m_segment.shmid >= 0)
        shmctl(m_segment.shmid, IPC_RMID, nullptr); // goes with its last user
    if (attached)
        return true;
    if (address != nowhere) {
        shmdt(address);
        m_completion_event = -1; // the server refuses it for good
    }
    m_segment = {};
    m_image->data = nullptr;
    XDestroyImage(m_image);
    m_image = nullptr;
    return false;
}

void Frame::MakePlain(int32_t width, int32_t height)
{
    m_plain.reset(new (std::nothrow) uint32_t[size_t(width) * size_t(height)]());
    if (!m_plain)
        return;
    m_image = XCreateImage(m_connection.display, m_connection.visual, unsigned(m_connection.depth), ZPixmap, 0,
                           reinterpret_cast<char*>(m_plain.get()), unsigned(width), unsigned(height), 32, 0);
}

void Frame::Resize(int32_t width, int32_t height)
{
    if (m_image && m_image->width == width && m_image->height == height)
        return;
    Drop();
    if (!MakeShared(width, height))
        MakePlain(width, height);
}

Surface Frame::Pixels()
{
    while (m_pending > 0) {
        XEvent event;
        XIfEvent(
            m_connection.display, &event,
            [](Display*, XEvent* candidate, XPointer type) {
                return int(candidate->type == *reinterpret_cast<int*>(type));
            },
            reinterpret_cast<XPointer>(&m_completion_event));
        --m_pending;
    }
    if (!m_image)
        return {};
    return {m_image->width, m_image->height, m_image->bytes_per_line / 4, reinterpret_cast<uint32_t*>(m_image->data)};
}

// What lies under the program's window must not shine through.
void Frame::MakeOpaque(const RECT& part)
{
    for (int32_t y = part.top; y < part.bottom; ++y) {
        auto* const row = reinterpret_cast<uint32_t*>(m_image->data + size_t(y) * size_t(m_image->bytes_per_line));
        for (int32_t x = part.left; x < part.right; ++x)
            row[x] |= 0xFF000000;
    }
}

void Frame::Show(std::span<const RECT> parts)
{
    for (const RECT& part : parts) {
        if (m_connection.depth == 32)
            MakeOpaque(part);
        const unsigned width = unsigned(part.right - part.left), height = unsigned(part.bottom - part.top);
        const bool last = &part == &parts.back();
        if (m_segment.shmaddr)
            XShmPutImage(m_connection.display, m_connection.window, m_context, m_image, part.left, part.top, part.left,
                         part.top, width, height, last);
        else
            XPutImage(m_connection.display, m_connection.window, m_context, m_image, part.left, part.top, part.left,
                      part.top, width, height);
    }
    if (m_segment.shmaddr && !parts.empty())
        ++m_pending;
    XFlush(m_connection.display);
}

bool Frame::TakeEvent(const XEvent& event)
{
    if (event.type != m_completion_event)
        return false;
    m_pending = std::max(0, m_pending - 1);
    return true;
}
} // namespace x11
