#include "tavolin/undo/undo_steps.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/lost_pixels.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/undo/counted_steps.h"
#include "tavolin/undo/selection_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_stack_entry.h"

#include <algorithm>
#include <ranges>

namespace
{

constexpr int16_t greatest_undo_level = 32;

int16_t max_level = greatest_undo_level;
int32_t unsaved_tiles = 0;

// That the last preparation made or went on with, in whatever document.
undo_stack_entry* open_step = nullptr;

int pauses = 0; // that last

undo_stack_entry* newest_entry(const canvas* document)
{
    return document ? dynamic_cast<undo_stack_entry*>(const_cast<canvas*>(document)->history.Newest()) : nullptr;
}

// After these, the tiles of all layers lie elsewhere.
bool turns_or_resizes(UndoKind kind)
{
    return kind == UndoKind::CanvasSize || kind == UndoKind::ImageResized || kind == UndoKind::CanvasRotated ||
           kind == UndoKind::CanvasFlipped;
}

// The first of some steps, in the order in which they are done again, that decides what a picture holds.
template <class Steps>
const undo_stack_entry* first_redone(const Steps& steps, const picture& target)
{
    for (const auto& step : steps) {
        if (const auto* const group = dynamic_cast<const group_undo_stack_entry*>(step.get())) {
            if (const undo_stack_entry* const member = first_redone(std::views::reverse(group->members), target))
                return member;
            continue;
        }
        const auto& single = static_cast<const undo_stack_entry&>(*step);
        const bool paints_it = single.target == &target && single.pixels && !single.pixels->IsMask();
        if (paints_it || turns_or_resizes(single.kind))
            return &single;
    }
    return nullptr;
}

// Starts a step on a document that keeps them.
std::unique_ptr<undo_stack_entry> begin_step(canvas* document, picture* target, UndoKind kind, int16_t name_id)
{
    finish_undo_step();
    open_step = nullptr;
    if (!document || !target || document->undo_suspended)
        return nullptr;
    return std::make_unique<undo_stack_entry>(document, target, kind, name_id);
}

undo_stack_entry* push_step(std::unique_ptr<undo_stack_entry> step)
{
    UndoHistory& history = step->document->history;
    open_step = step.get();
    history.Active().push_front(std::move(step));
    if (!history.InGroup()) {
        history.ClearRedo();
        history.Trim();
    }
    return open_step;
}

bool is_painted_mask(const channel_item& item, const canvas* document, const picture* target)
{
    if (!item.channel)
        return false;
    if (target == document)
        return item.kind == ChannelKind::DocumentChannel || item.kind == ChannelKind::LayerMask;
    return item.kind == ChannelKind::LayerMask || (item.kind == ChannelKind::LayerChannel && item.layer == target);
}

undo_stack_entry* push_pixel_step(canvas* document, picture* target, bool mask_target, int16_t name_id,
                                  const channel_item* mask)
{
    std::unique_ptr<undo_stack_entry> step = begin_step(document, target, UndoKind::Pixels, name_id);
    if (!step)
        return nullptr;
    if (mask_target && !mask)
        mask = document->current_channel_item;
    if (!mask_target || !mask || !is_painted_mask(*mask, document, target))
        mask = nullptr;
    step->pixels = PixelSnapshot::Make(*target, valid_planes(*target), mask);
    return push_step(std::move(step));
}

bool is_pixel_layer(const cruiser* object)
{
    return object && (object->type == CruiserType::Image || object->type == CruiserType::WaterColor ||
                      object->type == CruiserType::LiquidInk);
}

bool paints_document(UndoKind kind)
{
    return kind == UndoKind::Pixels || kind == UndoKind::SelectionFloated || kind == UndoKind::FloaterDropped ||
           kind == UndoKind::LayersDropped || kind == UndoKind::MosaicStarted;
}

Handle undo_level_resource()
{
    const int16_t saved = CurResFile();
    UseResFile(main_resource_file());
    const Handle level = Get1Resource('UNPR', 0);
    UseResFile(saved);
    return level;
}

bool can_be_given_up(const base_undo_stack_entry& step)
{
    if (const auto* single = dynamic_cast<const undo_stack_entry*>(&step))
        return !single->in_use;
    const auto& group = static_cast<const group_undo_stack_entry&>(step);
    return std::all_of(group.members.begin(), group.members.end(),
                       [](const auto& member) { return can_be_given_up(*member); });
}

// The steps of a document that lacks pixels are what can bring them back.
bool give_up_oldest_step(canvas* document)
{
    if (!document || has_lost_pixels(*document))
        return false;
    for (UndoQueue* queue : {&document->history.undo, &document->history.redo}) {
        if (!queue->empty() && can_be_given_up(*queue->back())) {
            queue->pop_back();
            return true;
        }
    }
    return false;
}

int counted_steps(const UndoHistory& history)
{
    CountedSteps steps;
    int count = 0;
    for (const auto& step : history.redo | std::views::reverse)
        count = steps.Add(*step);
    for (const auto& step : history.undo)
        count = steps.Add(*step);
    return count;
}

} // namespace

