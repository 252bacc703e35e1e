#include "platform/windows/webview/page_layout.h"

#include "platform/drawing/theme.h"

#include <algorithm>
#include <cmath>
#include <cwchar>
#include <map>

namespace
{
struct Style {
    NativeFont font;
    Align align = Align::Near;
    int list_depth = 0;
};

struct HeadingSize {
    const wchar_t* tag;
    float factor;
};
constexpr float smallest_text = 4, largest_text = 200; // pixels
constexpr size_t longest_word = 300;                   // characters; what is longer goes on in the next line
constexpr size_t most_items = 20'000;                  // of a page; nobody waits for the rest
constexpr HeadingSize headings[] = {{L"h1", 1.8f}, {L"h2", 1.45f}, {L"h3", 1.2f}, {L"h4", 1.05f}};

bool is_blank(wchar_t c)
{
    return c == L' ' || c == L'\t' || c == L'\n' || c == L'\r';
}

bool is_block(const PageNode& node)
{
    constexpr const wchar_t* tags[] = {L"p",  L"div",    L"ul",   L"ol",         L"li",   L"h1",   L"h2",    L"h3",
                                       L"h4", L"center", L"form", L"blockquote", L"body", L"html", L"table", L"iframe"};
    return std::any_of(std::begin(tags), std::end(tags), [&node](const wchar_t* tag) { return node.Is(tag); });
}

// An "a" that leads nowhere is a text like any other.
const PageNode* link_around(const PageNode& node)
{
    const PageNode* const link = node.Around(L"a");
    return link && link->attributes.contains(L"href") ? link : nullptr;
}

int number(const std::wstring& text, int otherwise)
{
    const long value = std::wcstol(text.c_str(), nullptr, 10);
    return value > 0 && value < 10'000 ? int(value) : otherwise;
}

// Fills lines from the left and starts a new one when the next word doesn't fit.
class Flow
{
public:
    Flow(PageLayout& page, const PictureFinder& find_picture, int left, int top, int width)
        : m_page(page), m_find_picture(find_picture), m_left(left), m_width(width), m_x(left), m_y(top)
    {
    }

    int Bottom()
    {
        EndLine();
        return m_y;
    }

    void Lay(const PageNode& node, Style style)
    {
        if (IsFull() || node.Hidden())
            return;
        if (node.tag.empty() && node.children.empty()) {
            LayText(node, style);
            return;
        }
        TakeStyle(node, style);
        if (node.Is(L"br"))
            BreakLine(style);
        else if (node.Is(L"hr"))
            LayRule(node);
        else if (node.Is(L"img"))
            LayPicture(node, style);
        else if (node.Is(L"input") || node.Is(L"select") || node.Is(L"button") || node.Is(L"textarea"))
            LayField(node, style);
        else if (node.Is(L"tr"))
            LayRow(node, style);
        else if (is_block(node))
            LayBlock(node, style);
        else
            LayChildren(node, style);
    }

private:
    bool IsFull() const { return m_page.items.size() >= most_items; }

    static void TakeStyle(const PageNode& node, Style& style)
    {
        if (node.Is(L"b") || node.Is(L"strong") || node.Is(L"th"))
            style.font.weight = 700;
        if (node.Is(L"i") || node.Is(L"em"))
            style.font.italic = true;
        if ((node.Is(L"a") && link_around(node)) || node.Is(L"u"))
            style.font.underline = true;
        if (node.Is(L"small"))
            style.font.size *= 0.85f;
        for (const auto& [tag, factor] : headings)
            if (node.Is(tag)) {
                style.font.size *= factor;
                style.font.weight = 700;
            }
        style.font.size = std::clamp(style.font.size, smallest_text, largest_text); // elements of a kind may nest
        const std::wstring align = node.Attribute(L"align");
        if (node.Is(L"center") || align == L"center")
            style.align = Align::Centre;
        else if (align == L"right")
            style.align = Align::Far;
        else if (align == L"left")
            style.align = Align::Near;
        if (node.Is(L"ul") || node.Is(L"ol"))
            ++style.list_depth;
    }

