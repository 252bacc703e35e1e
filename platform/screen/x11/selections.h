#pragma once

#include "platform/screen/back_end.h"
#include "platform/screen/x11/connection.h"

#include <map>
#include <vector>

namespace x11
{
// The clipboard that all programs share. Large contents travel in pieces, in both directions.
class Clipboard
{
public:
    explicit Clipboard(const Connection& connection);

    ClipboardContents Read(bool want_text, bool want_picture);
    void Offer(ClipboardContents contents);
    uint32_t Changes() const { return m_changes; }
    bool IsWanted() const { return !m_waiting.empty(); }
    bool TakeEvent(const XEvent& event);
    void HandOver(); // to the desktop's clipboard manager, which keeps it when the program ends

private:
    struct Transfer {
        Atom type;
        std::vector<uint8_t> rest;
    };

    std::vector<uint8_t> Fetch(Atom type);
    std::vector<uint8_t> FetchPieces();
    void Answer(const XSelectionRequestEvent& request);
    void AnswerWaiting();
    Atom Put(const XSelectionRequestEvent& request, Atom property);
    void SendNextPiece(Window window, Atom property);

    const Connection& m_connection;
    Atom m_clipboard, m_targets, m_utf8, m_plain_text, m_png, m_incremental, m_transfer_property;
    int m_owner_event = -1;
    uint32_t m_changes = 0;
    bool m_owned = false;
    ClipboardContents m_contents;
    std::vector<XSelectionRequestEvent> m_waiting; // for a picture that follows
    std::map<std::pair<Window, Atom>, Transfer> m_transfers;
};
} // namespace x11
