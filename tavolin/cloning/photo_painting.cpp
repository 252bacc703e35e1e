#include "tavolin/cloning/photo_painting.h"

#include "tavolin/base/content/features.h"
#include "tavolin/cloning/source_image.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/painting/painting_run.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/upcalls/current_tool.h"

namespace
{

constexpr uint32_t white = 0xFFFFFF;

std::string paper_with_number(uint16_t number)
{
    const std::vector<std::string> names = paper_names();
    return number < names.size() ? names[number] : std::string();
}

} // namespace

bool paints_from_photographs()
{
    return feature_enabled("AutoPaintingPresets");
}

bool find_photograph()
{
    const auto is_ready = [] {
        canvas* const document = current_document();
        return document && (document->modified || document->from_file || has_source_image(*document));
    };
    if (!is_ready())
        select_source_image();
    // Fingers cannot open locks. The picture was saved before, and its painting gets a file of its own.
    return is_ready() && (has_source_image(*current_document()) || feature_enabled("Chromeless-Mode") ||
                          !refuse_any_lock(*current_document()));
}

void clone_from_photograph()
{
    canvas* const document = current_document();
    if (document && paints_from_photographs() && !PaintingRun::Current())
        document->UseCloneDocument(true);
}

void put_idle_cloner_away()
{
    if (!paints_from_photographs() || PaintingRun::Current() || current_tool_kind() != ToolKind::Cloner)
        return;
    canvas* const document = current_document();
    if (document && document->clone_document && !has_source_image(*document))
        document->BuildCloneDocument(); // of which nothing is left
    if (!clone_points().clone_source)
        new_tool(ToolKind::Brush);
}

PaintingFromPhotograph::PaintingFromPhotograph(canvas& document, const PicturePreparation& wanted)
    : m_document(document), m_paper_color(document.paper_color), m_paper(paper_with_number(wanted.paper))
{
    new_tool(ToolKind::Brush);
    document.paper_color = white;
    if (has_source_image(document)) {
        clear_current_layer(&document, true);
        show_empty_canvas(document);
    } else {
        make_painting_from_photo(document);
    }
    document.BuildCloneDocument();
    document.UseCloneDocument(true);
}

PaintingFromPhotograph::~PaintingFromPhotograph()
{
    if (has_wet_paint(m_document))
        dry_wet_paint(m_document, m_document);
    m_document.paper_color = m_paper_color;
    new_tool(ToolKind::Cloner);
}
