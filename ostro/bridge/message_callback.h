#pragma once

#include "ostro/store/message_store.h"
#include "platform/windows/handles.h"

#include <string>

// A message that comes by itself.
struct PushMessage {
    std::string id;
    MVXHESK::PushKind kind;
    SIZE size;                  // of what it shows, in pixels of an ordinary display
    bool may_be_hidden = false; // for good
    std::wstring title = {};
    int duration = -1; // milliseconds; -1: until it is closed
};

// What the program may do itself before the service does it. Nothing has to be taken over but the archive.
class IMessageCallback
{
public:
    virtual ~IMessageCallback() = default;

    // True: done, and the page goes on as if it had done it.
    virtual bool OnPageCommand(const std::wstring& /*command*/, const std::wstring& /*parameters*/,
                               const std::wstring& /*message*/, HWND /*page*/)
    {
        return false;
    }
    virtual void OnMessageViewed(pugi::xml_node /*message*/) {}
    virtual void ShowArchive() = 0; // until it is closed
    virtual void CloseArchive() = 0;
    virtual bool IsOptInHandled() { return false; }
    virtual bool OnPushMessage(const PushMessage&) { return false; }
};
