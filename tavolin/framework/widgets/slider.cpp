#include "tavolin/framework/widgets/slider.h"

#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/messages.h"
#include "tavolin/framework/drawing/ground.h"
#include "tavolin/framework/widgets/label.h"
#include "tavolin/framework/widgets/masked_edit.h"

#include <algorithm>
#include <cmath>
#include <iterator>

template <>
std::string DataBinding::AttributeType<Framework::ThumbOrientation>::GetSchemaType() const
{
    return "Object.attributeType.ThumbOrientation";
}

template <>
bool DataBinding::AttributeType<Framework::ThumbOrientation>::IsSchemaBuiltIn() const
{
    return false;
}

template <>
std::string DataBinding::AttributeType<Framework::ThumbOrientation>::GetDefinition() const
{
    std::string definition = "<xs:simpleType name=\"" + GetSchemaType() + "\"><xs:restriction base=\"xs:string\">";
    for (const char* value : {"flat", "top", "bottom", "left", "right"})
        definition += std::string("<xs:enumeration value=\"") + value + "\"/>";
    return definition + "</xs:restriction></xs:simpleType>";
}

namespace
{

constexpr const wchar_t* thumb_names[] = {L"flat", L"top", L"bottom", L"left", L"right"};

} // namespace

std::wstring DataBinding::ConversionPolicy<Framework::ThumbOrientation>::ToText(Framework::ThumbOrientation value)
{
    return thumb_names[size_t(value)];
}

Framework::ThumbOrientation
DataBinding::ConversionPolicy<Framework::ThumbOrientation>::FromText(const std::wstring& text)
{
    const auto name = std::ranges::find(thumb_names, text);
    return name == std::end(thumb_names) ? Framework::ThumbOrientation::Flat
                                         : Framework::ThumbOrientation(name - thumb_names);
}

namespace Framework
{

using Utility::Bounds;
using FixedSource = DataBinding::TypedDataSource<int32_t>;

namespace
{

constexpr double one = 65536, per_unit = 1000;                        // of the source, of the track
constexpr int caption_height = 15, edit_width = 46, edit_height = 20; // "100%" has room

int32_t limited(double value)
{
    return int32_t(std::clamp(value, double(INT32_MIN), double(INT32_MAX)));
}

int32_t position_of(int32_t value)
{
    return limited(std::round(value / one * per_unit));
}

int32_t value_at(int32_t position)
{
    return limited(std::round(position / per_unit * one));
}

int32_t track_length(double value)
{
    return limited(std::round(value * per_unit));
}

} // namespace

int32_t Slider::GetNormalWidth()
{
    return theme::scaled(140);
}

int32_t Slider::GetNormalHeight()
{
    return theme::scaled(36);
}

// --- Its parts

Bounds Slider::GetTrackRect()
{
    const Bounds area = GetClientRect();
    const int32_t line = theme::scaled(caption_height);
    const float share = m_track_compensation.GetValue();
    const int32_t more = share > 0 ? int32_t(float(area.width) * share) : 0;
    Bounds track = {-(more / 2), 0, area.width + more, area.height};
    if (!GetCaption().empty()) {
        track.y += line;
        track.height -= line;
    }
    if (!m_start_caption.GetValue().empty() || !m_end_caption.GetValue().empty())
        track.height -= line;
    if (m_with_edit.GetValue())
        track.width -= theme::scaled(edit_width);
    return track;
}

Bounds Slider::GetEditRect()
{
    const int32_t width = theme::scaled(edit_width);
    const int32_t top = GetCaption().empty() ? 0 : theme::scaled(caption_height);
    return {GetClientRect().width - width, top, width, theme::scaled(edit_height)};
}

Bounds Slider::GetLabelRect()
{
    return {0, 0, GetClientRect().width, theme::scaled(caption_height)};
}

Bounds Slider::GetStartCaptionRect()
{
    const Bounds track = GetTrackRect();
    return {0, track.y + track.height, GetClientRect().width - (m_with_edit.GetValue() ? theme::scaled(edit_width) : 0),
            theme::scaled(caption_height)};
}

Bounds Slider::GetEndCaptionRect()
{
    Bounds place = GetStartCaptionRect();
    place.width /= 2;
    place.x = place.width;
    return place;
}

void Slider::CreateParts()
{
    const struct {
        std::wstring text;
        Bounds place;
        uint32_t align;
    } captions[] = {{GetCaption(), GetLabelRect(), Utility::TextAlignment::Left},
                    {m_start_caption.GetValue(), GetStartCaptionRect(), Utility::TextAlignment::Left},
                    {m_end_caption.GetValue(), GetEndCaptionRect(), Utility::TextAlignment::Right}};
    for (size_t part = 0; part < m_labels.size(); ++part)
        if (const auto& [text, place, align] = captions[part]; !text.empty()) {
            m_labels[part] = new Label(this);
            m_labels[part]->SetTextStyle({align});
            m_labels[part]->CreateWithText(text, place);
        }
    if (!m_with_edit.GetValue())
        return;
    m_edit = new MaskedEdit(this);
    m_edit->LoadFormatAttributes(m_format);
    m_edit->SetDataSourceName(GetDataSourceName());
    m_edit->SetValueRange(float(m_minimum.GetValue()), float(m_maximum.GetValue()));
    m_edit->CreateWithBounds(GetEditRect());
}

// --- Life

void Slider::LoadAttributes(AttributeMap& attributes)
{
    HostedControl::LoadAttributes(attributes);
    m_format = attributes;
    if (m_format["format"].empty())
        m_format["format"] = "float";
}

void Slider::PrepareTrack()
{
    const HWND track = GetInnerWindow();
    const int32_t maximum = track_length(m_maximum.GetValue()), step = track_length(m_step.GetValue());
    SendMessage(track, TBM_SETRANGEMAX, true, maximum);
    SendMessage(track, TBM_SETRANGEMIN, true, track_length(m_minimum.GetValue()));
    SendMessage(track, TBM_SETPAGESIZE, 0, step);
    constexpr int most_ticks = 1000;
    if (m_ticks.GetValue() && step > 0 && maximum / step < most_ticks)
        for (int64_t tick = step; tick < maximum; tick += step)
            SendMessage(track, TBM_SETTIC, 0, LPARAM(tick));
}

void Slider::BindDataSource()
{
    constexpr uint32_t thumbs[] = {TBS_BOTH, TBS_TOP, TBS_BOTTOM, TBS_TOP, TBS_BOTTOM};
    MakeControl({L"msctls_trackbar32",
                 WS_GROUP | thumbs[size_t(m_thumb.GetValue())] | (m_ticks.GetValue() ? 0 : TBS_NOTICKS),
                 WS_EX_TRANSPARENT});
    CreateParts();
    PrepareTrack();
    HostedControl::BindDataSource();
}

void Slider::OnDataChanged(DataBinding::IDataSource* source)
{
    if (const auto* const value = dynamic_cast<FixedSource*>(source))
        SendMessage(GetInnerWindow(), TBM_SETPOS, true, Snapped(position_of(value->GetValue())));
}

void Slider::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    HostedControl::SetBounds(x, y, width, height);
    const Bounds places[] = {GetLabelRect(), GetStartCaptionRect(), GetEndCaptionRect()};
    for (size_t part = 0; part < m_labels.size(); ++part)
        if (m_labels[part])
            m_labels[part]->SetRect(places[part]);
    if (m_edit)
        m_edit->SetRect(GetEditRect());
}

