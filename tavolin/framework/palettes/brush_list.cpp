#include "tavolin/framework/palettes/brush_list.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/framework/core/attribute_numbers.h"
#include "tavolin/framework/palettes/browsed_category.h"
#include "tavolin/framework/palettes/brush_drag.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace Framework
{

namespace
{

constexpr int list_id = 5;
constexpr int usual_cell_height = 40;

void draw_at_left(Graphics& graphics, const NativeBitmap& picture, const FRect& cell, float left)
{
    const float height = cell.height - 2 * float(theme::scaled(3));
    const float width = height * float(picture.Width()) / float(picture.Height());
    graphics.DrawBitmap(picture, {left, cell.y + float(theme::scaled(3)), width, height},
                        {0, 0, float(picture.Width()), float(picture.Height())});
}

} // namespace

BrushList::BrushList(Object* parent)
    : HostedControl(parent), m_listener(listen_to_brush_selection([this] { FollowBrush(); }))
{
}

BrushList::~BrushList()
{
    stop_listening_to_brush_selection(m_listener);
}

void BrushList::LoadAttributes(AttributeMap& attributes)
{
    HostedControl::LoadAttributes(attributes);
    m_cell_height = std::max(scaled_number(attributes["cell-height"], usual_cell_height), 1);
    m_text_offset_y = scaled_number(attributes["text-offset-y"], -1);
}

int32_t BrushList::GetNormalWidth()
{
    return theme::scaled(200);
}

void BrushList::BindDataSource()
{
    MakeControl({.class_name = L"ListBox",
                 .style = WS_VSCROLL | LBS_NOINTEGRALHEIGHT | LBS_HASSTRINGS | LBS_OWNERDRAWFIXED | LBS_NOTIFY,
                 .extended_style = WS_EX_NOPARENTNOTIFY,
                 .id = list_id});
    follow_brush_category();
    HostedControl::BindDataSource();
}

void BrushList::OnDataChanged(DataBinding::IDataSource* source)
{
    if (dynamic_cast<DataBinding::TypedDataSource<int16_t>*>(source))
        Fill();
}

void BrushList::HandleNotification(const std::string& name, NotificationMap& arguments)
{
    if (name == "drawer-toggle" && arguments[name] == "open")
        Fill();
    HostedControl::HandleNotification(name, arguments);
}

void BrushList::UpdateLayout()
{
    HostedControl::UpdateLayout();
    ReapplyBounds();
}

void BrushList::Fill()
{
    const HWND list = GetInnerWindow();
    while (SendMessage(list, LB_GETCOUNT, 0, 0) > 0)
        SendMessage(list, LB_DELETESTRING, 0, 0);
    m_category = browsed_brush_category();
    m_brushes = brush_variants_of(m_category);
    for (const BrushListItem& brush : m_brushes)
        SendMessage(list, LB_ADDSTRING, 0, LPARAM(utf8_to_w(brush.label).c_str()));
    MarkCurrent();
}

void BrushList::MarkCurrent()
{
    const auto found = m_category == current_brush().category
                           ? std::ranges::find(m_brushes, current_brush().variant, &BrushListItem::name)
                           : m_brushes.end();
    SendMessage(GetInnerWindow(), LB_SETCURSEL,
                found == m_brushes.end() ? WPARAM(-1) : WPARAM(found - m_brushes.begin()), 0);
}

void BrushList::FollowBrush()
{
    const auto name = &BrushListItem::name;
    if (std::ranges::equal(m_brushes, brush_variants_of(m_category), {}, name, name))
        MarkCurrent();
    else
        Fill();
}

BrushName BrushList::BrushOf(int index) const
{
    return {current_brush().library, m_category, m_brushes[size_t(index)].name};
}

void BrushList::DrawItem(const DRAWITEMSTRUCT& item)
{
    if (item.item < 0 || item.item >= int(m_brushes.size()))
        return;
    Graphics& graphics = *item.context;
    const bool chosen = item.state & ODS_SELECTED;
    const FRect cell = {float(item.place.left), float(item.place.top), float(item.place.right - item.place.left),
                        float(item.place.bottom - item.place.top)};
    graphics.FillRect(item.place, chosen ? theme::accent : theme::field);
    const auto left = float(theme::scaled(8)), gap = float(theme::scaled(8));
    const BrushName brush = BrushOf(item.item);
    if (const auto dab = brush_picture(variant_preview(brush, VariantFile::DabPreview)))
        draw_at_left(graphics, *dab, cell, cell.x + left);
    const float text = left + cell.height + gap;
    graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
    const FRect place = m_text_offset_y < 0
                            ? FRect{cell.x + text, cell.y, cell.width - text, cell.height}
                            : FRect{cell.x + text, cell.y + float(m_text_offset_y), cell.width - text, cell.height};
    graphics.DrawString(utf8_to_w(m_brushes[size_t(item.item)].label), place, chosen ? theme::accent_text : theme::text,
                        {Align::Near, m_text_offset_y < 0 ? Align::Centre : Align::Near, false, true, false});
}

bool BrushList::HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result)
{
    if (message == WM_MEASUREITEM) {
        reinterpret_cast<MEASUREITEMSTRUCT*>(l)->height = m_cell_height;
    } else if (message == WM_DRAWITEM) {
        DrawItem(*reinterpret_cast<const DRAWITEMSTRUCT*>(l));
    } else if (message == WM_COMMAND && high_word(w) == LBN_SELCHANGE) {
        const auto chosen = int(SendMessage(GetInnerWindow(), LB_GETCURSEL, 0, 0));
        if (chosen >= 0 && chosen < int(m_brushes.size())) {
            const BrushName brush = BrushOf(chosen);
            select_brush_variant(brush.category, brush.variant);
            take_up_brush();
        }
    } else {
        return false;
    }
    result = 0;
    return true;
}

// The press has chosen the brush already.
void BrushList::DragChosen()
{
    const auto chosen = int(SendMessage(GetInnerWindow(), LB_GETCURSEL, 0, 0));
    if (chosen < 0 || chosen >= int(m_brushes.size()))
        return;
    BLTrackerItem item;
    item.brush = BrushOf(chosen);
    item.label = m_brushes[size_t(chosen)].label;
    if (!read_variant_definition(item.brush, item.variant))
        return;
    if (item.variant.dab_type == DabType::Captured)
        item.dab = captured_dab_of(item.brush);
    drag_brush(item, DROPEFFECT_COPY);
}

bool BrushList::HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result)
{
    const int tolerance = std::max(5, GetSystemMetrics(SM_CXDRAG));
    if (message == WM_LBUTTONDOWN)
        m_pressed_at = message_point(l);
    else if (message == WM_LBUTTONUP)
        m_pressed_at.reset();
    const POINT place = message_point(l);
    if (message == WM_MOUSEMOVE && m_pressed_at &&
        (std::abs(place.x - m_pressed_at->x) > tolerance || std::abs(place.y - m_pressed_at->y) > tolerance)) {
        m_pressed_at.reset();
        SendMessage(window, WM_LBUTTONUP, 0, l); // the list lets go of the mouse
        DragChosen();
        result = 0;
        return true;
    }
    return HostedControl::HandleMessage(window, message, w, l, result);
}

} // namespace Framework
