#include "tavolin/text/text_palette.h"

#include "platform/drawing/theme.h"
#include "tavolin/text/text_controls.h"

namespace
{

constexpr int margin = 10, gap = 6;

} // namespace

TextPalette::TextPalette()
{
    RestDuringDialogs();
    for (TextControlRow& made : make_text_rows()) {
        Row& row = m_rows.emplace_back();
        row.height = made.height;
        for (std::unique_ptr<PaletteItem>& item : made.items)
            row.items.push_back(Add(std::move(item)));
    }
}

int TextPalette::HeightFor(int) const
{
    int height = 2 * margin - gap;
    for (const Row& row : m_rows)
        height += row.height + gap;
    return theme::scaled(height);
}

void TextPalette::Layout(int width, int)
{
    const int edge = theme::scaled(margin);
    int top = edge;
    for (const Row& row : m_rows) {
        // Halves; a third item takes the end of the second one's.
        const int bottom = top + theme::scaled(row.height), right = width - edge, middle = (width + edge) / 2;
        const int end = row.items.size() > 2 ? right - theme::scaled(row.height) : right;
        row.items[0]->SetPlace({edge, top, row.items.size() > 1 ? middle - edge : right, bottom});
        if (row.items.size() > 1)
            row.items[1]->SetPlace({middle, top, end, bottom});
        if (row.items.size() > 2)
            row.items[2]->SetPlace({end, top, right, bottom});
        top += theme::scaled(row.height + gap);
    }
}
