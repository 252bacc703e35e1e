#pragma once

#include "ostro/bridge/message_callback.h"
#include "ostro/ui/html_dialog.h"
#include "ostro/ui/javascript_ext.h"
#include "ostro/ui/ui_timer.h"

#include <functional>
#include <string>

// The painter chooses whether there are messages and updates. The page is always the program's own: a server may not
// ask for this in words of its own.
class COptInOutDlg : public WDIMsgUXDlg
{
public:
    COptInOutDlg(CMessagingSystem& system, HWND owner);

protected:
    bool OnInitDialog() override;
    void OnDocumentComplete(const std::wstring& address) override;

private:
    void TakeAnswers();
};

void show_opt_in_dialog(CMessagingSystem& system, HWND owner); // unless the program has its own

// A message that comes by itself: in the middle until it is closed, or in a corner for a while.
class CPushMsgDlg : public WDIMsgUXDlg
{
public:
    CPushMsgDlg(CMessagingSystem& system, HWND owner, PushMessage message);

    void OnCloseTimer();

protected:
    bool OnInitDialog() override;
    void OnTitleChange(const std::wstring& title) override; // the message's own
    void OnDocumentComplete(const std::wstring& address) override;
    bool OnBeforeNavigate2(const std::wstring& address) override;
    void OnOK() override { CloseWindow(kProceeded); }
    bool AdjustWizardSize() override { return false; }

private:
    void MoveToCorner();

    const PushMessage m_message;
    CJavascriptExt m_script;
    UiTimer m_timer;
    int m_elapsed = 0;
};

// Stands there while the server is asked, and ends by itself.
class CCheckForUpdatesDlg : public WDIMsgUXDlg
{
public:
    CCheckForUpdatesDlg(CMessagingSystem& system, HWND owner);

protected:
    bool OnInitDialog() override;

private:
    UiTimer m_timer;
};

class CNoUpdatesDlg : public WDIMsgUXDlg
{
public:
    CNoUpdatesDlg(CMessagingSystem& system, HWND owner);

protected:
    bool OnInitDialog() override;
    void OnOK() override { CloseWindow(kProceeded); }
};

// Messages inside a window of somebody else.
class CMsgCtrWnd : public CHeskHTMLDialog
{
public:
    CMsgCtrWnd(CMessagingSystem& system, HWND parent, const RECT& place, const std::wstring& kind);

    void SetCategory(const std::string& category) { m_category = category; }
    void SetMessageIDList(const std::string& ids) { m_ids = ids; }
    void SetPageURL(const std::wstring& address); // shows with ShowPage
    bool ShowPage() { return NavigateTo(m_address); }
    void OnClose(std::function<void()> tell) { m_close = std::move(tell); }
    void CloseWindow(int result) override;

protected:
    bool OnInitDialog() override { return ShowPage(); }
    void OnDocumentComplete(const std::wstring& address) override;
    bool OnBeforeNavigate2(const std::wstring& address) override;

private:
    CJavascriptExt m_script;
    std::string m_category, m_ids;
    std::wstring m_address;
    std::function<void()> m_close;
};
