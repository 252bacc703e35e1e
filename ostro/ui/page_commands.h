#pragma once

#include "ostro/bridge/messaging_system.h"
#include "ostro/ui/html_dialog.h"

#include <map>
#include <string>

// What links of the service's pages ask for: "heskcmd://Cancel?confirm=no". Names of commands ignore case. A value may
// stand between quotes, and then hold "&".
struct CHeskCommand {
    enum Kind {
        kNoCommand = -2,
        kUnknown = -1,
        kBrowse = 0,
        kCancel,
        kContinue,
        kStoreParam,
        kSetCookie,
        kConnect,
        kFullBrowse,
        kShowMsgDetail,
        kDownload,
        kPrivacy,
        kOpenDocument,
        kCheckForUpdates,
        kMoveWindow
    };

    static CHeskCommand Parse(const std::wstring& address, const std::wstring& location);

    std::wstring Parameter(const std::wstring& name) const;
    bool IsRefused(const std::wstring& parameter) const; // "no" or "false"
    const wchar_t* Name() const;

    Kind kind = kNoCommand;
    std::map<std::wstring, std::wstring> parameters = {};
    std::wstring location = {}; // the page with the link
    std::wstring query = {};    // all parameters as they came
};

// Carries out what the links of one page ask for.
class CHeskPage
{
public:
    enum Result { kNothing = -1, kDone = 0, kCancelledByUser = 6, kNotConnected = 21 };

    CHeskPage(CMessagingSystem& system, CHeskHTMLDialog& dialog) : m_system(system), m_dialog(dialog) {}
    virtual ~CHeskPage() = default;

    // True: it was a command, known or not, and the page stays.
    bool OnBeforeNavigate2(const std::wstring& address, const std::wstring& location);
    bool Run(const std::wstring& address) { return OnBeforeNavigate2(address, {}); }
    int GetResult() const { return m_result; } // of the last command

protected:
    virtual bool ProcessCommand(const CHeskCommand& command); // false: not carried out
    // The program may want to do it itself.
    bool NotifyCallback(const CHeskCommand& command, const std::wstring& query, const std::wstring& message);

    CMessagingSystem& m_system;
    CHeskHTMLDialog& m_dialog;
    int m_result = kNothing;
    std::map<std::wstring, std::wstring> m_stored; // by StoreParam

private:
    void Browse(const CHeskCommand& command);
    void Cancel(const CHeskCommand& command);
    void Connect(const CHeskCommand& command);
    void FullBrowse(const CHeskCommand& command);
    void StartDownload(const CHeskCommand& command);
    void TellNotConnected();
};

// The painter's answers about messages and updates.
class CHeskOptInOutPage : public CHeskPage
{
public:
    using CHeskPage::CHeskPage;

protected:
    bool ProcessCommand(const CHeskCommand& command) override;
};

// A page with messages counts what is clicked on it, and stands still meanwhile. `kind`: "Center", "Push" or
// "ResourceCenter".
class CHeskMessagePage : public CHeskPage
{
public:
    CHeskMessagePage(CMessagingSystem& system, CHeskHTMLDialog& dialog, std::wstring kind)
        : CHeskPage(system, dialog), m_kind(std::move(kind))
    {
    }

protected:
    bool ProcessCommand(const CHeskCommand& command) override;

private:
    bool Carry(const CHeskCommand& command);

    const std::wstring m_kind;
};
