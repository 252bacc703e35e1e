#include "tavolin/framework/services/drag_drop.h"

#include "platform/drawing/graphics.h"
#include "platform/screen/cursor.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "tavolin/framework/services/native_helpers.h"

#include <algorithm>

namespace Framework
{

namespace
{

class PictureSource : public DragSource
{
public:
    explicit PictureSource(const NativePicture* picture) : m_cursor(make_drag_cursor(picture)) {}
    ~PictureSource() override
    {
        if (m_cursor)
            DestroyCursor(m_cursor);
    }

    uint32_t QueryContinueDrag(bool escape_pressed, bool button_down) override
    {
        return escape_pressed ? DRAGDROP_S_CANCEL : button_down ? DRAGDROP_S_OK : DRAGDROP_S_DROP;
    }
    uint32_t GiveFeedback(uint32_t) override
    {
        if (!m_cursor)
            return DRAGDROP_S_USEDEFAULTCURSORS;
        SetCursor(m_cursor);
        return DRAGDROP_S_OK;
    }

private:
    const HCURSOR m_cursor;
};

NativeBitmap pixels_of(const NativeCursor& cursor)
{
    NativeBitmap bitmap(cursor.width, cursor.height);
    std::ranges::copy(cursor.pixels, bitmap.Row(0));
    return bitmap;
}

// What a drop would do, of what the source allows.
uint32_t effect_of(uint32_t allowed)
{
    return allowed & DROPEFFECT_MOVE ? DROPEFFECT_MOVE : allowed & DROPEFFECT_COPY;
}

} // namespace

HCURSOR make_drag_cursor(const NativePicture* picture)
{
    if (!picture || picture->Empty())
        return nullptr;
    const HCURSOR arrow = LoadCursor(nullptr, IDC_ARROW);
    const POINT tip = {picture->Width() / 2, picture->Height() / 2};
    NativeBitmap bitmap(std::max(picture->Width(), tip.x + arrow->width),
                        std::max(picture->Height(), tip.y + arrow->height));
    Graphics graphics(bitmap);
    graphics.DrawBitmap(*picture, 0, 0, 0.5F);
    graphics.DrawBitmap(pixels_of(*arrow), float(tip.x - arrow->hot_spot.x), float(tip.y - arrow->hot_spot.y));
    const NativeIcon icon(std::move(bitmap));
    return make_cursor_of_icon(const_cast<NativeIcon*>(&icon), &tip);
}

bool do_drag_drop(DragDrop::ISource& source, DragDrop::IData& data, const NativePicture* picture, uint32_t allowed)
{
    DragPayload payload;
    payload.bytes.resize(data.GetSize());
    data.WriteTo(payload.bytes);
    PictureSource feedback(picture);
    uint32_t effect = DROPEFFECT_NONE;
    const uint32_t result = DoDragDrop(feedback, payload, allowed, &effect);
    if (result == DRAGDROP_S_CANCEL || effect == DROPEFFECT_NONE)
        source.DragCancelled(data);
    return result == DRAGDROP_S_DROP;
}

namespace DragDrop::Win
{

void DragArea::SetTarget(ITarget* target)
{
    m_target = target;
    if (!m_window && RegisterDragDrop(m_owner.GetWindow(), this))
        m_window = m_owner.GetWindow();
}

void DragArea::Revoke()
{
    if (m_window)
        RevokeDragDrop(m_window);
    m_window = nullptr;
}

std::unique_ptr<IData> DragArea::Read(const DragPayload& payload) const
{
    if (!m_target || payload.format != CF_PRIVATEFIRST)
        return nullptr;
    std::unique_ptr<IData> data = m_target->CreateData();
    if (!data || data->GetSize() != payload.bytes.size())
        return nullptr;
    data->ReadFrom(payload.bytes);
    return data;
}

POINT DragArea::ClientPoint(POINT screen_point) const
{
    ScreenToClient(m_window, &screen_point);
    return screen_point;
}

void DragArea::DragEnter(const DragPayload& payload, POINT, uint32_t* effect)
{
    const std::unique_ptr<IData> data = Read(payload);
    m_accepting = data && m_target->CanAccept(*data);
    *effect = m_accepting ? effect_of(*effect) : DROPEFFECT_NONE;
}

void DragArea::DragOver(POINT screen_point, uint32_t* effect)
{
    const bool taken = m_accepting && m_target && m_target->DragOver(ClientPoint(screen_point));
    *effect = taken ? effect_of(*effect) : DROPEFFECT_NONE;
}

void DragArea::DragLeave()
{
    if (m_target)
        m_target->DragOver(nowhere);
}

void DragArea::Drop(const DragPayload& payload, POINT screen_point, uint32_t* effect)
{
    const std::unique_ptr<IData> data = Read(payload);
    if (m_accepting && data) {
        m_target->Drop(ClientPoint(screen_point), *data);
        *effect = effect_of(*effect);
        return;
    }
    *effect = DROPEFFECT_NONE;
    DragLeave();
}

} // namespace DragDrop::Win

} // namespace Framework
