#pragma once

#include "platform/toolbox/controls.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

struct ScrollBarState;

// A list in columns whose entries may hold others: a triangle opens and closes them. Entries are numbers above 0 that
// the owner chooses; what they show is asked for whenever they are drawn.
class Browser
{
public:
    struct Column {
        std::wstring title;
        int16_t width;
    };

    struct Callbacks {
        std::function<std::wstring(uint32_t entry, int column)> text;
        std::function<bool(uint32_t entry)> is_container;
        std::function<void(uint32_t entry)> selected; // 0: none any more
        std::function<void(uint32_t entry)> opened;   // the place to add what the container holds
    };

    Browser(WindowPtr window, const Rect& place, std::vector<Column> columns, Callbacks callbacks);
    ~Browser();
    Browser(const Browser&) = delete;
    Browser& operator=(const Browser&) = delete;

    void Add(uint32_t container, const std::vector<uint32_t>& entries); // behind those it has; 0: the top level
    void Open(uint32_t container, bool open);
    bool Has(uint32_t entry) const;

    void Select(uint32_t entry); // 0: none
    uint32_t Selected() const { return m_selection; }
    void Reveal(uint32_t entry, bool centre);

    void Draw();
    void Redraw(uint32_t entry); // 0: all
    void Click(Point point);     // local to the window; follows the mouse
    bool Key(uint8_t character);

private:
    struct Row {
        uint32_t entry;
        uint32_t container;
        int depth;
        bool open;
    };

    size_t IndexOf(uint32_t entry) const;
    std::vector<size_t> Shown() const; // rows whose containers are all open
    int PageRows() const;
    Rect RowRect(int line) const;
    void ScrollTo(int line);
    void DrawRow(const Row& row, int line);
    void DrawHeader();
    void ClickBar(Point point);

    WindowPtr m_window;
    Rect m_place;
    std::vector<Column> m_columns;
    Callbacks m_callbacks;
    std::vector<Row> m_rows;
    uint32_t m_selection = 0;
    int m_first_line = 0;
    ControlRef m_bar;
};
