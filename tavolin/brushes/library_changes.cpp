#include "tavolin/brushes/library_changes.h"

#include "platform/toolbox/dialogs.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/pixels/resampling.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/layers/operation_target.h"

namespace fs = std::filesystem;

namespace
{

enum Question : int16_t {
    kReplaceCategory = 8,
    kReplaceBrush = 28,
    kDeleteBrush = 31,
    kRestoreAll = 85,
    kBringBack = 545,
    kKeepAsDefault = 529,
};
enum Message : int16_t {
    kTooManyBrushes = 85,
    kLastOfCategory = 559,
    kNothingSelected = 623,
};
constexpr size_t most_variants = 100;
constexpr int icon_side = 30;

// What becomes of another brush of that name.
enum Consequence : int16_t { kNone, kShippedComesBack = 225, kShippedWaits, kSavedOneGoes };

bool painter_agrees(Question question, const std::string& name = {}, const std::string& category = {},
                    Consequence consequence = kNone)
{
    constexpr int16_t first_button = 1, interface_texts = 400;
    uint8_t texts[3][256] = {};
    string_to_pstring(name, texts[0]);
    string_to_pstring(category, texts[1]);
    if (consequence != kNone)
        get_ind_string(texts[2], interface_texts, consequence);
    ParamText(texts[0], texts[1], texts[2], nullptr);
    return caution_alert(question) == first_button;
}

bool refuse(Message message)
{
    show_alert_message(message);
    return false;
}

bool tell_unsaved()
{
    message_box_by_key("Brush Not Saved");
    return false;
}

void remove_file(const fs::path& path)
{
    std::error_code error;
    fs::remove(path, error);
}

fs::path own_file(const BrushName& brush, VariantFile file)
{
    return variant_file(brush, file, BrushRoot::User);
}

bool is_painters(const BrushName& brush)
{
    return is_there(own_file(brush, VariantFile::Definition));
}

bool is_shipped(const BrushName& brush)
{
    return is_there(variant_file(brush, VariantFile::Definition, BrushRoot::Program));
}

// The painter's own brush of that name goes; a shipped one stays below the new one.
bool may_take_name(const BrushName& brush)
{
    return !is_painters(brush) || painter_agrees(kReplaceBrush, brush.variant);
}

// Both, or the brush of before stays as it was: the captured dab takes its place last, which needs no room any more.
template <class WriteDab, class WriteDefinition>
bool write_brush_files(const BrushName& brush, const WriteDab& write_dab, const WriteDefinition& write_definition)
{
    const fs::path dab = own_file(brush, VariantFile::CapturedDab), waiting = dab.native() + ".new";
    remove_file(waiting);
    const bool written = write_dab(waiting) && write_definition(own_file(brush, VariantFile::Definition));
    std::error_code error;
    if (written && is_there(waiting))
        fs::rename(waiting, dab, error);
    remove_file(waiting);
    return written && !error;
}

// The brush that the painter left keeps its own changes; the new one starts without any.
bool write_brush(const BrushName& brush, const BrushVariant& variant)
{
    std::error_code error;
    fs::create_directories(category_folder(brush.library, brush.category, BrushRoot::User), error);
    const auto write_dab = [](const fs::path& path) {
        return !captured_dab_in_use() || write_jpeg_file(path, captured_dab_image(), PictureQuality::ToPaintWith);
    };
    if (!write_brush_files(brush, write_dab,
                           [&variant](const fs::path& path) { return write_variant_definition(variant, path); }))
        return tell_unsaved();
    if (!(brush == current_brush()))
        save_current_variant();
    forget_variant_changes(brush);
    write_variant_previews(brush, variant);    // which whoever hears of the choice shows
    add_missing_category_icon(brush, variant); // the category's folder may have been deleted meanwhile
    return select_brush_variant(brush.category, brush.variant);
}

BrushVariant named_variant(const std::string& name, bool with_colours)
{
    BrushVariant variant = current_variant();
    if (name != current_brush().variant)
        variant.substitution_table = variant.substitution_index = 0xFFFF; // the localized name was another brush's
    if (with_colours)
        variant.pen_control_flags |= PenControlFlags::SaveColors;
    else
        variant.pen_control_flags &= ~PenControlFlags::SaveColors;
    return variant;
}

// The selected rectangle as the painter sees it, reduced.
BrushImage picture_of_selection(canvas* document)
{
    const Rect area = document->op_rect;
    BrushImage icon = {icon_side, icon_side, {}};
    int row = area.top;
    const auto read = [&](uint32_t* pixels) {
        composite_row(document, row++, area.left, area.right - area.left, pixels);
    };
    const auto write = [&](const uint32_t* pixels) {
        icon.pixels.insert(icon.pixels.end(), pixels, pixels + icon_side);
        return true;
    };
    ResampleJob job;
    job.source_height = area.bottom - area.top;
    job.source_width = area.right - area.left;
    job.height = job.width = icon_side;
    reset_impasto_row_cache();
    return resample_rows(job, read, write) == ResampleResult::Done ? icon : BrushImage();
}

} // namespace

bool category_has_room()
{
    return current_brush_variants().size() <= most_variants || refuse(kTooManyBrushes);
}

