#include "tavolin/palettes/channels_palette.h"

#include "tavolin/base/texts/string_table.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/interface/command_button.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/scroll_bar_item.h"
#include "tavolin/palettes/channel_list.h"

#include <algorithm>

namespace
{

constexpr int button_size = 30, usual_height = 190, least_height = 120;
constexpr int16_t palette_menu = 176;

std::wstring palette_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Channels Palette", key);
}

class ChannelScrollBar : public ScrollBarItem
{
public:
    explicit ChannelScrollBar(const PaletteItem& list) : ScrollBarItem(objects::mask_list), m_list(list) {}

protected:
    Range GetRange() const override
    {
        const canvas* const document = current_document();
        if (!document)
            return {};
        return {channel_item_count(document), CMaskThumbList::RowsIn(m_list.Place()),
                document->first_visible_channel_row};
    }

    void MoveTo(int first_row) override
    {
        if (canvas* const document = current_document())
            document->first_visible_channel_row = int16_t(first_row);
        RedrawObjects(objects::mask_list, true);
    }

private:
    const PaletteItem& m_list;
};

struct ChannelCommand {
    const char* icon;
    const wchar_t* help;
    const char* name;
    const char* key;
};
constexpr ChannelCommand channel_commands[] = {
    {"NewLayer", L"New Channel", "New Mask", "MenuMasksPal|New"},
    {"SaveSelection", L"Save Selection", "Save Selection", "MenuSelect|Save_Selection"},
    {"LoadSelection", L"Load Selection", "Load Selection", "MenuSelect|Load_Selection"},
    {"DeleteLayer", L"Delete Channel", "Delete Mask", "MenuMasksPal|Delete"},
};

} // namespace

ChannelsPalette::ChannelsPalette() : ListPalette({usual_height, least_height, button_size, palette_menu})
{
    RestDuringDialogs();
    m_list = Add(std::make_unique<PanelItem>(objects::mask_list, std::make_unique<CMaskThumbList>()));
    m_scroll_bar = Add(std::make_unique<ChannelScrollBar>(*m_list));
    for (const ChannelCommand& command : channel_commands)
        m_buttons.push_back(Add(std::make_unique<CommandButton>(
            command.icon, palette_text(command.help),
            [&command](const EventRecord&) { ExecuteCommandByKey(command.key); }, command.name)));
}
