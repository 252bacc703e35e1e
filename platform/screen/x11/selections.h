#pragma once

#include "platform/screen/back_end.h"
#include "platform/screen/x11/connection.h"

#include <array>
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
    // What another program was asked for. What it doesn't send in time may still come, and then counts as a change.
    struct Incoming {
        Atom property = 0; // where it is to arrive
        std::vector<uint8_t> bytes;
        bool in_pieces = false;
        bool complete = false;
        bool late = false; // nobody waits for it any more
    };

    std::vector<uint8_t> Fetch(Atom type);
    bool WaitForAnswer(uint64_t end, XEvent* event);
    bool IsAnswer(const XEvent& event) const;
    void TakeAnswer(const XSelectionEvent& answer);
    void TakePiece(Atom property);
    void Complete(Incoming& incoming);

    bool WantsPicture(const XSelectionRequestEvent& request) const;
    void Answer(const XSelectionRequestEvent& request);
    void AnswerWaiting();
    Atom Put(const XSelectionRequestEvent& request, Atom property);
    Atom PutSeveral(const XSelectionRequestEvent& request, Atom property);
    void SendNextPiece(Window window, Atom property);

    const Connection& m_connection;
    Atom m_clipboard, m_targets, m_multiple, m_utf8, m_plain_text, m_png, m_incremental;
    std::array<Atom, 16> m_transfer_properties; // in turn: a late answer is none to the next question
    size_t m_questions = 0;
    int m_owner_event = -1;
    uint32_t m_changes = 0;
    bool m_owned = false;
    ClipboardContents m_contents;
    std::vector<XSelectionRequestEvent> m_waiting; // for a picture that follows
    std::map<std::pair<Window, Atom>, Transfer> m_transfers;
    std::map<Atom, Incoming> m_incoming; // by type; what came in time is handed out at once, and goes
};
} // namespace x11
