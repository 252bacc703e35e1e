#pragma once

#include "ostro/bridge/core.h"
#include "ostro/exchange/message_util.h"

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <thread>

namespace MVXHESK
{

// The messages of the running product: it decides when new ones are fetched, has a worker do it, and books what came.
// One at a time; for the UI thread, whose messages have to be dispatched for a result to arrive.
class CMessageData
{
public:
    // `authority` as for HttpClient.
    explicit CMessageData(std::string authority = {}, HttpClient::Limits limits = {});
    ~CMessageData(); // stops a transfer and waits for its end
    CMessageData(const CMessageData&) = delete;

    // There is a core from then on, for settings and tokens; HasMessages tells whether the product brings the rest.
    WHeskCoreBase& CreateCore(const CoreTexts& texts);
    bool HasMessages() const { return m_has_messages; }
    WHeskCoreBase* GetCurrentCore() const { return m_cores.Current(); }
    WHeskCoreMap& Cores() { return m_cores; }

    const pugi::xml_document* LoadMessageStore(); // of the current folder, or what a distributor delivered
    CMsgXMLHandler& Store() { return m_util->Store(); }
    CMsgUtil& Util() { return *m_util; }
    CMsgPolicy Policy() { return CMsgPolicy(&GetCurrentCore()->GetPolicies()); }
    WMsgTracker Tracker() const; // counts for this product
    int CountMessages(const std::string& type, bool all);

    // Once a day, when the painter agreed to it and nothing forbids it. `asked`: now, since the painter clicked.
    bool StartRetrieval(bool asked, bool update_only);
    void SetRetrievalEnabled(bool enabled); // switching it on starts one
    bool IsRetrieving() const { return m_worker.joinable(); }
    void OnRetrieved(std::function<void(const ExchangeResult&)> tell) { m_tell = std::move(tell); }
    void StopRetrieval();    // what it brings counts for nothing
    void OnChoicesChanged(); // ends what the painter no longer agrees to

    void SelectNewSet(); // reads what came last; without it, the next start does
    void RunUpdate(pugi::xml_node message, bool silent, bool current);

private:
    std::optional<Permit> AskForPermit(bool asked, bool& update_only);
    bool IsDue();
    bool StartWorker(const Permit& permit);
    void TakeResult();

    std::string m_authority;
    HttpClient::Limits m_limits;
    WHeskCoreMap m_cores;
    bool m_has_messages = false;
    bool m_enabled = true;
    std::unique_ptr<CMsgUtil> m_util;
    WHeskScheduleDataIter m_schedule;
    std::function<void(const ExchangeResult&)> m_tell;

    uintptr_t m_timer = 0;
    std::optional<Permit> m_permit; // the worker's
    bool m_has_new_set = false;     // in the folder that stands by
    std::atomic<bool> m_done = false;
    ExchangeResult m_result; // the worker's until it is done
    std::jthread m_worker;
};

} // namespace MVXHESK
