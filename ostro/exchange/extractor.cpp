#include "ostro/exchange/extractor.h"

#include "ostro/exchange/schema_check.h"
#include "ostro/exchange/temporary_file.h"
#include "ostro/store/workflow_store.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"

#include <algorithm>
#include <cstring>
#include <filesystem>

namespace fs = std::filesystem;

namespace MVXHESK
{

namespace
{

constexpr int kMostRedirects = 20, kDeepestRedirect = 5;

// Elements of messages and of workflows differ in their prefix alone.
bool is_element(pugi::xml_node node, const char* name)
{
    const char* colon = std::strchr(node.name(), ':');
    return std::strcmp(colon ? colon + 1 : node.name(), name) == 0;
}

std::vector<pugi::xml_node> children(pugi::xml_node node, const char* name)
{
    std::vector<pugi::xml_node> found;
    for (const pugi::xml_node child : node.children())
        if (is_element(child, name))
            found.push_back(child);
    return found;
}

// Every `inner` within an `outer`, at any depth.
std::vector<pugi::xml_node> descendants(pugi::xml_node node, const char* outer, const char* inner)
{
    std::vector<pugi::xml_node> found;
    for (const pugi::xpath_node any : node.select_nodes(".//*"))
        if (is_element(any.node(), outer))
            std::ranges::copy(children(any.node(), inner), std::back_inserter(found));
    return found;
}

std::map<std::string, pugi::xml_node> by_id(const std::vector<pugi::xml_node>& messages)
{
    std::map<std::string, pugi::xml_node> found;
    for (const pugi::xml_node message : messages)
        found.emplace(GetMessageId(message), message);
    return found;
}

// Below zero counts as newest.
bool is_newer(pugi::xml_node message, pugi::xml_node stored)
{
    return uint64_t(GetModifiedTimestamp(message)) > uint64_t(GetModifiedTimestamp(stored));
}

bool is_status(pugi::xml_node response, const char* status)
{
    return same_word(response.attribute("status").value(), status);
}

// Times stay, since a server is asked for what is newer.
bool copy_folder(const fs::path& source, const fs::path& target)
{
    std::error_code error;
    if (!fs::is_directory(source, error))
        return true;
    for (fs::recursive_directory_iterator entry(source, error), end; !error && entry != end; entry.increment(error)) {
        const fs::path copy = target / entry->path().lexically_relative(source);
        if (entry->is_directory(error))
            fs::create_directories(copy, error);
        else if (!error && fs::copy_file(entry->path(), copy, error))
            fs::last_write_time(copy, fs::last_write_time(entry->path(), error), error);
        if (error)
            break;
    }
    return !error;
}

bool create_folder_of(const std::wstring& path)
{
    return !path.empty() && CreateFolderPath(path.substr(0, path.rfind(L'/')));
}

// The store keeps only where a page lies.
bool write_contents(const std::wstring& folder, pugi::xml_node message)
{
    for (pugi::xml_node content : descendants(message, "contents", "content")) {
        const std::string local = GetAttributeText(content, "localpath");
        if (local.empty())
            continue;
        const std::wstring path = path_below(folder, utf8_to_wide(local));
        if (!create_folder_of(path))
            return false;
        const std::string text = GetNodeText(content, ".");
        FileReplacement file(to_path(path));
        file.Write({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
        if (!file.Finish())
            return false;
        content.remove_children();
    }
    return true;
}

void replace_downloads(pugi::xml_node stored, pugi::xml_node messages)
{
    const std::vector<pugi::xml_node> added = children(messages, "downloads");
    if (added.empty())
        return;
    for (const pugi::xml_node old : children(stored, "downloads"))
        stored.remove_child(old);
    stored.append_copy(added.front());
}

// Pages and pictures of messages that have ended. What lies beside a page may be shown by it, whenever it came.
void remove_old_files(const std::wstring& folder, const wchar_t* store_file)
{
    const fs::path root = to_path(folder).lexically_normal(), store_path = root / to_path(store_file);
    pugi::xml_document store;
    if (!LoadXmlFile(store, to_wide(store_path)))
        return;
    const auto place_of = [&](pugi::xml_node node) {
        return to_path(path_below(folder, utf8_to_wide(GetAttributeText(node, "localpath")))).lexically_normal();
    };
    std::set<fs::path> kept{store_path};
    for (const pugi::xml_node content : descendants(store, "contents", "content"))
        kept.insert(place_of(content).parent_path());
    for (const pugi::xml_node download : descendants(store, "downloads", "download"))
        kept.insert(place_of(download));
    if (kept.contains(root))
        return;

    std::vector<fs::path> old;
    std::error_code error;
    for (fs::recursive_directory_iterator entry(root, error), end; !error && entry != end; entry.increment(error))
        if (kept.contains(entry->path()))
            entry.disable_recursion_pending();
        else
            old.push_back(entry->path());
    for (auto path = old.rbegin(); path != old.rend(); ++path) // a folder that still holds something stays
        fs::remove(*path, error);
}

class OrderedValues : public WTokenValueProvider
{
public:
    explicit OrderedValues(const std::map<std::wstring, std::wstring>& values) : m_values(values) {}
    std::optional<std::wstring> GetTokenValue(const std::wstring& name) override
    {
        const auto found = std::ranges::find_if(m_values, [&](const auto& value) { return NameIs(name, value.first); });
        return found == m_values.end() ? std::nullopt : std::optional(found->second);
    }

private:
    const std::map<std::wstring, std::wstring>& m_values;
};

} // namespace

const CMsgExtractor::Kind CMsgExtractor::kMessages{L"Messages", L"Messages.xml", "messages", "message", "messagelist"};
const CMsgExtractor::Kind CMsgExtractor::kWorkflow{L"Workflow", L"WorkflowMessages.xml", "wm:workflowmessages",
                                                   "workflowmessage", "workflowmessagelist"};

CMsgExtractor::CMsgExtractor(const ReadingRules& rules, const HttpClient& client, const Permit& permit)
    : m_rules(rules), m_client(client), m_permit(permit)
{
    m_filter.SetProductManifest(rules.product_manifest);
    m_filter.SetSystemInfo(rules.system_info);
}

MsgResult CMsgExtractor::Process(pugi::xml_document& answer)
{
    if (m_rules.storages.empty())
        return {MsgResult::not_extracted, {}};
    const CMessageStorageInfo& storage = m_rules.storages.front();
    ExpandConditions(storage, answer);
    const MsgResult result = ProcessResponse(storage, answer, Response(answer).attribute("version").as_int(1), 0);
    if (!result || !m_written)
        return result;
    if (m_ids_complete)
        if (const MsgResult pruned = PruneStore(storage, m_ids, kMessages); !pruned)
            return pruned;
    if (!m_rules.preload)
        remove_old_files(storage.CachePath(m_rules.current_cache, kMessages.folder), kMessages.file);
    return result;
}

pugi::xml_node CMsgExtractor::Response(const pugi::xml_document& answer) const
{
    const char* type = m_rules.preload ? "preload_messages" : "messages";
    return answer.child("multipart").find_child_by_attribute("response", "type", type);
}

void CMsgExtractor::ExpandConditions(const CMessageStorageInfo& storage, pugi::xml_document& answer) const
{
    OrderedValues values(m_rules.tokens);
    CMessageStorageInfo names = storage;
    names.SetNext(&values);
    for (const pugi::xpath_node any : answer.select_nodes("//*[@validity or @visibility]"))
        for (const char* name : {"validity", "visibility"}) {
            pugi::xml_attribute condition = any.node().attribute(name);
            if (condition && std::strlen(condition.value()) <= kLongestCondition && !m_client.IsStopped())
                condition = wide_to_utf8(names.ExpandText(utf8_to_wide(condition.value()))).c_str();
        }
}

MsgResult CMsgExtractor::ProcessResponse(const CMessageStorageInfo& storage, const pugi::xml_document& answer,
                                         int version, int depth)
{
    const pugi::xml_node response = Response(answer);
    if (version < 1 || version > 3)
        return {MsgResult::invalid_xml, L"response version: " + std::to_wstring(version)};
    if (!response.attribute("status"))
        return {MsgResult::not_extracted, L"Status attribute not present in the message response"};
    if (version > 1 && is_status(response, "redirect"))
        return ProcessRedirects(storage, response, version, depth);
    if (!is_status(response, "ok")) {
        std::vector<std::string> text;
        SplitList(GetNodeText(answer, "/multipart/response[1]/node()[1]"), "", text);
        return {MsgResult::not_extracted, text.empty() ? std::wstring() : utf8_to_wide(text.front())};
    }
    return ProcessMessages(storage, response);
}

MsgResult CMsgExtractor::ProcessMessages(const CMessageStorageInfo& storage, pugi::xml_node response)
{
    if (!response.child(kMessages.root))
        return {MsgResult::not_extracted, L"No Messages in the response"};
    // The lists stand in this response also when a distributor's folder is filled.
    const pugi::xml_node lists = response.parent().find_child_by_attribute("response", "type", "messages");
    if (const pugi::xml_attribute ids = lists.child(kMessages.list).attribute("ids"))
        SplitList(ids.value(), ",", m_ids);
    else
        m_ids_complete = false;
    if (const MsgResult result = WriteStore(m_rules.storages.front(), response.child(kMessages.root), kMessages);
        !result)
        return result;
    if (const MsgResult result = WriteStore(storage, response.child(kWorkflow.root), kWorkflow); !result)
        return result;
    m_written = true;
    const pugi::xml_attribute ids = lists.child(kWorkflow.list).attribute("ids");
    if (!ids)
        return {};
    std::vector<std::string> workflow_ids;
    SplitList(ids.value(), ",", workflow_ids);
    return PruneStore(storage, workflow_ids, kWorkflow);
}

MsgResult CMsgExtractor::ProcessRedirects(const CMessageStorageInfo& storage, pugi::xml_node response, int version,
                                          int depth)
{
    bool any = false;
    for (const pugi::xml_node redirect : response.child("redirects").children("redirect")) {
        const std::string address = GetAttributeText(redirect, "url");
        const CMessageStorageInfo* target = version == 3 ? FindStorage(redirect) : &storage;
        if (address.empty() || !target)
            continue;
        if (depth >= kDeepestRedirect || ++m_redirects > kMostRedirects)
            return {MsgResult::no_response, L"too many redirects"};
        pugi::xml_document answer;
        if (const MsgResult fetched = FetchRedirect(*target, address, answer); !fetched)
            return fetched;
        const MsgResult result = ProcessResponse(*target, answer, version, depth + 1);
        if (!result && !any)
            return result;
        if (!result)
            m_ids_complete = false; // it may have named messages that stay
        any = true;
    }
    return {};
}

const CMessageStorageInfo* CMsgExtractor::FindStorage(pugi::xml_node redirect) const
{
    const std::wstring license = utf8_to_wide(GetAttributeText(redirect, "licenseid"));
    const std::wstring source = utf8_to_wide(GetAttributeText(redirect, "sourceid"));
    const auto found = std::ranges::find_if(m_rules.storages, [&](const CMessageStorageInfo& storage) {
        return storage.ExpandText(L"<License>") == license && storage.ExpandText(L"<SourceID>") == source;
    });
    return license.empty() || source.empty() || found == m_rules.storages.end() ? nullptr : &*found;
}

MsgResult CMsgExtractor::FetchRedirect(const CMessageStorageInfo& storage, const std::string& address,
                                       pugi::xml_document& answer)
{
    const TemporaryFile file;
    if (!m_client.http_get_if_modified_since(m_permit, address, file.Path(), true))
        return {MsgResult::no_response, {}};
    ValidateResponse(file.Path());
    LoadXmlFile(answer, to_wide(file.Path())); // what is no XML counts as an empty answer
    ExpandConditions(storage, answer);
    return {};
}

MsgResult CMsgExtractor::WriteStore(const CMessageStorageInfo& storage, pugi::xml_node messages, const Kind& kind)
{
    const MsgResult failed{MsgResult::not_extracted, {}};
    const std::wstring folder = storage.Path(m_rules.preload, m_rules.current_cache, kind.folder);
    if (folder.empty() || (!m_rules.preload && !PrepareCacheFolder(storage, kind)))
        return failed;
    if (!messages)
        return {};
    if (!CreateFolderPath(folder))
        return failed;
    FetchDownloads(folder, messages);

    const std::wstring path = path_below(folder, kind.file);
    pugi::xml_document store;
    if (FileExists(path))
        LoadXmlFile(store, path); // a damaged one starts anew
    pugi::xml_node root = store.child(kind.root);
    if (!root) {
        store.reset();
        root = store.append_child(kind.root);
        root.append_attribute("xmlns") = kMessagesNamespace;
        root.append_attribute("xmlns:wm") = kWorkflowNamespace;
    }
    replace_downloads(root, messages);
    if (!MergeMessages(folder, root, messages, kind) || !SaveXmlFile(store, path))
        return failed;

    if (&kind == &kMessages) {
        CollectUpdates(root);
        return {};
    }
    CStaticAssetLocator assets;
    assets.LoadFromDocument(store);
    const bool good =
        assets.AllAssetsPresent(folder) && ValidateWorkflowDefinition(assets.Resolve(folder, "workflowdef"));
    return good ? MsgResult() : failed;
}

void CMsgExtractor::ValidateResponse(const std::string& file)
{
    if (m_rules.response_schema.empty() || !IsVersion3Response(file))
        return;
    if (const MsgResult result = ValidateXml(file, m_rules.response_schema); !result)
        m_complaints.push_back(result.GetErrorText());
}

bool CMsgExtractor::ValidateWorkflowDefinition(const std::wstring& file)
{
    if (m_rules.workflow_schema.empty())
        return true;
    const MsgResult result = ValidateXml(wide_to_utf8(file), m_rules.workflow_schema);
    if (!result)
        m_complaints.push_back(result.GetErrorText());
    return bool(result);
}

bool CMsgExtractor::PrepareCacheFolder(const CMessageStorageInfo& storage, const Kind& kind)
{
    const std::wstring target = storage.CachePath(m_rules.current_cache, kind.folder);
    if (target.empty())
        return false;
    if (!m_prepared.insert(target).second)
        return true; // it holds what came before in this exchange
    std::wstring source = storage.CachePath(!m_rules.current_cache, kind.folder);
    if (!FolderExists(source))
        source = storage.PreloadPath(kind.folder);
    std::error_code error;
    fs::remove_all(to_path(target), error);
    return !error && CreateFolderPath(target) && copy_folder(to_path(source), to_path(target));
}

void CMsgExtractor::FetchDownloads(const std::wstring& folder, pugi::xml_node messages) const
{
    for (const pugi::xml_node download : descendants(messages, "downloads", "download")) {
        if (m_client.IsStopped())
            return;
        const std::wstring path = path_below(folder, utf8_to_wide(GetAttributeText(download, "localpath")));
        const std::string address = GetAttributeText(download, "url");
        if (!address.empty() && create_folder_of(path))
            m_client.http_get_if_modified_since(m_permit, address, to_path(path), false);
    }
}

bool CMsgExtractor::MergeMessages(const std::wstring& folder, pugi::xml_node stored, pugi::xml_node messages,
                                  const Kind& kind) const
{
    const bool only_updates = m_rules.update_only && !m_rules.preload && &kind == &kMessages;
    std::map<std::string, pugi::xml_node> known = by_id(children(stored, kind.message));
    for (pugi::xml_node message : children(messages, kind.message)) {
        if (m_client.IsStopped())
            return false;
        if (only_updates && GetMessageType(message) != "Update")
            continue;
        pugi::xml_node& old = known[GetMessageId(message)];
        if (old && !is_newer(message, old))
            continue;
        if ((m_rules.preload || m_filter.IsValid(message)) && !write_contents(folder, message))
            return false;
        if (old)
            stored.remove_child(old);
        pugi::xml_node added = stored.append_copy(message);
        if (only_updates) {
            added.remove_attribute("modified-timestamp");
            added.append_attribute("modified-timestamp") = "0"; // news from before it are still to be asked for
        }
        old = added;
    }
    for (const pugi::xml_node message : children(stored, kind.message)) {
        if (m_client.IsStopped())
            return false;
        if (!m_filter.IsValid(message))
            stored.remove_child(message);
    }
    return true;
}

MsgResult CMsgExtractor::PruneStore(const CMessageStorageInfo& storage, const std::vector<std::string>& ids,
                                    const Kind& kind) const
{
    const std::wstring path = path_below(storage.Path(m_rules.preload, m_rules.current_cache, kind.folder), kind.file);
    if (!FileExists(path))
        return {};
    pugi::xml_document store;
    if (const MsgResult result = LoadXmlFile(store, path); !result)
        return result;
    pugi::xml_node root = store.child(kind.root);
    const std::set<std::string> valid(ids.begin(), ids.end());
    std::set<std::string> seen;
    for (const pugi::xml_node message : children(root, kind.message)) {
        const std::string id = GetMessageId(message);
        const bool listed = m_rules.preload || valid.contains(id);
        if (!listed || !seen.insert(id).second)
            root.remove_child(message);
    }
    return SaveXmlFile(store, path);
}

void CMsgExtractor::CollectUpdates(pugi::xml_node stored)
{
    m_updates.clear();
    if (m_rules.preload || !m_rules.auto_update)
        return;
    for (const pugi::xml_node message : children(stored, kMessages.message)) {
        if (m_client.IsStopped())
            return;
        if (GetMessageType(message) != "Update" || GetMessageId(message).empty() || !m_filter.IsVisible(message))
            continue;
        for (const pugi::xml_node content : descendants(message, "contents", "content"))
            if (GetAttributeText(content, "type") == "detail" && content.attribute("localpath")) {
                m_updates.push_back({GetMessageId(message), GetAttributeText(content, "localpath")});
                break;
            }
    }
}

} // namespace MVXHESK