void Slider::ShowEnabled(bool enabled)
{
    HostedControl::ShowEnabled(enabled);
    const auto follow = [=](Object* part) {
        if (part)
            enabled ? part->Enable() : part->Disable();
    };
    for (Label* const label : m_labels)
        follow(label);
    follow(m_edit);
}

// --- The track

// To the nearest step, also below 0.
int32_t Slider::Snapped(int32_t position) const
{
    const int32_t step = track_length(m_step.GetValue());
    if (!m_discrete.GetValue() || step <= 0)
        return position;
    return limited(std::round(double(position) / step) * step);
}

// While the thumb moves the field goes along; the value itself waits for the end, unless it is live. A thumb that came
// back to its place leaves the value as exact as it was.
void Slider::FollowTrack(int code)
{
    const auto moved = int32_t(SendMessage(GetInnerWindow(), TBM_GETPOS, 0, 0));
    const int32_t position = Snapped(moved);
    if (position != moved)
        SendMessage(GetInnerWindow(), TBM_SETPOS, true, position);
    auto* const value = dynamic_cast<FixedSource*>(GetSource());
    const bool stores = code == TB_ENDTRACK || m_live.GetValue();
    if (value && stores && position != Snapped(position_of(value->GetValue())))
        value->SetValue(value_at(position));
    if (!m_edit)
        return;
    if (stores) {
        m_edit->ShowValue();
    } else {
        DataBinding::DataSource<int32_t> shown("", value_at(position));
        m_edit->SetText(m_edit->Format(shown, m_edit));
    }
}

LRESULT Slider::DrawTrack(LPARAM notice)
{
    const auto& draw = *reinterpret_cast<const NMCUSTOMDRAW*>(notice);
    if (draw.header.code != NM_CUSTOMDRAW)
        return CDRF_DODEFAULT;
    if (draw.stage == CDDS_PREPAINT)
        return CDRF_NOTIFYITEMDRAW;
    if (draw.stage == CDDS_ITEMPREPAINT && draw.item == TBCD_CHANNEL) {
        RECT client = {};
        ::GetClientRect(GetInnerWindow(), &client);
        draw.context->FillRect(client, ground_colour(*this));
    }
    return CDRF_DODEFAULT;
}

bool Slider::HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result)
{
    if (message == WM_HSCROLL)
        FollowTrack(low_word(w));
    if (message != WM_NOTIFY)
        return false;
    result = DrawTrack(l);
    return true;
}

} // namespace Framework
