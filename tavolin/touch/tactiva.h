#pragma once

#include "platform/windows/handles.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/binding/event_handler.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

struct canvas;

// The mode for touch screens ("Chromeless-Mode"): no frame, no menus, large layouts that follow the width of the main
// window, dialogs of its own, and documents that name themselves (document/automatic_names.h). A shell around the
// program may size its window and give it orders; without one, the program does it.
class CTactiva : private DataBinding::IDataListener
{
public:
    class CTactivaDialog; // touch/tactiva_dialogs.h
    enum ViewMode : int32_t { kSmall = 0, kHome = 1, kLarge = 2, kEndProgram = 0 };

    CTactiva();
    ~CTactiva() override;

    // --- The shell
    // Every message of the main window comes here first, and goes on from here: never true.
    bool HandleShellMessage(HWND window, UINT message, WPARAM w, LPARAM l);
    void RequestViewMode(int32_t mode); // the mode changes when the window has got its size
    void ActivateWithoutShell();        // start-up step
    void DocumentClosed();              // the first page comes back when there is no other

    // --- The layouts
    std::wstring GetLayoutFolder() const; // below the folder of layouts; ends with "/"
    void OnLayoutsReloaded();

    // --- Painting by itself, from a click that has to end first
    bool StartAutoPaintingLater();
    bool StopAutoPaintingForQuit(); // true: the program may end

    // --- The dialogs; one at a time. What opens one answers it, and null when it has nothing to show.
    template <class Dialog, class... Arguments>
    CTactivaDialog* Open(const Arguments&... arguments)
    {
        return ShowDialog(std::make_unique<Dialog>(*this, arguments...));
    }
    CTactivaDialog* OpenGettingStartedIfIdle();
    bool IsOpen(const CTactivaDialog* dialog) const { return m_dialog.get() == dialog; }
    void CloseDialog();    // also from inside; the dialog is gone then
    void MakeWayForFile(); // that comes from elsewhere: closes what asks for a picture to paint on

    // --- Saving
    void Save(canvas& document); // as it is named
    // Where that fails, also for lack of memory, the page of Save As comes up: false. No message is seen here.
    bool SaveOrAskForPlace(const std::function<bool()>& save);

    std::wstring pending_save_path; // what the Replace dialog asks about

private:
    void AskForPlace(); // for the current document, whose own takes no file
    void StartShellProtocol();
    void Activate();
    void Resume();
    void SaveRequested();
    void UpdateViewModeFromSize();
    void SetViewMode(int32_t mode);
    void UpdateLargeValid();
    void FollowPanels();
    void ShowMixerLikePanels();
    void OnDataChanged(DataBinding::IDataSource* panels) override;
    void AnswerGettingStarted(intptr_t /*sender*/) { OpenGettingStartedIfIdle(); }
    void AnswerPaintForMe(intptr_t /*sender*/) { StartAutoPaintingLater(); }
    CTactivaDialog* ShowDialog(std::unique_ptr<CTactivaDialog> dialog);

    std::unique_ptr<CTactivaDialog> m_dialog;
    int32_t m_view_mode = kLarge;
    DataBinding::DataSource<bool> m_large_valid{"tactiva-large-valid", true};
    DataBinding::DataSource<std::wstring> m_version{"tactiva-version", L""};
    DataBinding::DataSource<bool> m_show_mixer{"show-hide-mixer", true};
    DataBinding::EventHandler<CTactiva> m_getting_started{"onGettingStartedClick", *this,
                                                          &CTactiva::AnswerGettingStarted};
    DataBinding::EventHandler<CTactiva> m_paint_for_me{"onPaintForMeClick", *this, &CTactiva::AnswerPaintForMe};
    bool m_has_shell = false;
    bool m_active = false;
    bool m_starts_painting = false;
    UINT m_shell_messages[5] = {};
};

CTactiva& get_tactiva();
bool touch_mode_is_on();

// A page of a sketchbook or a frame of a movie, which gets no name of its own. Null is neither.
bool has_place_in_file(const canvas* document);
