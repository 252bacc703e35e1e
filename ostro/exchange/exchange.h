#pragma once

#include "ostro/exchange/extractor.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

// One request to the message server, and what its answer brings. The UI thread writes the order and takes the result;
// in between a worker touches nothing but the order, the net, and the folder that stands by.

struct ExchangeOrder {
    Permit permit; // with the server's address
    std::string request;
    MVXHESK::ReadingRules rules;
    std::wstring dump_folder; // where a distributor wants to see request and answer; empty: nowhere
};

struct ExchangeResult {
    MsgResult outcome{1, {}}; // 1: another exchange runs, or this one was cut short
    bool online = false;
    bool has_new_set = false;
    std::optional<std::wstring> message_tracking, feature_usage; // what the server says to the counts
    std::string policies;                                        // XML; empty when there are none
    std::vector<MVXHESK::CMsgExtractor::Update> updates;
    std::vector<std::wstring> complaints; // for whoever looks for faults of a server
};

ExchangeResult ExchangeWithServer(const ExchangeOrder& order, const HttpClient& client);

// Among all programs of this user.
class ExchangeMutex
{
public:
    ExchangeMutex();
    ~ExchangeMutex();
    ExchangeMutex(const ExchangeMutex&) = delete;
    explicit operator bool() const { return m_file >= 0; }
    bool IsTaken() const { return m_taken; } // somebody else has it

private:
    int m_file = -1;
    bool m_taken = false;
};