    void LayChildren(const PageNode& node, const Style& style)
    {
        for (const auto& child : node.children)
            Lay(*child, style);
    }

    void LayBlock(const PageNode& node, const Style& style)
    {
        const bool spaced =
            !node.Is(L"div") && !node.Is(L"li") && !node.Is(L"body") && !node.Is(L"html") && !node.Is(L"iframe");
        const int gap = spaced ? int(style.font.size * 0.6f) : 0;
        const int indent = node.Is(L"li") || node.Is(L"blockquote") ? theme::scaled(20) : 0;
        EndLine();
        Space(gap);
        m_align = style.align;
        m_left += indent;
        m_width -= indent;
        m_x = m_left;
        if (node.Is(L"li"))
            PlaceBullet(node, style);
        LayChildren(node, style);
        EndLine();
        m_left -= indent;
        m_width += indent;
        m_x = m_left;
        Space(gap);
    }

    void PlaceBullet(const PageNode& node, const Style& style)
    {
        std::wstring text = L"\u2022";
        if (node.parent && node.parent->Is(L"ol"))
            text = std::to_wstring(++m_numbers[node.parent]) + L".";
        const SIZE size = measure_text(text, style.font);
        const int at = m_left - size.cx - theme::scaled(6);
        m_page.items.push_back({PageItem::Kind::Text, {at, m_y, at + size.cx, m_y + size.cy}, text, style.font, &node});
        m_line_start = m_page.items.size();
    }

    void LayText(const PageNode& node, const Style& style)
    {
        const std::wstring& text = node.text;
        const int blank = std::max(1, int(measure_text(L"a a", style.font).cx - measure_text(L"aa", style.font).cx));
        const int height = measure_text(L"A", style.font).cy; // letters of other scripts are taller: one line for all
        for (size_t i = 0; i < text.size() && !IsFull();) {
            if (is_blank(text[i])) {
                m_pending_blank = blank;
                ++i;
                continue;
            }
            size_t end = i;
            while (end < text.size() && !is_blank(text[end]) && end - i < longest_word)
                ++end;
            const std::wstring word = text.substr(i, end - i);
            const int word_width = measure_text(word, style.font).cx;
            Place({PageItem::Kind::Text, {0, 0, word_width, height}, word, style.font, &node, link_around(node)});
            i = end;
        }
    }

    // The item brings its size.
    void Place(PageItem item)
    {
        const int item_width = item.place.right, item_height = item.place.bottom;
        const bool first = m_line_start == m_page.items.size();
        const int gap = first ? 0 : m_pending_blank;
        if (!first && m_x + gap + item_width > m_left + m_width)
            EndLine();
        else
            m_x += gap;
        m_pending_blank = 0;
        item.place = {m_x, m_y, m_x + item_width, m_y + item_height};
        m_x += item_width;
        m_line_height = std::max(m_line_height, item_height);
        m_page.items.push_back(std::move(item));
    }

    void EndLine()
    {
        const int room = m_left + m_width - m_x;
        const int shift = m_align == Align::Centre ? room / 2 : m_align == Align::Far ? room : 0;
        for (size_t i = m_line_start; i < m_page.items.size(); ++i) { // all stand on one line
            RECT& place = m_page.items[i].place;
            place = moved(place, std::max(0, shift), m_line_height - (place.bottom - place.top));
        }
        m_y += m_line_height;
        m_spaced = m_spaced && m_line_height == 0;
        m_line_height = 0;
        m_line_start = m_page.items.size();
        m_x = m_left;
        m_pending_blank = 0;
    }

    void BreakLine(const Style& style)
    {
        m_line_height = std::max(m_line_height, int(measure_text(L"A", style.font).cy));
        EndLine();
    }

    // Gaps of neighbours don't add up.
    void Space(int gap)
    {
        if (gap > 0 && !m_spaced)
            m_y += gap;
        m_spaced |= gap > 0;
        m_line_start = m_page.items.size();
    }

