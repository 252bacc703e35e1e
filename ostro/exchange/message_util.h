#pragma once

#include "ostro/exchange/exchange.h"
#include "ostro/exchange/message_policy.h"
#include "ostro/store/message_store.h"
#include "ostro/tracking/feature_tracker.h"
#include "ostro/tracking/message_tracker.h"

namespace MVXHESK
{

// What a product gives the service; not owned.
struct ProductServices {
    std::wstring key; // of its settings
    const WTokenReplacer* tokens = nullptr;
    PolicyFiles* policies = nullptr;
    std::vector<CMessageStorageInfo*> storages; // its own first, then those of related products
};

// Writes the requests of a product and books what their answers bring. For the UI thread.
class CMsgUtil
{
public:
    explicit CMsgUtil(ProductServices product) : m_product(std::move(product)) {}

    CMsgXMLHandler& Store() { return m_store; }
    void SetAppContext(const std::wstring& context) { m_context = context; }
    const std::wstring& GetAppContext() const { return m_context; }
    void SetUpdateOnly(bool update_only) { m_update_only = update_only; }
    void SetAutoUpdate(bool auto_update) { m_auto_update = auto_update; }
    void SetTimestampFromStore(const pugi::xml_document& document); // only what is newer is asked for

    // As a distributor set it in the machine's settings; without one there is no service.
    std::string ServerAddress() const;

    // The parts of a request. Values stand in them as they are. Numbers of the computer and the customer, and counts,
    // go out only when the permit is one for messages.
    std::string BuildPreloadRequest() const;
    std::string BuildMessagesRequest(bool reset) const;
    std::string BuildSystemInfo(bool identify, bool online) const;
    std::string BuildVarnInfo(bool identify) const;
    std::string BuildProductManifest(bool identify) const;
    std::string BuildMultipartRequest(const std::string& requests, bool identify) const;

    // What the conditions of messages and policies are about.
    void RefreshProductManifest();
    void RefreshSystemInfo();

    // `reset` asks for all messages again.
    ExchangeOrder PrepareExchange(const Permit& permit, bool preload, bool reset);
    // True when there is a new set; the next start reads it, and this one after SetCacheNumber(false).
    bool FinishExchange(const ExchangeResult& result);
    static bool IsExchangeRunning() { return ExchangeMutex().IsTaken(); }

    void SetCacheNumber(bool current);
    void CommitCacheNumber(bool current) const;

private:
    std::string Expand(const std::wstring& text) const;
    uint32_t RequestVersion() const;

    ProductServices m_product;
    CMsgXMLHandler m_store;
    std::wstring m_context;
    std::string m_timestamp = "0";
    bool m_update_only = false, m_auto_update = false, m_online = false, m_preload = false;
    std::unique_ptr<WMsgTracker> m_message_tracker; // from the order to the answer
    std::unique_ptr<WFeatureTracker> m_feature_tracker;
};

} // namespace MVXHESK
