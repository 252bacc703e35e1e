#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/dialogs.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/item_numbers.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_links.h"
#include "tavolin/layers/layer_masking.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_script.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <memory>
#include <optional>

// Name, place and link of layers, and what belongs to some kinds alone.

namespace
{

constexpr int16_t attributes_step = 91, whole_text = 32767;

// Of what is seen.
Rect place_of(const cruiser& object)
{
    return painted_bounds(*document_of(object), const_cast<cruiser&>(object));
}

struct WantedAttributes {
    explicit WantedAttributes(const cruiser& object)
        : name(object.name.GetWide()), link(object.link_url.GetWide()), link_area(object.flags & link_area_flags)
    {
        const Rect place = place_of(object);
        top = place.top;
        left = place.left;
    }

    bool operator==(const WantedAttributes&) const = default;

    std::wstring name, link;
    uint32_t link_area; // where the link counts in image maps
    int16_t top, left;
};

// What the dialogs of all kinds have.
class LayerDialog : public CDialogHandler
{
public:
    const WantedAttributes& Wanted() const { return m_wanted; }

protected:
    enum Item : int16_t { kOk = 1, kName = 3, kTop, kLeft, kLink };

    // Four labels, which lead to the fields, follow one another.
    LayerDialog(int16_t dialog, const cruiser& object, int16_t first_label)
        : CDialogHandler({.dialog = dialog}), m_wanted(object), m_first_label(first_label)
    {
        if (!IsOpen())
            return;
        SetItemText(kName, m_wanted.name);
        SetItemNumber(kTop, m_wanted.top);
        SetItemNumber(kLeft, m_wanted.left);
        SetItemText(kLink, m_wanted.link);
        SelectDialogItemText(Dialog(), kName, 0, whole_text);
    }

    void Idle(const EventRecord&) override
    {
        const bool usable = !GetItemText(kName).empty();
        if (usable != m_accept_enabled)
            EnableControl(kOk, usable);
        m_accept_enabled = usable;
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        const int label = item - m_first_label;
        if (label >= 0 && label <= kLink - kName)
            SelectDialogItemText(Dialog(), int16_t(kName + label), 0, whole_text);
        return Request::GoOn;
    }

    // A longer name may come from another program's file, and stay.
    bool Accept() override
    {
        const std::wstring name = GetItemText(kName);
        if (name != m_wanted.name && !check_name_length(name))
            return false;
        if (!get_item_short(ItemHandle(kTop), &m_wanted.top, INT16_MIN, INT16_MAX) ||
            !get_item_short(ItemHandle(kLeft), &m_wanted.left, INT16_MIN, INT16_MAX))
            return false;
        m_wanted.name = name;
        m_wanted.link = GetItemText(kLink);
        return !name.empty();
    }

    WantedAttributes m_wanted;

private:
    const int16_t m_first_label;
};

class ImageLayerDialog : public LayerDialog
{
public:
    explicit ImageLayerDialog(const cruiser& object)
        : LayerDialog(dialog_id, object, kFirstLabel),
          m_is_shape(object.type == CruiserType::Shape),
          m_masking(get_layer_masking_mode(&object))
    {
        if (!IsOpen())
            return;
        InstallUserItem(kMaskingFrame);
        HideItem(kMaskingFrame + 1);
        ShowArea();
        ShowMasking();
        for (const int16_t item : masking_items)
            EnableControl(item, as_blended_layer(const_cast<cruiser*>(&object)) != nullptr);
    }

    LayerMasking Masking() const { return m_masking; }

private:
    static constexpr int16_t dialog_id = 128;
    enum : int16_t { kArea = 7, kRectangle, kCircle, kPolygon, kFirstLabel, kLinkLabel = 14, kMaskingFrame };
    static constexpr int16_t masking_items[] = {18, 20, 19}; // by the value
    static constexpr uint32_t areas[] = {cruiser_flag::link_rectangle, cruiser_flag::link_circle,
                                         cruiser_flag::link_polygon};

