#pragma once

#include "ostro/tracking/feature_tracker.h"
#include "ostro/util/schedule.h"

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace MVXHESK
{

// The module with the service's own data: a folder beside the program. Its tables are enciphered files "M104" and on.
class CHeskNLRFileHandler
{
public:
    bool SetUp(const std::wstring& library, const std::wstring& product_id, const std::wstring& product_key);
    bool Load(const std::wstring& library);
    const std::wstring& GetModuleNameText() const { return m_name; } // in lower case

    std::vector<uint8_t> ReadDecipheredResource(int number) const; // empty when it cannot be read
    bool LoadData(int number); // 0 holds all tables, others a header alone; what came before a fault stays

    const std::wstring& GetIdentifier() const { return m_identifier; }
    std::wstring LookupAsset(const std::wstring& name) const; // a path; empty when there is none
    int GetModeValue(int kind) const;
    int32_t GetModeRecordValue(int mode) const { return m_modes.Value(mode); }
    int32_t GetFeatureExposure(int kind, const std::wstring& feature) const;
    std::optional<int32_t> FindFeatureExposure(int kind, const std::wstring& feature) const;

    WHeskScheduleDataIter& LoadResourceCenterSchedule();

private:
    bool LoadRecord(uint32_t type, std::span<const uint8_t> payload);

    std::wstring m_library, m_name, m_product_id, m_product_key, m_identifier;
    std::array<int, 4> m_mode_values{};
    WHeskFeatureDataIter m_features;
    WHeskAppModeDataIter m_modes;
    WFeatureExposureMap m_exposure;
    std::map<std::wstring, std::wstring> m_assets;
    WHeskScheduleDataIter m_schedule;
};

// Enciphers, or deciphers, a block for the module of that name. False when the name is too long for a key.
bool encipher_module_data(std::span<uint8_t> block, const std::wstring& module_name);
bool decipher_module_data(std::span<uint8_t> block, const std::wstring& module_name);

} // namespace MVXHESK

// For which occasions of a start (0) and an end (1) the service shows itself.
class HeskUILaunchInfo
{
public:
    void Set(int trigger, bool flag);
    bool IsSet(int trigger) const;
    bool AnySet() const;

private:
    std::map<int, bool> m_flags;
};
