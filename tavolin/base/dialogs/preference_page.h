#pragma once

#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/upcalls/preference_pages.h"

#include <cstdint>

// One of the dialogs that the preferences consist of. Each has a pop-up menu that leads to the others, and all stand
// at the same place.

inline constexpr int16_t preferences_accepted = 9;
inline constexpr int16_t preferences_cancelled = 10;

class PreferencePage : public CDialogHandler
{
public:
    PreferencePage(int16_t dialog, int16_t page_item, PreferencePageNumber page);
    ~PreferencePage() override;

    int16_t RunPage(); // the page that the user goes to, or how the preferences end

protected:
    void DrawSeparator(int16_t item); // a line that fills its item

    // Accept() is also called when the user goes to another page.
    virtual Request PageItemHit(int16_t /*item*/, const EventRecord& /*event*/) { return Request::GoOn; }

private:
    Request ItemHit(int16_t item, const EventRecord& event) final;

    const int16_t m_page_item;
    const int16_t m_page;
    int16_t m_next;
    PopupControl m_pages;
};
