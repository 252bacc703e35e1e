#include "tavolin/base/dialogs/preference_page.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/quickdraw.h"

#include <optional>

namespace
{

constexpr int16_t pages_menu = 190;

std::optional<Point>& place_of_pages() // of their upper left corner, on the screen
{
    static std::optional<Point> place;
    return place;
}

const Point* remembered_place()
{
    return place_of_pages() ? &*place_of_pages() : nullptr;
}

} // namespace

PreferencePage::PreferencePage(int16_t dialog, int16_t page_item, PreferencePageNumber page)
    : CDialogHandler({.dialog = dialog, .place = remembered_place()}),
      m_page_item(page_item),
      m_page(int16_t(page)),
      m_next(m_page),
      m_pages(Dialog(), page_item, pages_menu, m_next)
{
}

PreferencePage::~PreferencePage()
{
    if (!IsOpen())
        return;
    Point corner = {0, 0};
    MacSetPort(Dialog());
    LocalToGlobal(&corner);
    place_of_pages() = corner;
}

void PreferencePage::DrawSeparator(int16_t item)
{
    Rect place = {};
    GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
    PortGraphics(*Dialog()).FillRect({place.left, place.top, place.right, place.bottom}, theme::soft_border);
}

int16_t PreferencePage::RunPage()
{
    if (!IsOpen() || !RunModal())
        return preferences_cancelled;
    return m_next == m_page ? preferences_accepted : m_next;
}

CDialogHandler::Request PreferencePage::ItemHit(int16_t item, const EventRecord& event)
{
    if (item != m_page_item)
        return PageItemHit(item, event);
    return m_pages.TrackClick() ? Request::Accept : Request::GoOn;
}
