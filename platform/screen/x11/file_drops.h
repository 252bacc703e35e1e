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

    const Connection& m_connection;
    Atom m_enter, m_position, m_status, m_leave, m_drop, m_finished, m_action_copy, m_selection, m_uri_list,
        m_transfer_property;
    Window m_source = 0;
    bool m_offers_files = false;
    POINT m_place{};
};

// The local paths of a list of addresses, one a line.
std::vector<std::wstring> paths_of_uri_list(std::string_view list);
} // namespace x11
