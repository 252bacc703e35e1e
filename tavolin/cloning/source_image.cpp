#include "tavolin/cloning/source_image.h"

#include "nxcore/strings/wide_string.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/files/file_paths.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/cloning/photo_painting.h"
#include "tavolin/cloning/underpainting.h"
#include "tavolin/document/automatic_names.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/save_format.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/transforms/reshaping.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace
{

constexpr wchar_t texts[] = L"Canvas", step_name[] = L"Source Image";

void stop_cloning_from(const picture* source)
{
    if (!source || clone_points().clone_source != source)
        return;
    forget_clone_source(source);
    rebuild_window_menu();
}

// Every change to a document makes the clone document anew, and what the painter clones from by then is to stay. Who
// chooses the layer comes back to it.
bool is_passed_over(const canvas& document, const layer& source)
{
    const picture* const chosen = clone_points().clone_source;
    return document.clone_document && chosen && chosen != document.clone_document && document.current_layer != &source;
}

// What is clear, or beside the layer, is paper. Nothing is selected.
void copy_onto_paper(const layer& source, canvas& clone)
{
    const uint32_t paper = clone.paper_color & 0xFFFFFF;
    const int count = clone.width;
    std::vector<uint32_t> row(static_cast<size_t>(count));
    for (int v = 0; v < clone.height; ++v) {
        source.pixels->pb_get_extended(v - source.origin_v, -source.origin_h, count, row.data());
        for (uint32_t& pixel : row)
            pixel = 0xFF000000 | (pixel >> 24 == 0xFF ? paper : pixel & 0xFFFFFF);
        clone.pixels->pb_put(v, 0, count, row.data());
    }
}

// In the middle of the document, and not larger than that.
layer* fitted_to(canvas& document, layer& look)
{
    const int height = rect_height(look.bounds), width = rect_width(look.bounds);
    const double scale = std::min({1.0, double(document.width) / width, double(document.height) / height});
    const quad_point middle = {document.width / 2.0, document.height / 2.0};
    const quad_point by = middle - quad_point{width / 2.0, height / 2.0};
    transform_quad quad = scaled_quad(look.bounds, scale, scale, {width / 2.0, height / 2.0});
    for (quad_point& corner : quad.corners)
        corner = corner + quad_point{std::floor(by.x), std::floor(by.y)};
    return reshaped_layer(document, look, quad);
}

void name_as_painting(canvas& document)
{
    if (document.source_file_name.Length() == 0)
        document.source_file_name = document.file_name;
    if (feature_enabled("Chromeless-Mode")) {
        document.SetFileName(
            NextFreeDocumentName(document, StringTable::Instance().Lookup(texts, L"Painting Suffix"), 1));
        document.from_file = false;
        return;
    }
    const OSType type = type_of_file_name(document.file_name);
    save_format_of(document).SetType(file_format_from_ostype(type ? type : 'PNGf'));
    const std::string suffix = w_to_utf8(StringTable::Instance().Lookup(texts, L"Painting Suffix"));
    const std::string name = document.file_name.GetUTF8();
    if (name.find(suffix) != std::string::npos)
        return;
    const size_t end = type ? name.rfind('.') : name.size();
    std::string extension = name.substr(std::min(end, name.size()));
    std::ranges::transform(extension, extension.begin(),
                           [](char letter) { return char(std::tolower(uint8_t(letter))); });
    document.SetFileName(name.substr(0, end) + suffix + extension);
    document.from_file = false; // the photograph stays what it is
}

// What tells where a document is saved. A page of a sketchbook stays that page.
struct FileIdentity {
    explicit FileIdentity(canvas& document)
        : file_name(document.file_name),
          folder(document.folder),
          source_file_name(document.source_file_name),
          from_file(document.from_file),
          format(save_format_of(document))
    {
    }

    void GiveTo(canvas& document) const
    {
        document.file_name = file_name;
        document.folder = folder;
        document.source_file_name = source_file_name;
        document.from_file = from_file;
        DocumentSaveFormat given = format;
        given.book_page = save_format_of(document).book_page;
        given.book_page_checksum = save_format_of(document).book_page_checksum;
        save_format_of(document) = given;
    }

    TNxStringUTF8 file_name, folder, source_file_name;
    bool from_file;
    DocumentSaveFormat format;
};

class NamedAsPainting : public UndoChange
{
public:
    explicit NamedAsPainting(canvas& document) : m_document(document), m_other(document)
    {
        name_as_painting(document);
        m_given = document.file_name;
    }
    void Swap(bool, Rect&) override
    {
        if (m_document.file_name != m_given)
            return; // the painter chose another one, and the next Save would write over the first file
        const FileIdentity now(m_document);
        m_other.GiveTo(m_document);
        m_other = now;
        m_given = m_document.file_name;
        if (m_document.view)
            m_document.view->UpdateTitle();
        rebuild_window_menu();
    }

private:
    canvas& m_document;
    FileIdentity m_other;
    TNxStringUTF8 m_given;
};

void name_as_painting_with_undo(canvas& document)
{
    DocumentChange change(document);
    prepare_undo_layers(0, &document);
    undo_entry_add_change(std::make_unique<NamedAsPainting>(document));
    change.IsDrawn();
    change.Finish();
}

class CanvasShown : public UndoChange
{
public:
    explicit CanvasShown(canvas& document) : m_document(document) { Show(true); }
    void Swap(bool undo, Rect& changed) override
    {
        Show(!undo);
        changed = m_document.Whole();
    }

private:
    void Show(bool shown)
    {
        m_document.flags = shown ? m_document.flags & ~cruiser_flag::hidden : m_document.flags | cruiser_flag::hidden;
    }

    canvas& m_document;
};

} // namespace

