#include "tavolin/framework/widgets/badge.h"

#include "platform/drawing/theme.h"
#include "tavolin/framework/core/layout_loader.h"

namespace Framework
{

using BoolSource = DataBinding::TypedDataSource<bool>;

void Badge::Configure(const BadgeSetup& setup)
{
    const float scale = setup.scale >= 0 && setup.scale < 100 ? setup.scale : m_setup.scale;
    m_setup = setup;
    m_setup.scale = scale;
    SetFlowable(false);
    const auto load = [](const std::wstring& name) {
        return name.empty() ? nullptr : load_native_picture(resolve_ui_image_path(name));
    };
    m_on = load(setup.on_picture);
    m_off = load(setup.off_picture);
    if (setup.responder.find("event-responder:") != std::string::npos)
        DataBinding::bind_event_to_responder(setup.responder, m_click);
    if (setup.shown)
        setup.shown->AddListener(this, false);
}

const NativePicture* Badge::GetCurrentPicture() const
{
    const auto* const shown = dynamic_cast<const BoolSource*>(const_cast<Badge*>(this)->GetSource());
    return !shown ? nullptr : shown->GetValue() ? m_on.get() : m_off.get();
}

void Badge::Place(int host_width, int host_height)
{
    const auto width = int(float(host_width) * m_setup.scale / 100),
               height = int(float(host_height) * m_setup.scale / 100);
    SetBounds((host_width - width) / 2 - m_setup.offset, (host_height - height) / 2 - m_setup.offset, width, height);
    for (NativePicture* const picture : {m_on.get(), m_off.get()})
        if (picture)
            picture->SelectVariantForSize(width, true);
}

bool Badge::Covers(POINT point, SIZE host) const
{
    const NativePicture* const picture = GetCurrentPicture();
    if (!picture)
        return false;
    const int width = m_setup.offset + theme::scaled(picture->Width()),
              height = m_setup.offset + theme::scaled(picture->Height());
    switch (m_setup.position) {
    case ImageAlign::RightEdge:
        return point.x > host.cx - width;
    case ImageAlign::TopRight:
        return point.x > host.cx - width && point.y < height;
    case ImageAlign::TopLeft:
        return point.x < width && point.y < height;
    default:
        return false;
    }
}

void Badge::Click()
{
    auto* const shown = dynamic_cast<BoolSource*>(GetSource());
    if (shown && !m_click.HasResponders())
        shown->SetValue(!shown->GetValue());
    m_click.Fire(this);
}

void Badge::OnDataChanged(DataBinding::IDataSource*)
{
    GetParent()->Invalidate();
}

} // namespace Framework
