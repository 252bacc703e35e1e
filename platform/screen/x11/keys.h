#pragma once

#include "platform/screen/x11/connection.h"

#include <string>

namespace x11
{
// Turns keys of the keyboard into VK_ codes and into the text that they type, with dead keys and input methods.
class Keyboard
{
public:
    explicit Keyboard(const Connection& connection);
    ~Keyboard();
    Keyboard(const Keyboard&) = delete;
    Keyboard& operator=(const Keyboard&) = delete;

    void SetFocus(bool focused);

    // VK_PROCESSKEY for a key without a code, 0 for one that only shifts levels.
    int Code(const XKeyEvent& event) const;
    std::wstring Text(XKeyEvent event) const;

private:
    const Connection& connection;
    XIM method = nullptr;
    XIC context = nullptr;
};
} // namespace x11