undo_stack_entry* open_undo_step()
{
    const bool is_newest = open_step && open_step->document->history.Newest() == open_step;
    return is_newest && !pauses ? open_step : nullptr;
}

void forget_undo_step(const undo_stack_entry& step)
{
    if (open_step == &step)
        open_step = nullptr;
}

UndoRecordingPause::UndoRecordingPause()
{
    ++pauses;
}

UndoRecordingPause::~UndoRecordingPause()
{
    --pauses;
}

undo_stack_entry* newest_undo_entry(canvas* document)
{
    return newest_entry(document);
}

undo_stack_entry* newest_redo_entry(canvas* document)
{
    return document ? dynamic_cast<undo_stack_entry*>(document->history.LastRedoEntry()) : nullptr;
}

bool newest_undo_step_is(canvas& document, UndoKind kind, int16_t name_id)
{
    finish_undo_step();
    undo_stack_entry* const step = newest_entry(&document);
    open_step = step && step->kind == kind && step->name_id == name_id ? step : nullptr;
    if (open_step)
        open_step->in_use = true; // the caller adds to it
    return open_step;
}

bool continue_pixel_step(canvas& document, const picture& target, int16_t name_id)
{
    if (!document.history.InGroup() || document.undo_suspended)
        return false;
    finish_undo_step();
    undo_stack_entry* const step = newest_entry(&document);
    if (!step || step->kind != UndoKind::Pixels || step->name_id != name_id || step->target != &target ||
        !step->pixels || !step->pixels->KeepsAllOf(target))
        return false;
    open_step = step;
    step->in_use = true;
    return true;
}

bool prepare_undo(picture* document, bool mask_target, int16_t name_id, const channel_item* mask)
{
    undo_stack_entry* step = push_pixel_step(static_cast<canvas*>(document), document, mask_target, name_id, mask);
    if (step && mask_target && !step->pixels->IsMask())
        undo_entry_save_selection(step->document);
    return step != nullptr;
}

bool prepare_undo_rect(picture* document, const Rect& rect, int16_t name_id)
{
    return prepare_undo_rect_ex(document, rect, false, name_id);
}

bool prepare_undo_rect_ex(picture* document, const Rect& rect, bool mask_target, int16_t name_id)
{
    if (!prepare_undo(document, mask_target, name_id))
        return false;
    undo_entry_alias_rect(rect);
    return true;
}

bool prepare_undo_layer(canvas* document, picture* target, bool mask_target, int16_t name_id, const channel_item* mask)
{
    if (!target)
        return false;
    const bool has_step = push_pixel_step(document, target, mask_target, name_id, mask) != nullptr;
    auto* const painted = mask_target ? nullptr : dynamic_cast<layer*>(target);
    if (painted && painted->auto_method) {
        if (has_step)
            undo_entry_remember(painted->auto_method);
        painted->auto_method = false;
    }
    return has_step;
}

bool prepare_undo_given_layer_rect_ex(canvas* document, cruiser* target, const Rect* rect, bool mask_target,
                                      int16_t name_id)
{
    auto* pixels = dynamic_cast<picture*>(target);
    if (!is_pixel_layer(target) || !pixels || !prepare_undo_layer(document, pixels, mask_target, name_id))
        return false;
    undo_entry_alias_rect(rect ? *rect : pixels->Whole());
    return true;
}

bool prepare_undo_given_layer_rect(canvas* document, cruiser* target, const Rect* rect, int16_t name_id)
{
    return prepare_undo_given_layer_rect_ex(document, target, rect, false, name_id);
}

bool prepare_undo_layer_rect_ex(canvas* document, const Rect* rect, bool mask_target, int16_t name_id)
{
    return prepare_undo_given_layer_rect_ex(document, document->current_layer, rect, mask_target, name_id);
}

bool prepare_undo_layer_rect(canvas* document, const Rect* rect, int16_t name_id)
{
    return prepare_undo_layer_rect_ex(document, rect, false, name_id);
}

undo_stack_entry* prepare_undo_kind(picture* document, UndoKind kind, int16_t name_id, bool with_wet)
{
    canvas* owner = static_cast<canvas*>(document);
    std::unique_ptr<undo_stack_entry> step = begin_step(owner, document, kind, name_id);
    if (!step)
        return nullptr;
    if (paints_document(kind)) {
        constexpr int digital_wet = 3;
        PlaneSet planes = {true};
        planes[digital_wet] = with_wet && document->digital_wet;
        step->pixels = PixelSnapshot::Make(*document, planes, nullptr);
    }
    step->other_layers.emplace(*owner);
    return push_step(std::move(step));
}

undo_stack_entry* prepare_undo_layers(int16_t name_id, canvas* document)
{
    return prepare_undo_kind(document, UndoKind::LayersChanged, name_id, false);
}

bool prepare_undo_with_selection(picture* document, const Rect* rect, int16_t name_id)
{
    if (!prepare_undo_rect(document, rect ? *rect : document->Whole(), name_id))
        return false;
    undo_entry_save_selection(static_cast<canvas*>(document));
    return true;
}

