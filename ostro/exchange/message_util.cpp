#include "ostro/exchange/message_util.h"

#include "ostro/exchange/schema_check.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/text.h"

#include <cstdio>
#include <cstdlib>
#include <sys/utsname.h>

namespace MVXHESK
{

namespace
{

std::string os_version()
{
    utsname system;
    int major = 0, minor = 0, build = 0;
    if (uname(&system) != 0 || std::sscanf(system.release, "%d.%d.%d", &major, &minor, &build) < 2)
        return {};
    return std::to_string(major) + "." + std::to_string(minor) + "." + std::to_string(build) + ".0";
}

// "DE" of "de_DE.UTF-8".
std::string country_code()
{
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (const char* value = std::getenv(name); value && *value) {
            const std::string locale = value;
            const size_t start = locale.find('_');
            return start == std::string::npos ? "" : locale.substr(start + 1, locale.find_first_of(".@") - start - 1);
        }
    return {};
}

std::string filter(const std::string& type, const std::string& value)
{
    return "<filter type=\"" + type + "\" value=\"" + value + "\" />\n";
}

} // namespace

void CMsgUtil::SetTimestampFromStore(const pugi::xml_document& document)
{
    m_timestamp = GetLatestTimestampText(document);
}

std::string CMsgUtil::ServerAddress() const
{
    return wide_to_utf8(ReadString(HKEY_LOCAL_MACHINE, m_product.key, L"MessageServerURL"));
}

uint32_t CMsgUtil::RequestVersion() const
{
    return ReadDword(HKEY_LOCAL_MACHINE, m_product.key, L"RequestVersion").value_or(3);
}

std::string CMsgUtil::Expand(const std::wstring& text) const
{
    return wide_to_utf8(m_product.tokens ? m_product.tokens->ReplaceTokens(text) : std::wstring());
}

std::string CMsgUtil::BuildPreloadRequest() const
{
    const uint32_t version = RequestVersion();
    if (version < 1 || version > 3)
        return {};
    return version == 3 ? "<request version=\"3\" type=\"preload_messages\" />\n"
                        : "<request version=\"1\" type=\"preload_messages\" />\n";
}

std::string CMsgUtil::BuildMessagesRequest(bool reset) const
{
    const uint32_t version = RequestVersion();
    if (version < 1 || version > 3)
        return {};
    return "<request version=\"" + std::to_string(version) + "\" type=\"messages\">\n" +
           filter("timestamp", reset ? "0" : m_timestamp) +
           (m_update_only && !reset ? filter("msgtype", "Update") : "") + "</request>\n";
}

std::string CMsgUtil::BuildSystemInfo(bool identify, bool online) const
{
    return std::string("<systeminfo version=\"1\" online=\"") + (online ? "true" : "false") + "\" os_version=\"" +
           os_version() + "\" hwfpid=\"" + (identify ? Expand(L"<HWID>") : "") + "\" countrycode=\"" + country_code() +
           "\" />\n";
}

std::string CMsgUtil::BuildVarnInfo(bool identify) const
{
    return "custid=\"" + (identify ? Expand(L"<VARNCUSTID>") : "") + "\" productid=\"" + Expand(L"<VARNPRODUCT>") +
           "\" servicetag=\"" + (identify ? Expand(L"<VARNSERVICETAG>") : "") + "\"";
}

std::string CMsgUtil::BuildProductManifest(bool identify) const
{
    return "<productmanifest version=\"1\">\n <varninfo " + BuildVarnInfo(identify) + " /> \n</productmanifest>";
}

std::string CMsgUtil::BuildMultipartRequest(const std::string& requests, bool identify) const
{
    // Whoever hears it is reachable.
    return "<?xml version=\"1.0\" encoding=\"utf-8\" ?>\n<multipart>\n" + BuildProductManifest(identify) + "\n" +
           BuildSystemInfo(identify, true) + "\n" + requests + "\n</multipart>";
}

void CMsgUtil::RefreshProductManifest()
{
    const std::string manifest = BuildProductManifest(true);
    m_store.GetFilter().SetProductManifest(manifest);
    if (m_product.policies)
        m_product.policies->LoadConditionData(manifest);
}

void CMsgUtil::RefreshSystemInfo()
{
    m_store.GetFilter().SetSystemInfo(BuildSystemInfo(true, m_online));
}

ExchangeOrder CMsgUtil::PrepareExchange(const Permit& permit, bool preload, bool reset)
{
    const bool identify = permit.MayIdentify();
    const CMsgPolicy policy(m_product.policies);
    m_message_tracker.reset();
    m_feature_tracker.reset();
    m_preload = preload;
    if (reset)
        m_timestamp = "0";
    std::string requests = preload ? BuildPreloadRequest() : BuildMessagesRequest(reset);
    if (!preload && identify && policy.AllowsMessageTracking()) {
        m_message_tracker = std::make_unique<WMsgTracker>();
        m_message_tracker->SetBaseKey(m_product.key);
        requests += wide_to_utf8(m_message_tracker->BuildRequest());
    }
    if (!preload && identify && policy.AllowsFeatureUsageTracking()) {
        m_feature_tracker = std::make_unique<WFeatureTracker>();
        m_feature_tracker->SetBaseKey(m_product.key);
        requests += wide_to_utf8(m_feature_tracker->BuildRequest());
    }
    requests += "<request version=\"1\" type=\"message_policy\" />\n";

    ExchangeOrder order{permit, BuildMultipartRequest(requests, identify), {}, {}};
    for (const CMessageStorageInfo* storage : m_product.storages)
        order.rules.storages.push_back(*storage);
    if (m_product.tokens)
        for (const wchar_t* name : {L"ProductTitle", L"LangPath", L"IsProduct", L"HWID", L"FeatureID", L"Version",
                                    L"TotalLaunchCount", L"VARNCUSTID", L"VARNPRODUCT", L"VARNSERVICETAG"})
            order.rules.tokens[name] = m_product.tokens->ReplaceTokens(L"<" + std::wstring(name) + L">");
    order.rules.product_manifest = BuildProductManifest(true); // for conditions; it stays here
    order.rules.system_info = BuildSystemInfo(true, true);
    order.rules.preload = preload;
    order.rules.update_only = m_update_only;
    order.rules.auto_update = m_auto_update;
    if (IsSchemaValidationEnabled(m_product.key)) {
        const std::wstring folder = utf8_to_wide(Expand(L"<LangPath>"));
        order.rules.response_schema = GetSchemaLocation(m_product.key, SchemaKind::response, folder);
        const std::wstring definition = GetSchemaLocation(m_product.key, SchemaKind::workflow, folder);
        if (FileExists(definition)) // only a server knows how its workflows are defined
            order.rules.workflow_schema = definition;
    }
    if (ReadString(HKEY_LOCAL_MACHINE, m_product.key, L"CommunicationDump").starts_with(L"Enabled"))
        order.dump_folder = GetPrivateFolder();
    return order;
}

bool CMsgUtil::FinishExchange(const ExchangeResult& result)
{
    m_online = result.online;
    RefreshSystemInfo();
    if (m_message_tracker && result.message_tracking)
        m_message_tracker->OnResponse(*result.message_tracking);
    if (m_feature_tracker && result.feature_usage)
        m_feature_tracker->OnResponse(*result.feature_usage);
    m_message_tracker.reset();
    m_feature_tracker.reset();
    if (!result.policies.empty())
        CMsgPolicy(m_product.policies).ApplyPolicies(result.policies);
    if (!result.has_new_set)
        return false;
    if (!m_preload)
        CommitCacheNumber(false);
    return true;
}

void CMsgUtil::SetCacheNumber(bool current)
{
    for (CMessageStorageInfo* storage : m_product.storages)
        storage->SetCacheNumber(current);
}

void CMsgUtil::CommitCacheNumber(bool current) const
{
    for (const CMessageStorageInfo* storage : m_product.storages)
        storage->CommitCacheNumber(current);
}

} // namespace MVXHESK
