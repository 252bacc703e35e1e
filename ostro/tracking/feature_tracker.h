#pragma once

#include "ostro/tracking/tracker.h"
#include "ostro/util/data_records.h"

#include <array>
#include <map>
#include <optional>

// How often the painter used each feature. What happened while the server answered is taken for reported.
class WFeatureTracker : public WTracker
{
public:
    void TrackUsage(const std::wstring& feature);
    std::wstring BuildRequest() override; // empty when nothing was used
    void Commit() override;

private:
    std::wstring Key() const { return m_base_key + L"\\featureusg"; }
};

// How a feature shows itself in each of the kinds of mode, 1 to 4.
struct WFeatureExposure {
    std::array<int32_t, 4> values{-1, -1, -1, -1};

    int32_t Value(int kind) const { return kind >= 1 && kind <= 4 ? values[kind - 1] : -1; }
};

class WHeskFeatureDataIter : public WHeskDataIter
{
public:
    bool LoadRecords(std::vector<uint8_t> block) { return Attach(std::move(block), Kind::features); }
    std::span<const uint8_t> NextFeatureRecord(); // empty behind the last
};

class WFeatureExposureMap
{
public:
    void SetExposure(const std::wstring& feature, const WFeatureExposure& exposure); // no name: for all others
    int32_t GetExposure(const std::wstring& feature, int kind) const;
    std::optional<int32_t> FindExposure(const std::wstring& feature, int kind) const;
    void LoadFeatureRecords(WHeskFeatureDataIter& records);

private:
    WFeatureExposure m_default{{0, 0, 0, 0}};
    std::map<std::wstring, WFeatureExposure> m_entries;
};

// One number for each of the modes 0 to 3.
class WHeskAppModeDataIter : public WHeskDataIter
{
public:
    bool LoadRecords(std::vector<uint8_t> block); // records of other modes are left out
    int32_t Value(int mode) const { return mode >= 0 && mode < 4 ? m_values[mode] : 0; }

private:
    std::array<int32_t, 4> m_values{};
};