bool prepare_undo_selection(picture* document, int16_t name_id)
{
    auto* const owner = static_cast<canvas*>(document);
    std::unique_ptr<undo_stack_entry> step = begin_step(owner, document, UndoKind::Pixels, name_id);
    if (!step)
        return false;
    step->Add(make_mask_change(*owner));
    push_step(std::move(step));
    undo_entry_save_selection(owner);
    return true;
}

bool prepare_undo_document(canvas* document, int16_t name_id)
{
    document->history.BeginGroup(name_id);
    if (document->current_layer)
        prepare_undo_layer_rect(document, nullptr, name_id);
    return prepare_undo_with_selection(document, nullptr, name_id);
}

void undo_entry_save_selection(canvas* document)
{
    undo_stack_entry* step = open_undo_step();
    if (!step || step->document != document || step->selection_changes)
        return;
    step->selection_changes = true;
    step->Add(make_selection_change(*document));
}

void undo_entry_add_change(std::unique_ptr<UndoChange> change)
{
    if (undo_stack_entry* step = open_undo_step())
        step->Add(std::move(change));
}

bool undo_step_keeps_all_of(const cruiser& object)
{
    const undo_stack_entry* const step = open_undo_step();
    return step && step->KeepsAllOf(object);
}

void undo_entry_alias_rect(const Rect& rect)
{
    undo_stack_entry* step = open_undo_step();
    if (!step || !step->pixels)
        return;
    const Rect whole = step->target->Whole();
    Rect area;
    if (SectRect(&rect, &whole, &area))
        step->pixels->Alias(area);
}

void undo_entry_keep_layer_size()
{
    const undo_stack_entry* step = open_undo_step();
    if (step && step->pixels)
        step->pixels->tiles_only = true;
}

bool touch_tile_for_undo(IPictureDatabase* database, int16_t column, int16_t row, bool undo_on, IPictureDatabase* twin)
{
    if (!undo_on)
        return database->load_tile(column, row, true) == nullptr;
    const undo_stack_entry* step = open_undo_step();
    if (step && step->pixels) {
        if (!twin)
            twin = database_ref_get(step->pixels->Pixels());
        if (twin && twin->IsValid() && database->TouchTile(twin, column, row))
            return false;
    }
    ++unsaved_tiles;
    return true;
}

UndoTwins undo_twins_of(const picture& target)
{
    const undo_stack_entry* step = open_undo_step();
    const bool keeps_it = step && step->target == &target && step->pixels && !step->pixels->IsMask();
    return keeps_it ? step->pixels->Twins() : UndoTwins{};
}

UndoTwins redo_twins_of(const picture& target)
{
    const undo_stack_entry* const newest = open_undo_step();
    const undo_stack_entry* const next = newest ? first_redone(newest->document->history.redo, target) : nullptr;
    // A layer that the step has enlarged is exchanged as a whole.
    return next && next->target == &target && next->pixels->HasSizeOfPicture() ? next->pixels->Twins() : UndoTwins{};
}

void keep_tiles_for_undo(const picture_database& database, IPictureDatabase* twin, const Rect& area)
{
    if (!twin || area.top >= area.bottom || area.left >= area.right)
        return;
    for (int row = area.top / tile_size; row <= (area.bottom - 1) / tile_size; ++row)
        for (int column = area.left / tile_size; column <= (area.right - 1) / tile_size; ++column)
            unsaved_tiles += !database->TouchTile(twin, column, row);
}

int32_t tiles_without_undo_copy()
{
    return unsaved_tiles;
}

void count_tiles_without_undo_copy(int32_t tiles)
{
    unsaved_tiles += tiles;
}

void finish_undo_step()
{
    unsaved_tiles = 0;
    if (open_step)
        open_step->ReleaseSnapshots();
}

int16_t undo_max_level()
{
    return max_level;
}

int16_t undo_steps_kept()
{
    return running_playbacks() > 0 ? greatest_undo_level : max_level;
}

void set_undo_max_level(int16_t level)
{
    max_level = std::clamp<int16_t>(level, 1, greatest_undo_level);
    if (canvas* const document = current_document()) {
        while (counted_steps(document->history) > max_level && give_up_oldest_step(document)) {
        }
        publish_undo_state();
    }
}

void load_undo_max_level()
{
    const Handle level = undo_level_resource();
    max_level = level && *level && GetHandleSize(level) > 0
                    ? std::clamp<int16_t>(int8_t(**level), 1, greatest_undo_level)
                    : greatest_undo_level;
}

void save_undo_max_level()
{
    if (main_resource_file() == -1)
        return;
    const int16_t saved = CurResFile();
    UseResFile(main_resource_file());
    Handle level = undo_level_resource();
    if (!level) {
        level = NewHandle(1);
        const uint8_t name[] = "\x0EUndo Max Level";
        AddResource(level, 'UNPR', 0, name);
    }
    **level = uint8_t(max_level);
    ChangedResource(level);
    UseResFile(saved);
}

// Steps of the current document go first, then those of others: pixels matter more.
bool free_memory_for_tiles()
{
    return give_up_oldest_step(current_document()) || std::ranges::any_of(existing_documents(), give_up_oldest_step);
}
