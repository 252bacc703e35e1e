#pragma once

#include "ostro/bridge/message_callback.h"
#include "ostro/exchange/message_data.h"
#include "ostro/ui/ui_timer.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

class CMsgCtrWnd;
class CPushMsgDlg;

// Everything that the program and the service's own pages do with messages. It lives on the UI thread.
class CMessagingSystem : public WTokenValueProvider
{
public:
    explicit CMessagingSystem(std::string authority = {}, HttpClient::Limits limits = {}); // as for HttpClient
    ~CMessagingSystem() override; // ends what runs, and closes its windows

    void Init(const std::wstring& application_context) { m_data.Util().SetAppContext(application_context); }
    WHeskCoreBase& CreateCore(const CoreTexts& texts);
    WHeskCoreBase* Core() const { return m_core; }
    MVXHESK::CMessageData& GetMessageData() { return m_data; }
    void SetCallback(IMessageCallback* callback) { m_callback = callback; } // not owned
    IMessageCallback* Callback() const { return m_callback; }

    bool LoadMessages(); // and fetches new ones when they are due
    void RecordLaunch(int point);

    // What pages ask for. A message that isn't there has no attributes.
    MVXHESK::MessageList GetMessages(const std::string& type, bool apply_filter, const std::string& context = {});
    MVXHESK::MessageList SelectMessages(const std::string& context); // of every type
    pugi::xml_node FindMessage(const std::string& id);               // as it was at the last load
    std::optional<std::string> GetContentAttributeById(const std::string& id, const std::string& type,
                                                       const char* name);
    std::optional<std::string> GetMainContentAttributeById(const std::string& id, const char* name);
    std::wstring ResolveContentPath(const std::string& relative);
    std::wstring GetMessageFolder(const std::string& id);                             // of its body
    std::optional<std::string> GetMessageBody(const std::string& type, size_t index); // its first line

    void TrackEvent(const std::string& id, const std::wstring& source, const std::wstring& event);
    bool HasTrackedActivity(const std::string& id, const std::wstring& source, const std::wstring& event) const;
    void SetDoNotDisplay(const std::string& id);
    void OnMessageViewed(pugi::xml_node message);
    int GetJobState(const std::wstring& job) const;
    std::wstring GetHighPriorityIcon() const;

    std::optional<std::string> GetPolicyValue(const std::string& name) const;
    bool SetPolicyValue(const std::string& name, const std::string& value);

    // The painter's own answer to both questions: it makes and ends the consent, and the policies follow it.
    bool SetOptIn(const Choices& choices);
    Choices GetOptIn() const;

    std::optional<std::wstring> GetTokenValue(const std::wstring& name) override; // "AppContext"
    // For an address that is to be opened. Who the painter is stays out of it, unless it goes to the message server
    // and the painter agreed to messages.
    std::wstring ExpandTokens(const std::wstring& address);

    // Asks the server now, and shows what there is, or that there is nothing. True: there are updates.
    bool CheckForUpdates();
    bool IsAsking() const; // this program, or another one of the same user
    HttpClient Client() const { return HttpClient(m_authority, m_limits); }

    // At the program's start (0) and end (1).
    enum class PushParts { both = 0, bubble = 1, popup = 2 };
    int ShowPushMessages(int trigger, PushParts parts);
    int LaunchPendingJobs(int trigger); // -1: nothing started, 37: the download manager works on one

    // Pages: those that came with the messages, else the program's own.
    std::wstring FindPage(const std::string& name, const std::wstring& file);
    std::wstring OwnPage(const std::wstring& file) const;

    // Windows with messages inside another one. Null: there is no such page.
    HWND OpenMessageCenter(const RECT& rect, HWND parent);
    HWND OpenMessageArchive(const RECT& rect, HWND parent, const std::string& id);
    HWND OpenMessageWindow(const RECT& rect, HWND parent, const std::string& id, const std::wstring& page);
    HWND OpenHtmlWindow(const RECT& rect, HWND parent, const std::wstring& address);
    void DestroyMessageCenter();
    void DestroyArchiveWindow();
    void DestroyMessageWindow();
    void DestroyHtmlWindow();
    void SetArchiveTypeFilter(const std::string& type) { m_archive_type = type; } // of the next archive
    void RefreshArchive();                                                        // the open one becomes the next
    void SetMessageRotation(bool rotates);
    int OpenResourceCenter(const std::string& parameters, bool force, HWND parent); // -1: there is none

private:
    struct Place {
        RECT rect;
        HWND parent;
    };
    HWND CreateMessageWindow(std::unique_ptr<CMsgCtrWnd>& slot, const Place& place, const std::wstring& kind,
                             const std::wstring& address);
    void ChooseForArchive(CMsgCtrWnd& archive);
    std::optional<ExchangeResult> AskServer(HWND parent);
    void ForgetCounts();

    std::wstring GetJobParamsPath(const std::wstring& job) const;
    int LaunchDownloadManager(const std::wstring& job, int trigger);
    int LaunchDownloadManagers(const std::vector<std::wstring>& jobs, int trigger);
    int LaunchStartedJobs(const std::vector<std::wstring>& jobs, int trigger);
    std::vector<std::wstring> ListJobsWithTrigger(const std::vector<std::wstring>& jobs, int trigger) const;

    bool IsAutoUpdateEnabled() const;
    struct PushedTypes {
        bool news, updates;
    };
    PushedTypes MayPush() const;
    bool IsPushDue(pugi::xml_node message) const;
    pugi::xml_node FindPushMessage(const MVXHESK::MessageList& messages, const char* trigger) const;
    bool IsTakenByProgram(const PushMessage& message);
    void ShowPopupMessage(int trigger);
    void ShowBubbleMessage();

    std::string m_authority;
    HttpClient::Limits m_limits;
    MVXHESK::CMessageData m_data;
    WHeskCoreBase* m_core = nullptr; // the message data's
    IMessageCallback* m_callback = nullptr;
    WTokenReplacer m_tokens;

    std::unique_ptr<CMsgCtrWnd> m_center, m_archive, m_message, m_html;
    std::string m_archive_type, m_archive_ids; // what the next archive shows
    std::unique_ptr<CPushMsgDlg> m_bubble;
    UiTimer m_bubble_timer;
    bool m_popup_shown = false; // in this run
};
