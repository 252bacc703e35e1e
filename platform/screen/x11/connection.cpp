#include "platform/screen/x11/connection.h"

#include <cstring>

namespace x11
{
std::wstring Connection::NameOf(Atom atom) const
{
    char* const name = XGetAtomName(display, atom);
    const std::string text = name ? name : "";
    XFree(name);
    return {text.begin(), text.end()};
}

Property read_property(const Connection& connection, Window window, Atom name, bool remove)
{
    Property property;
    unsigned long left = 0, count = 0;
    long offset = 0; // in words of 32 bits
    do {
        unsigned char* data = nullptr;
        if (XGetWindowProperty(connection.display, window, name, offset, 1 << 20, remove, AnyPropertyType,
                               &property.type, &property.format, &count, &left, &data) != 0 ||
            !data)
            break;
        const size_t item = size_t(property.format) / 8;
        const size_t from = property.bytes.size();
        property.bytes.resize(from + count * item);
        for (unsigned long i = 0; i < count; ++i) // Xlib hands items of 32 bits out as longs
            std::memcpy(&property.bytes[from + i * item], data + i * (item == 4 ? sizeof(long) : item), item);
        XFree(data);
        offset += 1 << 20;
    } while (left > 0);
    return property;
}
} // namespace x11