bool save_variant_as(const std::string& name, bool with_colours)
{
    const BrushName brush = {current_brush().library, current_brush().category, brush_file_name(name)};
    if (brush.variant.empty() || !category_has_room())
        return false;
    if (!may_take_name(brush))
        return false;
    return write_brush(brush, named_variant(brush.variant, with_colours));
}

std::optional<BrushName> save_lost_variant(const BrushName& brush, const BrushVariant& variant)
{
    const std::vector<std::string> categories = list_brush_categories(brush.library);
    const bool has_category = std::ranges::find(categories, brush.category) != categories.end();
    const BrushName place = {has_category ? brush.library : current_brush().library,
                             has_category ? brush.category : current_brush().category, brush.variant};
    if (place.variant.empty() || !painter_agrees(kBringBack, brush.variant, place.category))
        return {};
    std::error_code error;
    fs::create_directories(category_folder(place.library, place.category, BrushRoot::User), error);
    if (!write_variant_definition(variant, own_file(place, VariantFile::Definition))) {
        tell_unsaved();
        return {};
    }
    forget_variant_changes(place);
    write_variant_previews(place, variant);
    add_missing_category_icon(place, variant);
    tell_brush_listeners();
    return place;
}

bool current_variant_can_go()
{
    return !current_brush().variant.empty() && is_painters(current_brush());
}

bool delete_current_variant()
{
    const BrushName brush = current_brush();
    if (!is_painters(brush)) {
        message_box_by_key("Brush Is Shipped");
        return false;
    }
    if (current_brush_variants().size() == 1 && !is_shipped(brush))
        return refuse(kLastOfCategory);
    if (!painter_agrees(kDeleteBrush, brush.variant, brush.category, is_shipped(brush) ? kShippedComesBack : kNone))
        return false;
    for (const auto file :
         {VariantFile::Definition, VariantFile::DabPreview, VariantFile::StrokePreview, VariantFile::CapturedDab})
        remove_file(own_file(brush, file));
    forget_variant_changes(brush);
    select_brush_variant(brush.category, brush.variant); // the shipped one, else the first
    return true;
}

bool set_default_variant()
{
    const BrushName brush = current_brush();
    if (brush.variant.empty() ||
        !painter_agrees(kKeepAsDefault, brush.variant, {}, is_painters(brush) ? kSavedOneGoes : kShippedWaits))
        return false;
    return write_brush(brush, current_variant());
}

bool restore_all_variants()
{
    if (!painter_agrees(kRestoreAll))
        return false;
    const std::string& library = current_brush().library;
    for (const std::string& category : list_brush_categories(library))
        restore_category_files(category_folder(library, category, BrushRoot::User), false);
    return restore_default_variant();
}

bool copy_variant_to(const std::string& category)
{
    const BrushName from = current_brush();
    const BrushName to = {from.library, category, from.variant};
    if (to == from || from.variant.empty())
        return false;
    if (!may_take_name(to))
        return false;
    save_current_variant();
    const fs::path dab = find_variant_file(from, VariantFile::CapturedDab);
    const auto copy_dab = [&dab](const fs::path& path) {
        std::error_code error;
        return dab.empty() || fs::copy_file(dab, path, error);
    };
    if (!write_brush_files(to, copy_dab, [&from](const fs::path& path) {
            return copy_variant_definition(find_variant_file(from, VariantFile::Definition), path);
        }))
        return tell_unsaved();
    if (dab.empty())
        remove_file(own_file(to, VariantFile::CapturedDab));
    forget_variant_changes(to);
    if (variant_is_changed(from))
        copy_variant_definition(custom_variant_xml(from), custom_variant_xml(to));
    for (const auto file : {VariantFile::DabPreview, VariantFile::StrokePreview}) {
        std::error_code error;
        remove_file(own_file(to, file));
        if (const fs::path picture = find_variant_file(from, file); !picture.empty())
            fs::copy_file(picture, own_file(to, file), error);
    }
    if (std::error_code error; is_there(custom_captured_dab(from)))
        fs::copy_file(custom_captured_dab(from), custom_captured_dab(to), error);
    tell_brush_listeners();
    return true;
}

bool selection_makes_category_picture()
{
    canvas* const document = current_document();
    const OperationTarget target = document ? get_operation_target(document, true) : OperationTarget{.whole = true};
    return (target.rect_only && !target.whole) || refuse(kNothingSelected);
}

bool capture_brush_category(const std::string& name)
{
    canvas* const document = current_document();
    const BrushName brush = {current_brush().library, brush_file_name(name), brush_file_name(name)};
    if (brush.category.empty())
        return false;
    if (!selection_makes_category_picture())
        return false;
    const fs::path icon = category_icon_file(brush.library, brush.category, BrushRoot::User);
    const bool is_taken =
        is_there(icon) || is_there(category_icon_file(brush.library, brush.category, BrushRoot::Program));
    if (is_taken && !painter_agrees(kReplaceCategory, brush.category))
        return false;
    if (!write_jpeg_file(icon, picture_of_selection(document)))
        return tell_unsaved();
    const bool done = may_take_name(brush) ? write_brush(brush, named_variant(brush.variant, false))
                                           : select_brush_variant(brush.category);
    if (list_brush_variants(brush.library, brush.category).empty())
        remove_file(icon); // libraries that begin with an empty category don't open
    return done;
}
