#include "platform/screen/x11/selections.h"

#include "platform/screen/clock.h"
#include "platform/toolbox/text.h"

#include <X11/Xatom.h>
#include <X11/extensions/Xfixes.h>
#include <poll.h>

#include <algorithm>
#include <cstring>
#include <string>
#include <utility>

namespace x11
{
namespace
{
constexpr uint64_t patience = 2000;           // milliseconds for another program's answer
constexpr size_t largest_piece = 256 * 1024;  // bytes
constexpr size_t largest_content = 512 << 20; // bytes

// Types, each followed by the property that it is to be put into.
std::vector<Atom> pairs_in(const Property& property)
{
    std::vector<Atom> pairs(property.format == 32 ? property.bytes.size() / 8 * 2 : 0);
    for (size_t i = 0; i < pairs.size(); ++i) {
        uint32_t atom;
        std::memcpy(&atom, &property.bytes[i * 4], 4);
        pairs[i] = atom;
    }
    return pairs;
}
} // namespace

Clipboard::Clipboard(const Connection& connection)
    : m_connection(connection),
      m_clipboard(connection.Intern("CLIPBOARD")),
      m_targets(connection.Intern("TARGETS")),
      m_multiple(connection.Intern("MULTIPLE")),
      m_utf8(connection.Intern("UTF8_STRING")),
      m_plain_text(connection.Intern("text/plain;charset=utf-8")),
      m_png(connection.Intern("image/png")),
      m_incremental(connection.Intern("INCR"))
{
    for (size_t i = 0; i < m_transfer_properties.size(); ++i)
        m_transfer_properties[i] = connection.Intern(("CLIPBOARD_TRANSFER_" + std::to_string(i)).c_str());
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
    if (const auto asked = m_incoming.find(type); asked != m_incoming.end())
        return asked->second.complete ? asked->second.bytes : std::vector<uint8_t>();
    Incoming& incoming = m_incoming[type];
    incoming.property = m_transfer_properties[m_questions++ % m_transfer_properties.size()];
    XConvertSelection(m_connection.display, m_clipboard, type, incoming.property, m_connection.window, CurrentTime);
    const uint64_t end = clock_milliseconds() + patience;
    for (XEvent event; !incoming.complete && WaitForAnswer(end, &event);)
        TakeEvent(event);
    if (!incoming.complete) {
        incoming.late = true;
        return {};
    }
    return std::move(m_incoming.extract(type).mapped().bytes);
}

// Leaves all other events in their order.
bool Clipboard::WaitForAnswer(uint64_t end, XEvent* event)
{
    const auto is_answer = [](Display*, XEvent* candidate, XPointer clipboard) -> int {
        return reinterpret_cast<const Clipboard*>(clipboard)->IsAnswer(*candidate);
    };
    for (uint64_t now; (now = clock_milliseconds()) < end;) {
        if (XCheckIfEvent(m_connection.display, event, is_answer, reinterpret_cast<XPointer>(this)))
            return true;
        pollfd socket{ConnectionNumber(m_connection.display), POLLIN, 0};
        poll(&socket, 1, int(std::min<uint64_t>(end - now, 50)));
    }
    return false;
}

bool Clipboard::IsAnswer(const XEvent& event) const
{
    if (event.type == SelectionNotify)
        return event.xselection.selection == m_clipboard;
    return event.type == PropertyNotify && event.xproperty.state == PropertyNewValue &&
           event.xproperty.window == m_connection.window &&
           std::ranges::find(m_transfer_properties, event.xproperty.atom) != m_transfer_properties.end();
}

void Clipboard::TakeAnswer(const XSelectionEvent& answer)
{
    const auto asked = m_incoming.find(answer.target);
    const bool refused = answer.property == 0;
    if (asked == m_incoming.end() || asked->second.complete || asked->second.in_pieces ||
        (!refused && answer.property != asked->second.property)) {
        if (!refused) // it answers what nobody wants to know any more
            XDeleteProperty(m_connection.display, m_connection.window, answer.property);
        return;
    }
    Incoming& incoming = asked->second;
    if (!refused) {
        Property property = read_property(m_connection, m_connection.window, answer.property, true);
        incoming.in_pieces = property.type == m_incremental;
        if (incoming.in_pieces)
            return;
        incoming.bytes = std::move(property.bytes);
    }
    Complete(incoming);
}

// An empty piece ends the transfer.
void Clipboard::TakePiece(Atom property)
{
    const auto asked = std::ranges::find_if(m_incoming, [&](const auto& each) {
        return each.second.property == property && each.second.in_pieces && !each.second.complete;
    });
    if (asked == m_incoming.end())
        return;
    const Property piece = read_property(m_connection, m_connection.window, property, true);
    if (piece.type == 0) // a notice of what has been read before
        return;
    Incoming& incoming = asked->second;
    incoming.bytes.insert(incoming.bytes.end(), piece.bytes.begin(), piece.bytes.end());
    const bool too_large = incoming.bytes.size() > largest_content;
    if (too_large)
        incoming.bytes = std::vector<uint8_t>(); // {} would keep the memory
    if (too_large || piece.bytes.empty())
        Complete(incoming);
}

void Clipboard::Complete(Incoming& incoming)
{
    incoming.complete = true;
    if (incoming.late && !incoming.bytes.empty())
        ++m_changes;
}

void Clipboard::Offer(ClipboardContents new_contents)
{
    m_contents = std::move(new_contents);
    m_incoming.clear();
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
        if (notice.owner != m_connection.window) { // what this program offers was counted at once
            ++m_changes;
            m_incoming.clear();
        }
        return true;
    }
    if (IsAnswer(event)) {
        if (event.type == SelectionNotify)
            TakeAnswer(event.xselection);
        else
            TakePiece(event.xproperty.atom);
        return true;
    }
    if (event.type == SelectionRequest) {
        if (m_contents.png_follows && WantsPicture(event.xselectionrequest))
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
        return event.xproperty.window != m_connection.window && event.xproperty.window != m_connection.root;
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
    for (uint64_t end = clock_milliseconds() + patience; clock_milliseconds() < end;) {
        while (XPending(m_connection.display)) {
            XEvent event;
            XNextEvent(m_connection.display, &event);
            if (event.type == SelectionNotify && event.xselection.selection == manager)
                return;
            if (TakeEvent(event)) // a large picture takes its time
                end = clock_milliseconds() + patience;
        }
        pollfd socket{ConnectionNumber(m_connection.display), POLLIN, 0};
        poll(&socket, 1, 50);
    }
}

bool Clipboard::WantsPicture(const XSelectionRequestEvent& request) const
{
    if (request.target != m_multiple)
        return request.target == m_png;
    const std::vector<Atom> pairs = pairs_in(read_property(m_connection, request.requestor, request.property));
    for (size_t i = 0; i < pairs.size(); i += 2)
        if (pairs[i] == m_png)
            return true;
    return false;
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
    if (request.target == m_multiple)
        return PutSeveral(request, property);
    if (request.target == m_targets) {
        std::vector<Atom> offered{m_targets, m_multiple};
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

// In the list that the property holds, 0 takes the place of each property that stays without its type.
Atom Clipboard::PutSeveral(const XSelectionRequestEvent& request, Atom property)
{
    const Property list = read_property(m_connection, request.requestor, property);
    std::vector<Atom> pairs = pairs_in(list);
    if (pairs.empty())
        return 0;
    for (size_t i = 0; i < pairs.size(); i += 2) {
        XSelectionRequestEvent part = request;
        part.target = pairs[i];
        pairs[i + 1] = pairs[i + 1] && part.target != m_multiple ? Put(part, pairs[i + 1]) : 0;
    }
    XChangeProperty(m_connection.display, request.requestor, property, list.type, 32, PropModeReplace,
                    reinterpret_cast<const uint8_t*>(pairs.data()), int(pairs.size()));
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
