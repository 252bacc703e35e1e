#include "tavolin/materials/portfolio_naming.h"

#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace
{

constexpr int16_t naming_dialog = 126;
constexpr int16_t ok_item = 1;
constexpr int16_t cancel_item = 2;
constexpr int16_t name_item = 3;

constexpr int16_t not_only_images_message = 540;
constexpr int16_t holds_plugin_message = 570;
constexpr int16_t name_exists_alert = 131;
constexpr int16_t keep_old_button = 2;

bool holds_selected_plugin(canvas& document)
{
    return std::ranges::any_of(document.CollectSelectedLayers(),
                               [](const cruiser* object) { return object->type == CruiserType::PlugIn; });
}

std::string text_of_item(DialogPtr dialog, int16_t item)
{
    Handle handle = nullptr;
    GetDialogItem(dialog, item, nullptr, &handle, nullptr);
    uint8_t text[256];
    GetDialogItemText(handle, text);
    return pstring_to_string(text);
}

// Nothing when the user gives up.
std::optional<std::string> ask_for_name(const std::string& proposal)
{
    DialogPtr dialog = get_new_dialog_centered(naming_dialog);
    if (!dialog)
        return std::nullopt;
    Handle name_field = nullptr;
    GetDialogItem(dialog, name_item, nullptr, &name_field, nullptr);
    uint8_t text[256];
    string_to_pstring(proposal, text);
    SetDialogItemText(name_field, text);
    SelectDialogItemText(dialog, name_item, 0, 32767);
    SetDialogDefaultItem(dialog, ok_item);
    SetDialogCancelItem(dialog, cancel_item);
    MacShowWindow(dialog);
    set_cursor(cursor_arrow);
    const ModalMenuBar modal;

    std::optional<std::string> name;
    for (int16_t item = 0; item != cancel_item && !name;) {
        ModalDialog(nullptr, &item);
        std::string written = text_of_item(dialog, name_item);
        if (item != ok_item || written.empty())
            continue;
        if (check_name_length(utf8_to_wide(written)))
            name = std::move(written);
    }
    DisposeDialog(dialog);
    return name;
}

// Without the clear pixels at its edges. Nothing where all are clear.
std::optional<Rect> painted_part(const layer& object)
{
    const std::optional<Rect> painted = content_area(object);
    return painted ? std::optional(moved_rect(*painted, object.origin_h, object.origin_v)) : std::nullopt;
}

// Strokes leave the bounds of layers wider than what they hold, and an item is as large as its bounds. In this scope a
// layer, and each of a group, lies around its paint; empty ones lie around that of the others.
class BoundsAroundPaint
{
public:
    explicit BoundsAroundPaint(cruiser& item)
    {
        Add(item);
        if (is_container(item))
            for_each_layer_and_group_in(static_cast<cruiser_group&>(item), [this](cruiser& part) { Add(part); });
        std::optional<Rect> all;
        for (const Part& part : m_parts)
            if (part.paint)
                all = all ? united_rects(*all, *part.paint) : part.paint;
        for (const Part& part : m_parts)
            part.item->bounds = part.paint.value_or(all.value_or(part.bounds));
        get_layer_bounds(item);
    }
    ~BoundsAroundPaint()
    {
        for (const Part& part : m_parts)
            part.item->bounds = part.bounds;
        get_layer_bounds(*m_parts.front().item);
    }
    BoundsAroundPaint(const BoundsAroundPaint&) = delete;
    BoundsAroundPaint& operator=(const BoundsAroundPaint&) = delete;

private:
    struct Part {
        cruiser* item;
        Rect bounds;
        std::optional<Rect> paint;
    };

    void Add(cruiser& item)
    {
        const auto* const image = dynamic_cast<const layer*>(&item);
        m_parts.push_back({&item, item.bounds, image ? painted_part(*image) : std::nullopt});
    }

    std::vector<Part> m_parts;
};

} // namespace

bool add_layer_to_portfolio(canvas* document, cruiser* moved)
{
    if (!moved)
        return false;
    if (!selection_is_image_layers_only(*document)) {
        show_alert_message(holds_selected_plugin(*document) ? holds_plugin_message : not_only_images_message);
        return false;
    }
    const std::optional<std::string> name = ask_for_name(moved->name);
    if (!name || (image_portfolio_has(*name) && caution_alert(name_exists_alert) == keep_old_button))
        return false;
    const auto store = [&] {
        const BoundsAroundPaint around_paint(*moved);
        return store_in_image_portfolio(*moved, *name);
    };
    if (!store())
        return false;
    remove_given_layer(*document, *moved);
    return true;
}