    // Without an area the text is only a note.
    void ShowArea()
    {
        constexpr int16_t labels = 25, note = 9, link = 10;
        const bool on = m_wanted.link_area & cruiser_flag::has_link;
        if (m_wanted.link_area == cruiser_flag::has_link)
            m_wanted.link_area |= cruiser_flag::link_rectangle;
        SetControlValue(kArea, on);
        SetItemText(kLinkLabel, indexed_text_w(labels, on ? link : note));
        for (int16_t item = kRectangle; item <= kPolygon; ++item) {
            SetControlValue(item, (m_wanted.link_area & areas[item - kRectangle]) != 0);
            EnableControl(item, on && (item != kPolygon || m_is_shape));
        }
    }

    void ShowMasking()
    {
        for (int value = 0; value < int(std::size(masking_items)); ++value)
            SetControlValue(masking_items[value], value == int(m_masking));
    }

    // The title is the item behind its frame.
    void DrawItem(int16_t item) override
    {
        Rect place = {};
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
        draw_group_box(Dialog(), place, int16_t(item + 1));
    }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        const auto* const masking = std::ranges::find(masking_items, item);
        if (item == kArea) {
            m_wanted.link_area ^= cruiser_flag::has_link;
            ShowArea();
        } else if (item >= kRectangle && item <= kPolygon) {
            m_wanted.link_area = cruiser_flag::has_link | areas[item - kRectangle];
            ShowArea();
        } else if (masking != std::end(masking_items)) {
            m_masking = LayerMasking(masking - masking_items);
            ShowMasking();
        }
        return LayerDialog::ItemHit(item, event);
    }

    const bool m_is_shape;
    LayerMasking m_masking;
};

class WaterColorDialog : public LayerDialog
{
public:
    explicit WaterColorDialog(const cruiser& object) : LayerDialog(543, object, 7) {}
};

class LiquidInkDialog : public LayerDialog
{
public:
    explicit LiquidInkDialog(const liquid_ink_layer& ink)
        : LayerDialog(542, ink, 9),
          m_threshold(nearest_fixed(ink.surface.threshold)),
          m_relief(nearest_fixed(ink.surface.relief))
    {
    }

    liquid_ink_layer::Surface Surface() const { return {float(m_threshold) / one, float(m_relief) / one}; }
    bool HasNewSurface() const { return Surface() != m_shown; }

private:
    static constexpr int16_t threshold_item = 7, relief_item = 8, titles = 2, threshold_title = 171, relief_title = 172;
    static constexpr Fixed one = 0x10000;

    static std::string Title(int16_t item) { return w_to_utf8(indexed_text_w(titles, item)); }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        if (item != threshold_item && item != relief_item)
            return LayerDialog::ItemHit(item, event);
        Point place = event.where;
        GlobalToLocal(&place);
        (item == threshold_item ? m_threshold_slider : m_relief_slider).TrackClick(place);
        return Request::GoOn;
    }

    Fixed m_threshold, m_relief;
    DialogSlider m_threshold_slider{Dialog(),    threshold_item,  {-one / 2, 2 * one, one / 100},
                                    m_threshold, slider_text_2dp, Title(threshold_title)};
    DialogSlider m_relief_slider{Dialog(), relief_item,     {0, 10 * one, one / 10},
                                 m_relief, slider_text_1dp, Title(relief_title)};
    const liquid_ink_layer::Surface m_shown = Surface(); // a little off the layer's own
};

// The flags also tell what makes no steps, as whether a layer is hidden.
class LinkChange : public UndoChange
{
public:
    explicit LinkChange(cruiser& object)
        : m_object(object), m_link(object.link_url), m_area(object.flags & link_area_flags)
    {
    }

    void Swap(bool, Rect&) override
    {
        std::swap(m_object.link_url, m_link);
        const uint32_t area = std::exchange(m_area, m_object.flags & link_area_flags);
        m_object.flags = (m_object.flags & ~link_area_flags) | area;
    }

private:
    cruiser& m_object;
    TNxStringUTF8 m_link;
    uint32_t m_area;
};

