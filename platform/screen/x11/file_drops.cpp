#include "platform/screen/x11/file_drops.h"

#include "platform/toolbox/file_names.h"
#include "platform/toolbox/text.h"

#include <X11/Xatom.h>

#include <cstdlib>

namespace x11
{
namespace
{
constexpr long protocol_version = 5;

std::string unescaped(std::string_view text)
{
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '%' && i + 2 < text.size()) {
            const std::string digits(text.substr(i + 1, 2));
            plain += char(std::strtol(digits.c_str(), nullptr, 16));
            i += 2;
        } else {
            plain += text[i];
        }
    }
    return plain;
}
} // namespace

std::vector<std::wstring> paths_of_uri_list(std::string_view list)
{
    constexpr std::string_view scheme = "file://";
    std::vector<std::wstring> paths;
    while (!list.empty()) {
        const size_t end = std::min(list.find_first_of("\r\n"), list.size());
        std::string_view line = list.substr(0, end);
        list.remove_prefix(std::min(end + 1, list.size()));
        if (!line.starts_with(scheme))
            continue;
        line.remove_prefix(scheme.size());
        const size_t path = line.find('/'); // behind the host
        if (path != std::string_view::npos)
            paths.push_back(file_name_to_wide(unescaped(line.substr(path))));
    }
    return paths;
}

FileDrops::FileDrops(const Connection& connection)
    : m_connection(connection),
      m_enter(connection.Intern("XdndEnter")),
      m_position(connection.Intern("XdndPosition")),
      m_status(connection.Intern("XdndStatus")),
      m_leave(connection.Intern("XdndLeave")),
      m_drop(connection.Intern("XdndDrop")),
      m_finished(connection.Intern("XdndFinished")),
      m_action_copy(connection.Intern("XdndActionCopy")),
      m_selection(connection.Intern("XdndSelection")),
      m_uri_list(connection.Intern("text/uri-list")),
      m_transfer_property(connection.Intern("DROP_TRANSFER"))
{
    XChangeProperty(connection.display, connection.window, connection.Intern("XdndAware"), XA_ATOM, 32, PropModeReplace,
                    reinterpret_cast<const uint8_t*>(&protocol_version), 1);
}

void FileDrops::AnswerPosition(const XClientMessageEvent& event)
{
    const long packed = event.data.l[2];
    Window child;
    int x = 0, y = 0;
    XTranslateCoordinates(m_connection.display, m_connection.root, m_connection.window, int(packed >> 16 & 0xFFFF),
                          int(packed & 0xFFFF), &x, &y, &child);
    m_place = {x, y};
    XEvent answer{};
    answer.xclient.type = ClientMessage;
    answer.xclient.window = m_source;
    answer.xclient.message_type = m_status;
    answer.xclient.format = 32;
    answer.xclient.data.l[0] = long(m_connection.window);
    answer.xclient.data.l[1] = m_offers_files;
    answer.xclient.data.l[4] = m_offers_files ? long(m_action_copy) : 0;
    XSendEvent(m_connection.display, m_source, 0, 0, &answer);
}

void FileDrops::Finish(bool accepted)
{
    XEvent answer{};
    answer.xclient.type = ClientMessage;
    answer.xclient.window = m_source;
    answer.xclient.message_type = m_finished;
    answer.xclient.format = 32;
    answer.xclient.data.l[0] = long(m_connection.window);
    answer.xclient.data.l[1] = accepted;
    answer.xclient.data.l[2] = accepted ? long(m_action_copy) : 0;
    XSendEvent(m_connection.display, m_source, 0, 0, &answer);
    XFlush(m_connection.display);
    m_source = 0;
}

bool FileDrops::TakeEvent(const XEvent& event, std::optional<ScreenInput>* input)
{
    if (event.type == SelectionNotify && event.xselection.selection == m_selection) {
        const Property list = read_property(m_connection, m_connection.window, m_transfer_property, true);
        ScreenInput dropped;
        dropped.kind = ScreenInput::Kind::Drop;
        dropped.time = uint32_t(event.xselection.time);
        dropped.place = m_place;
        dropped.paths = paths_of_uri_list({reinterpret_cast<const char*>(list.bytes.data()), list.bytes.size()});
        Finish(!dropped.paths.empty());
        if (!dropped.paths.empty())
            *input = std::move(dropped);
        return true;
    }
    if (event.type != ClientMessage)
        return false;
    const XClientMessageEvent& message = event.xclient;
    if (message.message_type == m_enter) {
        m_source = Window(message.data.l[0]);
        m_offers_files = false;
        for (int i = 2; i < 5; ++i)
            m_offers_files |= Atom(message.data.l[i]) == m_uri_list;
        if (message.data.l[1] & 1) { // more than three types
            const Property types = read_property(m_connection, m_source, m_connection.Intern("XdndTypeList"));
            for (size_t i = 0; i + 4 <= types.bytes.size(); i += 4)
                m_offers_files |= *reinterpret_cast<const uint32_t*>(&types.bytes[i]) == m_uri_list;
        }
    } else if (message.message_type == m_position) {
        m_source = Window(message.data.l[0]);
        AnswerPosition(message);
    } else if (message.message_type == m_leave) {
        m_source = 0;
    } else if (message.message_type == m_drop) {
        if (m_offers_files)
            XConvertSelection(m_connection.display, m_selection, m_uri_list, m_transfer_property, m_connection.window,
                              Time(message.data.l[2]));
        else
            Finish(false);
    } else {
        return false;
    }
    return true;
}
} // namespace x11
