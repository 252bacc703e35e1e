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
    uint32_t Changes() const { return changes; }
    bool IsWanted() const { return !waiting.empty(); }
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

    const Connection& connection;
    Atom clipboard, targets, utf8, plain_text, png, incremental, transfer_property;
    int owner_event = -1;
    uint32_t changes = 0;
    bool owned = false;
    ClipboardContents contents;
    std::vector<XSelectionRequestEvent> waiting; // for a picture that follows
    std::map<std::pair<Window, Atom>, Transfer> transfers;
};
} // namespace x11
