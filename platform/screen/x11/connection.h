#pragma once

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <cstdint>
#include <string>
#include <vector>

namespace x11
{
// The connection with the one window that holds the desktop, and the names that both sides agree on.
struct Connection {
    Display* display = nullptr;
    Window root = 0;
    Window window = 0;
    Visual* visual = nullptr;
    int depth = 24; // 32: the top byte of a pixel counts as alpha

    Atom Intern(const char* name) const { return XInternAtom(display, name, 0); }
    std::wstring NameOf(Atom atom) const;
};

struct Property {
    Atom type = 0;
    int format = 0;             // bits of an item
    std::vector<uint8_t> bytes; // items of 32 bits stand 4 bytes apart
};
// Removing is one with reading the end: what another program puts there next is never removed unread.
Property read_property(const Connection& connection, Window window, Atom name, bool remove = false);
} // namespace x11
