#include "ostro/tracking/feature_tracker.h"

#include "ostro/util/utilities.h"
#include "platform/settings/settings_lock.h"

void WFeatureTracker::TrackUsage(const std::wstring& feature)
{
    const SettingsLock lock;
    raise_count(Key(), feature);
    raise_count(Key() + L"\\Totals", feature);
}

std::wstring WFeatureTracker::BuildRequest()
{
    const std::optional<SettingsKey> key = SettingsKey::Open(HKEY_CURRENT_USER, Key());
    std::wstring list;
    if (key)
        for (const std::wstring& feature : key->ValueNames())
            if (const uint32_t count = key->ReadNumber(feature).value_or(0))
                list += L"<feature_usage id=\"" + feature + L"\" usagecount=\"" + std::to_wstring(int32_t(count)) +
                        L"\" />\n";
    if (list.empty())
        return {};
    return L"<request version=\"1\" type=\"feature_usage_track\">\n<feature_usage_list>\n" + list +
           L"</feature_usage_list>\n</request>\n";
}

void WFeatureTracker::Commit()
{
    const SettingsLock lock;
    if (std::optional<SettingsKey> key = SettingsKey::Open(HKEY_CURRENT_USER, Key()))
        for (const std::wstring& feature : key->ValueNames())
            key->WriteNumber(feature, 0);
}

std::span<const uint8_t> WHeskFeatureDataIter::NextFeatureRecord()
{
    const std::span<const uint8_t> record = m_kind == Kind::features ? NextRecord() : std::span<const uint8_t>();
    if (!record.empty())
        Advance();
    return record;
}

void WFeatureExposureMap::SetExposure(const std::wstring& feature, const WFeatureExposure& exposure)
{
    (feature.empty() ? m_default : m_entries[feature]) = exposure;
}

int32_t WFeatureExposureMap::GetExposure(const std::wstring& feature, int kind) const
{
    return FindExposure(feature, kind).value_or(m_default.Value(kind));
}

std::optional<int32_t> WFeatureExposureMap::FindExposure(const std::wstring& feature, int kind) const
{
    const auto entry = m_entries.find(feature);
    return entry == m_entries.end() ? std::nullopt : std::optional(entry->second.Value(kind));
}

void WFeatureExposureMap::LoadFeatureRecords(WHeskFeatureDataIter& records)
{
    for (std::span<const uint8_t> record; !(record = records.NextFeatureRecord()).empty();)
        SetExposure(read_fixed_text(record.first(256)), {{record[256], record[257], record[258], record[259]}});
}

bool WHeskAppModeDataIter::LoadRecords(std::vector<uint8_t> block)
{
    if (!Attach(std::move(block), Kind::modes))
        return false;
    for (; HasMore(); Advance()) {
        const uint32_t mode = read_little_endian(NextRecord().first(2));
        if (mode < m_values.size())
            m_values[mode] = int32_t(read_little_endian(NextRecord().subspan(2)));
    }
    return true;
}
