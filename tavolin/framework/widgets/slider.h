#pragma once

#include "tavolin/framework/widgets/hosted_control.h"

#include <array>

namespace Framework
{

class Label;
class MaskedEdit;

enum class ThumbOrientation { Flat, Top, Bottom, Left, Right };

} // namespace Framework

template <>
struct DataBinding::ConversionPolicy<Framework::ThumbOrientation> {
    static std::wstring ToText(Framework::ThumbOrientation value);
    static Framework::ThumbOrientation FromText(const std::wstring& text); // other texts are flat
};

namespace Framework
{

// A number on a track, with or without a field for it. The source holds it in 16.16; the track has steps of thousandths
// and never changes the value by showing it.
class Slider : public HostedControl
{
public:
    using HostedControl::HostedControl;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void ShowEnabled(bool enabled) override;
    bool HasCaption() const override { return false; } // a label of its own shows it
    int32_t GetNormalWidth() override;
    int32_t GetNormalHeight() override;

    Utility::Bounds GetTrackRect();
    Utility::Bounds GetEditRect();
    Utility::Bounds GetLabelRect();
    Utility::Bounds GetStartCaptionRect();
    Utility::Bounds GetEndCaptionRect();

protected:
    Utility::Bounds GetControlRect() override { return GetTrackRect(); }
    bool HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    void CreateParts();
    void PrepareTrack();
    int32_t Snapped(int32_t position) const;
    void FollowTrack(int code);
    LRESULT DrawTrack(LPARAM notice);

    DataBinding::Attribute<bool> m_with_edit{*this, "edit", true};
    DataBinding::Attribute<bool> m_live{*this, "live", false};
    DataBinding::Attribute<bool> m_discrete{*this, "discrete", false};
    DataBinding::Attribute<bool> m_ticks{*this, "ticks", false};
    DataBinding::Attribute<double> m_minimum{*this, "min", 0};
    DataBinding::Attribute<double> m_maximum{*this, "max", 2};
    DataBinding::Attribute<double> m_step{*this, "step", 1};
    DataBinding::Attribute<ThumbOrientation> m_thumb{*this, "thumb", ThumbOrientation::Bottom};
    DataBinding::Attribute<std::wstring> m_start_caption{*this, "start-tick-caption", L""};
    DataBinding::Attribute<std::wstring> m_end_caption{*this, "end-tick-caption", L""};
    DataBinding::Attribute<float> m_track_compensation{*this, "track-compensation", 0.0F};

    AttributeMap m_format;               // for the field
    std::array<Label*, 3> m_labels = {}; // caption, start, end: children, like the field
    MaskedEdit* m_edit = nullptr;
};

namespace Win
{
using Slider = Framework::Slider;
}

} // namespace Framework
