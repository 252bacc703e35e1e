#pragma once

#include "ostro/tracking/tracker.h"

#include <cstdint>
#include <map>
#include <vector>

namespace MVXHESK
{

struct CMsgTrackingSource {
    std::wstring name;
    std::map<std::wstring, int32_t> counts; // by kind of event, not reported yet
};

struct CMsgTrackingInfo {
    std::wstring first_timestamp; // seconds since 1970
    std::map<std::wstring, std::wstring> custom_data;
    std::vector<CMsgTrackingSource> sources;
};

// What the painter did with each message: viewed it in the center, clicked a link, asked not to see it again.
class WMsgTracker : public WTracker
{
public:
    void SetBaseKey(const std::wstring& path) override; // drops, once, what older versions counted
    std::wstring BuildRequest() override;
    void Commit() override;

    void TrackEvent(const std::wstring& message, const std::wstring& source, const std::wstring& type);
    // Ever, reported or not. Without a source: from any.
    bool HasActivity(const std::wstring& message, const std::wstring& source, const std::wstring& type) const;
    void SetCustomData(const std::wstring& message, const std::wstring& name, const std::wstring& value);
    void SetDoNotDisplay(const std::wstring& message);
    bool IsDoNotDisplay(const std::wstring& message) const;

private:
    std::wstring Key() const { return m_base_key + L"\\msgtracking"; }
    std::wstring Key(const std::wstring& message) const { return Key() + L"\\" + message; }
    bool Load();

    std::map<std::wstring, CMsgTrackingInfo> m_pending;
};

} // namespace MVXHESK
