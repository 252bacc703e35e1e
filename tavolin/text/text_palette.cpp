#include "tavolin/text/text_palette.h"

#include "platform/drawing/theme.h"
#include "tavolin/text/text_controls.h"

namespace
{

constexpr int margin = 10, gap = 6;

} // namespace

TextPalette::TextPalette()
{
    for (TextControlRow& made : make_text_rows()) {
        Row& row = rows.emplace_back();
        row.height = made.height;
        for (std::unique_ptr<PaletteItem>& item : made.items)
            row.items.push_back(Add(std::move(item)));
    }
}

int TextPalette::Height() const
{
    int height = 2 * margin - gap;
    for (const Row& row : rows)
        height += row.height + gap;
    return theme::scaled(height);
}

void TextPalette::Layout(int width, int)
{
    const int edge = theme::scaled(margin);
    int top = edge;
    for (const Row& row : rows) {
        const int count = int(row.items.size()), room = width - edge;
        for (int i = 0; i < count; ++i)
            row.items[size_t(i)]->SetPlace(
                {edge + room * i / count, top, room * (i + 1) / count, top + theme::scaled(row.height)});
        top += theme::scaled(row.height + gap);
    }
}