    void LayRule(const PageNode& node)
    {
        EndLine();
        Space(theme::scaled(6));
        m_page.items.push_back({PageItem::Kind::Rule, {m_left, m_y, m_left + m_width, m_y + 1}, {}, {}, &node});
        m_y += 1;
        m_spaced = false;
        Space(theme::scaled(6));
    }

    void LayPicture(const PageNode& node, const Style& style)
    {
        const NativeBitmap* picture = m_find_picture(node.Attribute(L"src"));
        if (!picture) { // its words stand for it
            PageNode words;
            words.text = node.Attribute(L"alt");
            LayText(words, style);
            return;
        }
        const int wide = theme::scaled(number(node.Attribute(L"width"), picture->Width()));
        const int high = theme::scaled(number(node.Attribute(L"height"), picture->Height()));
        PageItem item{PageItem::Kind::Picture, {0, 0, wide, high}, {}, {}, &node, link_around(node)};
        item.picture = picture;
        Place(std::move(item));
    }

    void LayField(const PageNode& node, const Style& style)
    {
        const std::wstring type = node.Attribute(L"type");
        if (type == L"hidden")
            return;
        int wide = theme::scaled(number(node.Attribute(L"size"), 22) * 8);
        const int high = theme::scaled(theme::button_height);
        if (type == L"checkbox" || type == L"radio")
            wide = theme::scaled(theme::check_size + 4);
        else if (node.Is(L"button") || type == L"button" || type == L"submit")
            wide = std::max(
                theme::scaled(70),
                int(measure_text(node.Is(L"button") ? node.InnerText() : node.Attribute(L"value"), style.font).cx) +
                    theme::scaled(24));
        Place({PageItem::Kind::Field, {0, 0, std::min(wide, m_width), high}, {}, style.font, &node});
    }

    // Columns share the width, but for those that name theirs.
    void LayRow(const PageNode& row, const Style& style)
    {
        EndLine();
        std::vector<const PageNode*> cells;
        int named = 0, unnamed = 0;
        for (const auto& child : row.children)
            if (child->Is(L"td") || child->Is(L"th")) {
                cells.push_back(child.get());
                const int own = number(child->Attribute(L"width"), 0);
                named += theme::scaled(own);
                unnamed += own == 0;
            }
        const int gap = theme::scaled(8), share = unnamed ? std::max(20, (m_width - named) / unnamed) : 0;
        int column = m_left, bottom = m_y;
        for (const PageNode* cell : cells) {
            const int own = theme::scaled(number(cell->Attribute(L"width"), 0));
            const int cell_width = own ? own : share;
            Flow inside(m_page, m_find_picture, column, m_y, std::max(10, cell_width - gap));
            Style cell_style = style;
            TakeStyle(*cell, cell_style);
            inside.m_align = cell_style.align;
            inside.LayChildren(*cell, cell_style);
            bottom = std::max(bottom, inside.Bottom());
            column += cell_width;
        }
        m_y = bottom;
        m_line_start = m_page.items.size();
    }

    PageLayout& m_page;
    const PictureFinder& m_find_picture;
    int m_left, m_width, m_x, m_y;
    std::map<const PageNode*, int> m_numbers; // of the last point in each list
    int m_line_height = 0, m_pending_blank = 0;
    size_t m_line_start = m_page.items.size();
    bool m_spaced = true;
    Align m_align = Align::Near;
};
} // namespace

PageLayout lay_out_page(const PageNode& root, int width, const PictureFinder& find_picture, float text_scale)
{
    PageLayout page;
    const int margin = theme::scaled(12);
    Style style;
    style.font.size = float(theme::scaled(theme::text_size + 1)) * text_scale;
    Flow flow(page, find_picture, margin, margin, std::max(40, width - 2 * margin));
    flow.Lay(root, style);
    page.height = flow.Bottom() + margin;
    return page;
}
