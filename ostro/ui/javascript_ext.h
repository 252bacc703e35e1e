#pragma once

#include "ostro/store/message_store.h"
#include "ostro/ui/ui_timer.h"

#include <string>
#include <vector>

class CHeskHTMLDialog;
class CMessagingSystem;

// What pages with messages find beside themselves. The viewer runs no scripts, so what a script would do with it is
// done here: elements of a page with these ids get their contents, and its fields may name any of the functions.
//
//     msg_title, msg_body    the current message; its body goes into an inner frame "Content" when there is one
//     msg_list               links to all of them
//     msg_none               what stands there while there is none
//
// The page's address tells which messages it is about: "msgid=42", "MsgIDList=42,43" or "Category=Update".
class CJavascriptExt
{
public:
    CJavascriptExt(CMessagingSystem& system, CHeskHTMLDialog& dialog);

    void Fill(); // a page that just came
    bool TakeAddress(const std::wstring& address);

private:
    void DefineFunctions();
    void DefineMessageFunctions();
    void SelectMessages();
    void Show(size_t index);
    void Step(int way);
    void Rotate(bool rotates);
    std::string CurrentId() const;
    std::wstring ContentPath(const char* type) const; // of the current message; empty: it has none
    std::wstring Body() const;
    std::wstring ListOfLinks() const;

    CMessagingSystem& m_system;
    CHeskHTMLDialog& m_dialog;
    MVXHESK::MessageList m_messages;
    size_t m_current = 0;
    UiTimer m_rotation;
};
