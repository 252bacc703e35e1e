#include "platform/screen/x11/selections.h"

#include "platform/screen/clock.h"
#include "platform/toolbox/text.h"

#include <X11/Xatom.h>
#include <X11/extensions/Xfixes.h>
#include <poll.h>

#include <algorithm>
#include <utility>

namespace x11
{
namespace
{
constexpr uint64_t patience = 2000;          // milliseconds for another program's answer
constexpr size_t largest_piece = 256 * 1024; // bytes

struct Wanted {
    Window window;
    int type;
    Atom property; // 0: any
};

int is_wanted(Display*, XEvent* event, XPointer data)
{
    const Wanted& wanted = *reinterpret_cast<const Wanted*>(data);
    if (event->type != wanted.type || event->xany.window != wanted.window)
        return 0;
    return event->type != PropertyNotify ||
           (event->xproperty.atom == wanted.property && event->xproperty.state == PropertyNewValue);
}

// Leaves all other events in their order.
bool wait_for(const Connection& connection, Wanted wanted, XEvent* event)
{
    const uint64_t end = clock_milliseconds() + patience;
    while (!XCheckIfEvent(connection.display, event, is_wanted, reinterpret_cast<XPointer>(&wanted))) {
        const uint64_t now = clock_milliseconds();
        if (now >= end)
            return false;
        pollfd socket{ConnectionNumber(connection.display), POLLIN, 0};
        poll(&socket, 1, int(std::min<uint64_t>(end - now, 50)));
    }
    return true;
}
} // namespace

Clipboard::Clipboard(const Connection& connection)
    : m_connection(connection),
      m_clipboard(connection.Intern("CLIPBOARD")),
      m_targets(connection.Intern("TARGETS")),
      m_utf8(connection.Intern("UTF8_STRING")),
      m_plain_text(connection.Intern("text/plain;charset=utf-8")),
      m_png(connection.Intern("image/png")),
      m_incremental(connection.Intern("INCR")),
      m_transfer_property(connection.Intern("CLIPBOARD_TRANSFER"))
{
    int first_event, first_error;
    if (!XFixesQueryExtension(connection.display, &first_event, &first_error))
        return;
    m_owner_event = first_event + XFixesSelectionNotify;
    XFixesSelectSelectionInput(connection.display, connection.window, m_clipboard, XFixesSetSelectionOwnerNotifyMask);
}

ClipboardContents Clipboard::Read(bool want_text, bool want_picture)
{
    if (m_owned)
        return m_contents;
    ClipboardContents read;
    if (want_text) {
        const std::vector<uint8_t> text = Fetch(m_utf8);
        read.text = utf8_to_wide({reinterpret_cast<const char*>(text.data()), text.size()});
    }
    if (want_picture)
        read.png = Fetch(m_png);
    return read;
}

std::vector<uint8_t> Clipboard::Fetch(Atom type)
{
    XEvent event;
    XConvertSelection(m_connection.display, m_clipboard, type, m_transfer_property, m_connection.window, CurrentTime);
    if (!wait_for(m_connection, {m_connection.window, SelectionNotify, 0}, &event) || event.xselection.property == 0)
        return {};
    Property property = read_property(m_connection, m_connection.window, m_transfer_property, true);
    return property.type == m_incremental ? FetchPieces() : std::move(property.bytes);
}

std::vector<uint8_t> Clipboard::FetchPieces()
{
    std::vector<uint8_t> all;
    XEvent event;
    while (wait_for(m_connection, {m_connection.window, PropertyNotify, m_transfer_property}, &event)) {
        const Property piece = read_property(m_connection, m_connection.window, m_transfer_property, true);
        if (piece.type == 0) // a notice of what has been read before
            continue;
        if (piece.bytes.empty())
            return all;
        all.insert(all.end(), piece.bytes.begin(), piece.bytes.end());
    }
    return {}; // half a picture is none
}

void Clipboard::Offer(ClipboardContents new_contents)
{
    m_contents = std::move(new_contents);
    XSetSelectionOwner(m_connection.display, m_clipboard, m_connection.window, CurrentTime);
    m_owned = XGetSelectionOwner(m_connection.display, m_clipboard) == m_connection.window;
    ++m_changes;
    AnswerWaiting();
}

void Clipboard::AnswerWaiting()
{
    if (m_contents.png_follows)
        return;
    for (const XSelectionRequestEvent& request : std::exchange(m_waiting, {}))
        Answer(request);
}

bool Clipboard::TakeEvent(const XEvent& event)
{
    if (event.type == m_owner_event) {
        const auto& notice = reinterpret_cast<const XFixesSelectionNotifyEvent&>(event);
        if (notice.owner != m_connection.window) // what this program offers was counted at once
            ++m_changes;
        return true;
    }
    if (event.type == SelectionRequest) {
        if (event.xselectionrequest.target == m_png && m_contents.png_follows)
            m_waiting.push_back(event.xselectionrequest);
        else
            Answer(event.xselectionrequest);
        return true;
    }
    if (event.type == SelectionClear) {
        m_owned = false;
        m_contents = {};
        AnswerWaiting();
        return true;
    }
    if (event.type == PropertyNotify && event.xproperty.state == PropertyDelete) {
        SendNextPiece(event.xproperty.window, event.xproperty.atom);
        return event.xproperty.window != m_connection.window;
    }
    return false;
}

void Clipboard::HandOver()
{
    const Atom manager = m_connection.Intern("CLIPBOARD_MANAGER");
    if (!m_owned || !XGetSelectionOwner(m_connection.display, manager))
        return;
    XConvertSelection(m_connection.display, manager, m_connection.Intern("SAVE_TARGETS"), 0, m_connection.window,
                      CurrentTime);
    // It fetches what it wants like any other program, and then says that it is done.
    for (const uint64_t end = clock_milliseconds() + patience; clock_milliseconds() < end;) {
        while (XPending(m_connection.display)) {
            XEvent event;
            XNextEvent(m_connection.display, &event);
            if (event.type == SelectionNotify && event.xselection.selection == manager)
                return;
            TakeEvent(event);
        }
        pollfd socket{ConnectionNumber(m_connection.display), POLLIN, 0};
        poll(&socket, 1, 50);
    }
}

void Clipboard::Answer(const XSelectionRequestEvent& request)
{
    XEvent answer{};
    answer.xselection.type = SelectionNotify;
    answer.xselection.requestor = request.requestor;
    answer.xselection.selection = request.selection;
    answer.xselection.target = request.target;
    answer.xselection.time = request.time;
    answer.xselection.property = Put(request, request.property ? request.property : request.target);
    XSendEvent(m_connection.display, request.requestor, 0, 0, &answer);
    XFlush(m_connection.display);
}

// The property that now holds what was asked for; 0 when it cannot be had.
Atom Clipboard::Put(const XSelectionRequestEvent& request, Atom property)
{
    if (request.target == m_targets) {
        std::vector<Atom> offered{m_targets};
        if (!m_contents.text.empty())
            offered.insert(offered.end(), {m_utf8, m_plain_text});
        if (!m_contents.png.empty() || m_contents.png_follows)
            offered.push_back(m_png);
        XChangeProperty(m_connection.display, request.requestor, property, XA_ATOM, 32, PropModeReplace,
                        reinterpret_cast<const uint8_t*>(offered.data()), int(offered.size()));
        return property;
    }
    std::vector<uint8_t> bytes;
    if (request.target == m_utf8 || request.target == m_plain_text) {
        const std::string text = wide_to_utf8(m_contents.text);
        bytes.assign(text.begin(), text.end());
    } else if (request.target == m_png) {
        bytes = m_contents.png;
    }
    if (bytes.empty())
        return 0;
    if (bytes.size() <= largest_piece) {
        XChangeProperty(m_connection.display, request.requestor, property, request.target, 8, PropModeReplace,
                        bytes.data(), int(bytes.size()));
        return property;
    }
    const long size = long(bytes.size());
    XSelectInput(m_connection.display, request.requestor, PropertyChangeMask);
    XChangeProperty(m_connection.display, request.requestor, property, m_incremental, 32, PropModeReplace,
                    reinterpret_cast<const uint8_t*>(&size), 1);
    m_transfers[{request.requestor, property}] = {request.target, std::move(bytes)};
    return property;
}

// An empty piece ends the transfer.
void Clipboard::SendNextPiece(Window window, Atom property)
{
    const auto found = m_transfers.find({window, property});
    if (found == m_transfers.end())
        return;
    Transfer& transfer = found->second;
    const size_t size = std::min(transfer.rest.size(), largest_piece);
    XChangeProperty(m_connection.display, window, property, transfer.type, 8, PropModeReplace, transfer.rest.data(),
                    int(size));
    XFlush(m_connection.display);
    transfer.rest.erase(transfer.rest.begin(), transfer.rest.begin() + ptrdiff_t(size));
    if (size == 0)
        m_transfers.erase(found);
}
} // namespace x11