struct NameAndPlace {
    std::wstring name;
    int dh, dv;
};

// Within the newest step; completes the change.
void rename_and_move(DocumentChange& change, canvas& document, cruiser& object, NameAndPlace wanted)
{
    if ((wanted.dh || wanted.dv) && refuse_locked_layer(&object))
        wanted.dh = wanted.dv = 0;
    cruiser* const moved[] = {&object};
    limit_layer_move(moved, wanted.dh, wanted.dv);
    undo_entry_remember(object.name);
    object.name = wanted.name;
    if (wanted.dh || wanted.dv) {
        note_layer_changed(&document, &object);
        offset_layer(&document, &object, wanted.dh, wanted.dv);
        undo_entry_add_layer_offset(&object, int16_t(wanted.dh), int16_t(wanted.dv));
        note_layer_changed(&document, &object);
    }
    change.IsDrawn();
    change.Finish();
    record_floating_name_and_options(object, wanted.dh, wanted.dv);
}

void apply_attributes(canvas& document, cruiser& object, const WantedAttributes& wanted)
{
    if (wanted == WantedAttributes(object))
        return;
    const Rect place = place_of(object);
    const int dh = wanted.left - place.left, dv = wanted.top - place.top;
    DocumentChange change(document);
    prepare_undo_kind(&document, UndoKind::LayerNameAndPlace, attributes_step, false);
    undo_entry_add_change(std::make_unique<LinkChange>(object));
    object.link_url = wanted.link;
    object.flags = (object.flags & ~link_area_flags) | wanted.link_area;
    rename_and_move(change, document, object, {wanted.name, dh, dv});
}

// One OK is one step, also where scripts take two commands for it.
class OneStepForBoth
{
public:
    OneStepForBoth(canvas& document, const cruiser& object, const WantedAttributes& wanted, bool changes_more)
    {
        if (changes_more && !(wanted == WantedAttributes(object)))
            m_group.emplace(document, attributes_step);
    }

private:
    std::optional<RecordedUndoGroup> m_group;
};

bool edit_image_layer(canvas& document, cruiser& object)
{
    ImageLayerDialog dialog(object);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return false;
    const bool has_new_masking = dialog.Masking() != get_layer_masking_mode(&object);
    const OneStepForBoth one_step(document, object, dialog.Wanted(), has_new_masking);
    apply_attributes(document, object, dialog.Wanted());
    if (has_new_masking)
        set_layer_masking(document, object, dialog.Masking());
    return true;
}

bool edit_watercolor_attributes(canvas& document, cruiser& object)
{
    WaterColorDialog dialog(object);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return false;
    apply_attributes(document, object, dialog.Wanted());
    return true;
}

bool edit_liquid_ink_attributes(canvas& document, liquid_ink_layer& ink)
{
    LiquidInkDialog dialog(ink);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return false;
    const OneStepForBoth one_step(document, ink, dialog.Wanted(), dialog.HasNewSurface());
    apply_attributes(document, ink, dialog.Wanted());
    if (dialog.HasNewSurface() && !refuse_locked_layer(&ink)) {
        set_ink_surface(document, ink, dialog.Surface());
        record_liquid_ink_options(ink);
    }
    return true;
}

} // namespace

void set_layer_name_and_position(canvas& document, cruiser& object, const std::wstring& name, int dh, int dv)
{
    DocumentChange change(document);
    prepare_undo_kind(&document, UndoKind::LayerNameAndPlace, attributes_step, false);
    rename_and_move(change, document, object, {name, dh, dv});
}

bool edit_layer_attributes(canvas& document, cruiser& object)
{
    if (auto* const ink = dynamic_cast<liquid_ink_layer*>(&object))
        return edit_liquid_ink_attributes(document, *ink);
    return object.type == CruiserType::WaterColor ? edit_watercolor_attributes(document, object)
                                                  : edit_image_layer(document, object);
}

void layer_attributes_command()
{
    canvas* const document = current_document();
    if (document && document->current_layer)
        edit_layer_attributes(*document, *document->current_layer);
}
