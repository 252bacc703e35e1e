#pragma once

#include "platform/screen/surface.h"
#include "platform/screen/x11/connection.h"
#include "platform/windows/handles.h"

#include <X11/extensions/XShm.h>

#include <memory>
#include <span>

namespace x11
{
// The composed pixels, in memory that the display server shares when it can.
class Frame
{
public:
    explicit Frame(const Connection& connection);
    ~Frame();
    Frame(const Frame&) = delete;
    Frame& operator=(const Frame&) = delete;

    void Resize(int32_t width, int32_t height);
    Surface Pixels(); // waits until the server has read the last frame; empty while there is no memory for them
    void Show(std::span<const RECT> parts);
    bool TakeEvent(const XEvent& event); // of the shared memory

private:
    bool MakeShared(int32_t width, int32_t height);
    void MakePlain(int32_t width, int32_t height);
    void Drop();
    void MakeOpaque(const RECT& part);

    const Connection& m_connection;
    GC m_context;
    XImage* m_image = nullptr;
    XShmSegmentInfo m_segment{};
    std::unique_ptr<uint32_t[]> m_plain;
    int m_completion_event = -1;
    int m_pending = 0; // frames that the server still reads
};
} // namespace x11
