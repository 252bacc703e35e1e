#pragma once

#include "ostro/downloads/download_job.h"
#include "ostro/downloads/resource_library.h"
#include "ostro/store/policy_files.h"
#include "ostro/store/storage_folders.h"
#include "ostro/store/workflow_store.h"
#include "ostro/util/service_log.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

// What one product is to the service, with its texts as the program gives them. Folders may lack their final "/".
struct CoreTexts {
    std::wstring application_folder; // empty: the program's own
    std::wstring resource_library;   // a name in it
    std::wstring data_folder;        // texts in the painter's language; empty: the application's
    std::wstring data_library;
    std::wstring product_key; // of its settings
    std::wstring second_product_id, product_id;
};

// The service's view of one product: its settings, folders, language, counters and tokens. For the UI thread.
class WHeskCoreBase : public WTokenValueProvider
{
public:
    WHeskCoreBase();

    // False when the product brings no data for the service: then there are no messages.
    bool Init(const CoreTexts& texts, std::shared_ptr<WHeskMFCUI> ui);

    void RecordLaunch(int point);   // 0: a start, which counts
    void RunLaunchTasks(int point); // notes where the program stands
    int32_t GetLaunchCount() const;
    bool UpdateLaunchCount(bool reset);

    void SetLaunchMode(int mode) { m_launch_mode = mode; } // 0 to 3
    void SetLanguage(const std::wstring& code);
    void SetProductTitle(const std::wstring& title) { m_title = title; }
    void SetFeatureId(const std::wstring& id) { m_feature_id = id; }
    void SetRelated(bool related) { m_related = related; } // added by another product
    void SetPrimaryCore(WHeskCoreBase* core) { m_primary = core; }

    std::optional<std::string> GetSetting(const std::string& name) const { return m_policies.GetSetting(name); }
    bool SetSetting(const std::string& name, const std::string& value, bool for_machine);
    void SetServerData(const std::wstring& name, const std::wstring& value);
    void TrackFeatureUsage(const std::wstring& feature);
    void WriteLog(const std::wstring& text);

    // Writes down what the job is, and hands it to the download manager if there is one.
    bool StartDownloadJob(const std::string& description, const std::wstring& source, bool silent);

    std::optional<std::wstring> GetTokenValue(const std::wstring& name) override;
    bool ExpandTokens(wchar_t* buffer, int32_t& size) const { return m_tokens.ExpandInBuffer(buffer, size); }
    std::wstring GetResourceText(const std::wstring& id) const { return m_library.LookupAsset(id); }

    const std::wstring& GetApplicationFolder() const { return m_application_folder; } // with a final "/"
    const std::wstring& GetDataFolder() const { return m_data_folder; }               // the same
    const std::wstring& GetProductKey() const { return m_key; }
    const WTokenReplacer& GetTokenReplacer() const { return m_tokens; }
    WHeskMFCUI* GetUIService() const { return m_ui.get(); }
    CMessageStorageInfo& GetStorageInfo() { return m_storage; }
    PolicyFiles& GetPolicies() { return m_policies; }
    MVXHESK::WMessageWorkflow& GetWorkflow() { return m_workflow; }
    const MVXHESK::CHeskNLRFileHandler& GetLibrary() const { return m_library; }

    HeskUILaunchInfo& LaunchInfoA() { return m_launch_info[0]; }
    HeskUILaunchInfo& LaunchInfoB() { return m_launch_info[1]; }
    bool IsLaunchSuppressedA(int trigger) const { return m_launch_info[0].IsSet(trigger); }
    bool IsLaunchSuppressedB(int trigger) const { return m_launch_info[1].IsSet(trigger); }
    int32_t GetModeFlags() const { return m_library.GetModeRecordValue(m_launch_mode); }
    bool IsResourceCenterDue(int trigger);

private:
    bool LoadPolicies();

    std::wstring m_application_folder, m_data_folder, m_language, m_key, m_title, m_feature_id, m_second_product_id;
    std::wstring m_hardware;
    bool m_related = false;
    std::shared_ptr<WHeskMFCUI> m_ui;
    MVXHESK::CHeskNLRFileHandler m_library;
    CHeskPlugIn m_plug_ins;
    HeskUILaunchInfo m_launch_info[2];
    PolicyFiles m_policies;
    CMessageStorageInfo m_storage;
    WTokenReplacer m_tokens;
    MVXHESK::WMessageWorkflow m_workflow;
    int32_t m_total_launches = 0;
    int m_launch_mode = 0, m_launch_point = 0;
    WHeskCoreBase* m_primary = nullptr;
};

// All products that share the service; the first is the one that runs.
class WHeskCoreMap
{
public:
    bool Init(const CoreTexts& texts); // true at once when there is a core
    bool AddProduct(const std::wstring& id, const CoreTexts& texts);
    // Shares folder and texts with the first.
    bool AddRelatedProduct(const std::wstring& id, const std::wstring& application_folder,
                           const std::wstring& resource_library, const std::wstring& product_key);

    WHeskCoreBase* Current() const { return m_current.get(); }
    WHeskCoreBase* FindCore(const std::wstring& id) const; // no id: the current one
    std::vector<WHeskCoreBase*> Cores() const;

    void SetLanguage(const std::wstring& code);
    void OnLanguageChanged(std::function<void()> tell) { m_language_changed = std::move(tell); }

private:
    bool Register(const std::wstring& id, const CoreTexts& texts, bool related);

    CoreTexts m_texts;
    std::unique_ptr<WHeskCoreBase> m_current;
    std::map<std::wstring, std::unique_ptr<WHeskCoreBase>> m_products;
    std::function<void()> m_language_changed;
};

using WHeskCore = WHeskCoreMap;
using CHeskPrivilegeCore = WHeskCoreMap;
