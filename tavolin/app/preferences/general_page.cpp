#include "tavolin/app/preferences/general_preferences.h"

#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/dialogs/preference_page.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/messages/messaging.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/pascal_strings.h"

#include <filesystem>
#include <string>
#include <unistd.h>

namespace
{

constexpr Fixed one = 0x10000;

std::string percent(Fixed value)
{
    return slider_text_whole(value) + "%";
}

std::string pixels(Fixed value)
{
    return slider_text_whole(value) + " px";
}

class GeneralPage : public PreferencePage
{
public:
    explicit GeneralPage(GeneralPreferences& preferences)
        : PreferencePage(dialog_id, kPage, PreferencePageNumber::General),
          m_preferences(preferences),
          m_cursor(int16_t(int16_t(preferences.cursor) + 1)),
          m_undo_steps(preferences.undo_steps * one),
          m_memory(preferences.memory_percent * one),
          m_increment(preferences.size_increment * one),
          m_cursors(Dialog(), kCursor, cursors_menu, m_cursor),
          m_undo_slider(Dialog(), kUndoSteps, {one, 32 * one, one}, m_undo_steps, slider_text_whole, Title(22)),
          m_memory_slider(Dialog(), kMemory, {5 * one, 100 * one, one}, m_memory, percent, Title(23)),
          m_increment_slider(Dialog(), kIncrement, {one, 50 * one, one}, m_increment, pixels, Title(24))
    {
        if (!IsOpen())
            return;
        InstallUserItem(kFirstLine);
        InstallUserItem(kSecondLine);
        SetControlValue(kScrollBars, preferences.scroll_bars);
        SetControlValue(kClosePopups, preferences.close_popups);
        for (int16_t item = kFirstCloneOption; item <= kCloneColour; ++item)
            SetControlValue(item, preferences.quick_clone >> (item - kFirstCloneOption) & 1);
        EnableControl(kCloneColour, !GetControlValue(kCloner));
        SetControlValue(kKeepBackup, preferences.keep_backup);
        SetControlValue(kMessages, preferences.messages);
        if (!has_message_server())
            HideItem(kMessages);
        uint8_t folder[256];
        wide_to_pascal(preferences.paging_folder, folder);
        SetItemText(kPagingFolder, folder);
    }

private:
    enum Item : int16_t {
        kPage = 3,
        kFirstLine = 4,
        kCursor = 6,
        kScrollBars = 7,
        kClosePopups = 8,
        kUndoSteps = 9,
        kMemory = 10,
        kSecondLine = 11,
        kFirstCloneOption = 13, // in the order of their bits
        kCloner = 15,
        kCloneColour = 16,
        kIncrement = 18,
        kKeepBackup = 19,
        kPagingFolder = 20,
        kMessages = 21
    };
    static constexpr int16_t dialog_id = 232, cursors_menu = 191;

    static std::string Title(int16_t item)
    {
        constexpr int16_t titles = 2;
        return indexed_text(titles, item);
    }

    void DrawItem(int16_t item) override { DrawSeparator(item); }

    Request PageItemHit(int16_t item, const EventRecord& event) override
    {
        Point place = event.where;
        GlobalToLocal(&place);
        switch (item) {
        case kCursor:
            m_cursors.TrackClick();
            break;
        case kScrollBars:
        case kClosePopups:
        case kKeepBackup:
            SetControlValue(item, !GetControlValue(item));
            break;
        case kMessages:
            SetControlValue(item, !GetControlValue(item) && painter_agrees_to_messages());
            break;
        case kUndoSteps:
            m_undo_slider.TrackClick(place);
            break;
        case kMemory:
            m_memory_slider.TrackClick(place);
            break;
        case kIncrement:
            m_increment_slider.TrackClick(place);
            break;
        default:
            if (item >= kFirstCloneOption && item <= kCloneColour)
                SetControlValue(item, !GetControlValue(item));
            EnableControl(kCloneColour, !GetControlValue(kCloner)); // which clones colours by itself
            break;
        }
        return Request::GoOn;
    }

    bool Accept() override
    {
        uint8_t folder[256];
        GetItemText(kPagingFolder, folder);
        const std::string path = pstring_to_string(folder);
        std::error_code error;
        if (!path.empty() && (!std::filesystem::is_directory(path, error) || access(path.c_str(), W_OK) != 0)) {
            tell_file_problem(L"File could not be created", pascal_to_wide(folder));
            return false;
        }
        m_preferences.paging_folder = pascal_to_wide(folder);
        m_preferences.cursor = BrushCursorChoice(m_cursor - 1);
        m_preferences.scroll_bars = GetControlValue(kScrollBars);
        m_preferences.close_popups = GetControlValue(kClosePopups);
        m_preferences.keep_backup = GetControlValue(kKeepBackup);
        m_preferences.messages = GetControlValue(kMessages);
        m_preferences.undo_steps = int16_t((m_undo_steps + one / 2) / one);
        m_preferences.memory_percent = int16_t((m_memory + one / 2) / one);
        m_preferences.quick_clone = 0;
        for (int16_t item = kFirstCloneOption; item <= kCloneColour; ++item)
            m_preferences.quick_clone |= uint8_t(GetControlValue(item) << (item - kFirstCloneOption));
        m_preferences.size_increment = int16_t((m_increment + one / 2) / one);
        return true;
    }

    GeneralPreferences& m_preferences;
    int16_t m_cursor;
    Fixed m_undo_steps, m_memory, m_increment;
    PopupControl m_cursors;
    DialogSlider m_undo_slider, m_memory_slider, m_increment_slider;
};

} // namespace

int16_t general_preferences_page(GeneralPreferences& preferences)
{
    return GeneralPage(preferences).RunPage();
}
