#pragma once

#include "tavolin/views/view_tree.h"

// The controls around the picture of a document window. Each is a native window inside the document's.

class DbryControl : public DbryView
{
public:
    using DbryView::DbryView;
    ~DbryControl() override;

    bool Invalidate() override;
    void Show(bool show) override;
    void UpdateNativeBounds() override;

protected:
    void CreateChild(const wchar_t* window_class, uint32_t style);
    HWND m_native = nullptr;
};

class DbryDocScrollBar : public DbryControl
{
public:
    explicit DbryDocScrollBar(const TNxRect& rect) : DbryControl(rect), m_vertical(rect.GetWidth() < rect.GetHeight())
    {
    }

    void CreateNative() override;
    void SetRange();            // after the view changed
    void Scroll(WPARAM wparam); // of WM_HSCROLL and WM_VSCROLL

private:
    const bool m_vertical;
    int m_position = 0; // in scroll steps
};

class DbryDocSizeBox : public DbryControl
{
public:
    using DbryControl::DbryControl;
    void CreateNative() override;
};
