#pragma once

#include "ostro/exchange/http_client.h"
#include "ostro/store/message_filter.h"
#include "ostro/store/storage_folders.h"
#include "ostro/store/xml_files.h"

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace MVXHESK
{

// How an answer is to be read. Plain data, so that a worker shares nothing with anybody.
struct ReadingRules {
    std::vector<CMessageStorageInfo> storages;   // the product's own first
    std::map<std::wstring, std::wstring> tokens; // for conditions that hold names between "<" and ">"
    std::string product_manifest, system_info;   // what conditions are about
    bool preload = false;                        // into the folder that a distributor fills, else into a cache
    bool current_cache = false;                  // else the one that stands by
    bool update_only = false;                    // the painter wants updates but no news
    bool auto_update = false;
    std::wstring response_schema, workflow_schema; // answers are held against them; empty: they aren't
};

// Turns a server's answer into files: the messages with their pages and downloads. A cache starts as a copy of the
// other one, so that nothing is read before it is complete.
class CMsgExtractor
{
public:
    CMsgExtractor(const ReadingRules& rules, const HttpClient& client, const Permit& permit);

    MsgResult Process(pugi::xml_document& answer);

    // Whether the cache holds a whole new set. A redirect to nowhere succeeds and leaves nothing to switch to.
    bool HasNewSet() const { return m_written; }

    struct Update {
        std::string id, path; // of the page with the job, below the folder of messages
    };
    const std::vector<Update>& Updates() const { return m_updates; }

    // Notes what is wrong with an answer, which is read all the same.
    void ValidateResponse(const std::string& file);
    const std::vector<std::wstring>& Complaints() const { return m_complaints; }

private:
    struct Kind {
        const wchar_t *folder, *file;
        const char *root, *message; // elements
        const char* list;           // of all that stay valid
    };
    static const Kind kMessages, kWorkflow;

    pugi::xml_node Response(const pugi::xml_document& answer) const;
    void ExpandConditions(const CMessageStorageInfo& storage, pugi::xml_document& answer) const;
    MsgResult ProcessResponse(const CMessageStorageInfo& storage, const pugi::xml_document& answer, int version,
                              int depth);
    MsgResult ProcessMessages(const CMessageStorageInfo& storage, pugi::xml_node response);
    MsgResult ProcessRedirects(const CMessageStorageInfo& storage, pugi::xml_node response, int version, int depth);
    const CMessageStorageInfo* FindStorage(pugi::xml_node redirect) const;
    MsgResult FetchRedirect(const CMessageStorageInfo& storage, const std::string& address, pugi::xml_document& answer);
    bool ValidateWorkflowDefinition(const std::wstring& file);

    MsgResult WriteStore(const CMessageStorageInfo& storage, pugi::xml_node messages, const Kind& kind);
    bool PrepareCacheFolder(const CMessageStorageInfo& storage, const Kind& kind);
    void FetchDownloads(const std::wstring& folder, pugi::xml_node messages) const;
    bool MergeMessages(const std::wstring& folder, pugi::xml_node stored, pugi::xml_node messages,
                       const Kind& kind) const;
    MsgResult PruneStore(const CMessageStorageInfo& storage, const std::vector<std::string>& ids,
                         const Kind& kind) const;
    void CollectUpdates(pugi::xml_node stored);

    const ReadingRules& m_rules;
    const HttpClient& m_client;
    const Permit& m_permit;
    CMsgFilter m_filter;
    std::set<std::wstring> m_prepared;
    std::vector<std::string> m_ids; // messages that stay valid
    bool m_ids_complete = true;
    bool m_written = false;
    int m_redirects = 0;
    std::vector<Update> m_updates;
    std::vector<std::wstring> m_complaints;
};

} // namespace MVXHESK
