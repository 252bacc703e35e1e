#pragma once

#include "platform/screen/back_end.h"
#include "platform/screen/x11/connection.h"

#include <optional>

namespace x11
{
// Files that other programs drop on the window.
class FileDrops
{
public:
    explicit FileDrops(const Connection& connection);

    // `input` is set when a drop is complete. Tells whether the event belonged here.
    bool TakeEvent(const XEvent& event, std::optional<ScreenInput>* input);

private:
    void AnswerPosition(const XClientMessageEvent& event);
    void Finish(bool accepted);

    const Connection& connection;
    Atom enter, position, status, leave, drop, finished, action_copy, selection, uri_list, transfer_property;
    Window source = 0;
    bool offers_files = false;
    POINT place{};
};

// The local paths of a list of addresses, one a line.
std::vector<std::wstring> paths_of_uri_list(std::string_view list);
} // namespace x11
