#pragma once

#include "platform/windows/window.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_tree.h"

#include <memory>

struct WindowKindRec;
class DbryDocScaleSlider;
class DbryDocScrollBar;

// The window of one document; see document_windows.h for its opening and closing.
class DbryDocWindow : public DbryView
{
public:
    DbryDocWindow(WindowRecord* window, canvas& document, bool is_pad);
    ~DbryDocWindow() override;

    WindowRecord* GetWindow() const { return m_window; }
    DbryEditArea& GetEditArea() const { return *m_edit_area; }

    void FitToWindow();    // after the native window has another size
    void LayoutEditArea(); // after the edit area has
    void ShowControls(bool show);
    void UpdateScrollBars();
    void UpdateTitle(); // the document's name and the zoom

    void Activate(bool on);
    void BringToFront();

    LRESULT HandleMessage(UINT message, WPARAM wparam, LPARAM lparam);

protected:
    DbryDocWindow* AsDocWindow() override { return this; }

private:
    void BuildControls(bool is_pad);
    int BuildDocumentControls(int bottom);
    WNDPROC TakeMessages(); // from the shell, whose procedure gets those that are not for documents
    LRESULT PassOn(UINT message, WPARAM wparam, LPARAM lparam);
    void Paint();

    WindowRecord* const m_window;
    canvas& m_document;
    std::unique_ptr<WindowKindRec> m_record;
    WNDPROC m_shell_procedure = nullptr;
    DbryEditArea* m_edit_area = nullptr;
    DbryDocScrollBar* m_vertical_scroll_bar = nullptr;
    DbryDocScrollBar* m_horizontal_scroll_bar = nullptr;
    DbryDocScaleSlider* m_zoom_box = nullptr;
    bool m_controls_shown = true;
};

DbryDocWindow* current_document_window(); // null without a document
