#pragma once

#include "platform/windows/window.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_tree.h"

#include <memory>
#include <string>
#include <vector>

struct WindowKindRec;
class DbryDocButton;
class DbryDocScaleSlider;
class DbryDocScrollBar;

// The window of one document; see document_windows.h for its opening and closing.
class DbryDocWindow : public DbryView, private DataBinding::IDataListener
{
public:
    DbryDocWindow(WindowRecord* window, canvas& document, bool is_pad);
    ~DbryDocWindow() override;

    WindowRecord* GetWindow() const { return m_window; }
    DbryEditArea& GetEditArea() const { return *m_edit_area; }

    void FitToWindow();    // after the native window has another size
    void LayoutEditArea(); // after the edit area has
    void ShowControls(bool show);
    void FollowScreenMode(); // shows them unless the screen is for the picture alone, or the painter wants none
    void UpdateScrollBars();
    void UpdateButtons(); // those whose state has changed
    void UpdateTitle();   // the document's name and the zoom
    void EndZoomTyping(); // what was typed counts

    void Activate(bool on);
    void BringToFront();

    LRESULT HandleMessage(UINT message, WPARAM wparam, LPARAM lparam);

protected:
    DbryDocWindow* AsDocWindow() override { return this; }

private:
    void OnDataChanged(DataBinding::IDataSource*) override { FollowScreenMode(); }
    DbryDocWindow(WindowRecord* window, canvas& document); // takes the window over, and no more
    void BuildControls(bool is_pad);
    int BuildButtonsBesidePicture(); // answer where they end
    int BuildControlsBelowPicture();
    void AddSeparator(const TNxRect& rect, ViewAnchors anchors);
    bool TrackHelpPoint(Point point); // true: the pointer rests there; else the tip goes
    void ShowHelpTip(Point point);    // of the control there
    WNDPROC TakeMessages();           // from the shell, whose procedure gets those that are not for documents
    LRESULT PassOn(UINT message, WPARAM wparam, LPARAM lparam);
    std::wstring TitleText() const;
    void Paint();
    LRESULT AnswerMouseActivate(UINT press);
    void TakeKey(UINT message, LPARAM lparam);
    bool TakeSystemCommand(uint32_t command);

    WindowRecord* const m_window;
    canvas& m_document;
    std::unique_ptr<WindowKindRec> m_record;
    WNDPROC m_shell_procedure = nullptr;
    DbryEditArea* m_edit_area = nullptr;
    DbryDocScrollBar* m_vertical_scroll_bar = nullptr;
    DbryDocScrollBar* m_horizontal_scroll_bar = nullptr;
    DbryDocScaleSlider* m_zoom_box = nullptr;
    std::vector<DbryDocButton*> m_buttons;
    Point m_help_point = {-32767, -32767}; // where the pointer was last
};

DbryDocWindow* current_document_window(); // null without a document

// One that comes to maximised ones is maximised itself.
void show_document_window(DbryDocWindow& window);