// The lowest one with its flag.
layer* source_image(canvas& document)
{
    cruiser_iterator walk(document.members, false, true);
    while (cruiser* const item = walk.next())
        if (item->flags & cruiser_flag::clone_source)
            if (auto* const pixels = dynamic_cast<layer*>(item))
                return pixels;
    return nullptr;
}

bool has_source_image(canvas& document)
{
    return source_image(document) != nullptr;
}

void follow_source_image(canvas& document)
{
    const picture* const source = clone_points().clone_source;
    if (source && source->flags & cruiser_flag::clone_source && document.clone_document)
        document.UseCloneDocument(true);
}

void canvas::CloseCloneDocument()
{
    stop_cloning_from(clone_document);
    release_cruiser(std::exchange(clone_document, nullptr));
}

void canvas::BuildCloneDocument()
{
    clone_document_stale = false;
    const layer* const source = source_image(*this);
    const bool is_used = source && !is_passed_over(*this, *source);
    if (clone_document && (!source || clone_document->height != height || clone_document->width != width))
        CloseCloneDocument();
    if (!source)
        return;
    if (!clone_document) {
        clone_document = new_document(height, width, make_new_document_path("Clone"), paper_color & 0xFFFFFF, true);
        if (!clone_document) {
            show_alert_message(message_out_of_memory);
            return;
        }
        clone_document->flags |= cruiser_flag::clone_source;
    }
    clone_document->paper_color = paper_color;
    copy_onto_paper(*source, *clone_document);
    if (paints_from_photographs())
        get_underpainting().Prepare(*clone_document);
    if (is_used)
        UseCloneDocument(true);
}

void canvas::UseCloneDocument(bool on)
{
    if (!on)
        return stop_cloning_from(clone_document);
    if (clone_document_stale)
        BuildCloneDocument();
    if (!clone_document || clone_points().clone_source == clone_document)
        return;
    clone_points().clone_source = clone_document;
    reset_clone_points();
    rebuild_window_menu();
}

bool add_source_image_layer(canvas& document, canvas& source)
{
    const BusyCursor busy;
    const OwnedCruiser<layer> look(look_of_document(source));
    layer* const made = look ? fitted_to(document, *look) : nullptr;
    if (!made) {
        show_alert_message(message_out_of_memory);
        return false;
    }
    made->name = StringTable::Instance().Lookup(texts, step_name);
    made->flags |= cruiser_flag::clone_source | cruiser_flag::hidden;
    made->opacity = 0xFFFF;
    made->masking_on = true;
    begin_undo_group_named(&document, step_name, texts);
    if (layer* const before = source_image(document))
        remove_layer(&document, before, true);
    {
        DocumentChange change(document);
        prepare_undo_layers(0, &document);
        put_layer(*made, top_of(document));
        undo_entry_add_object(made);
        change.IsDrawn(); // it is hidden
        change.Finish();
    }
    end_undo_group_keep(&document);
    document.CloseCloneDocument(); // the next one is what brushes clone from
    return true;
}

void show_empty_canvas(canvas& document)
{
    clear_document(document);
    if (!document.IsHidden())
        return;
    DocumentChange change(document);
    prepare_undo_layers(0, &document);
    undo_entry_add_change(std::make_unique<CanvasShown>(document));
    change.Finish();
}

void make_painting_from_photo(canvas& document)
{
    std::optional<ScriptRecordingPause> pause(std::in_place);
    const UndoMarker before = undo_marker(document);
    begin_undo_group_named(&document, step_name, texts);
    if (document.IsHidden())
        show_empty_canvas(document); // layers that are dropped onto a hidden one are gone
    drop_all_layers(&document, true);
    if (has_wet_paint(document))
        dry_wet_paint(document, document);
    const bool is_kept = add_source_image_layer(document, document);
    if (is_kept) {
        clear_document(document);
        name_as_painting_with_undo(document);
    }
    end_undo_group_keep(&document);
    if (!is_kept) { // all stays as it was
        undo_rollback_to(document, before);
        return;
    }
    if (document.view)
        document.view->UpdateTitle();
    rebuild_window_menu();
    tell_document_changed(document);
    pause.reset();
    record_painting_from_photo();
}
