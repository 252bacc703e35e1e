#include "tavolin/views/document_windows.h"

#include "platform/toolbox/port.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "tavolin/app/localization/features.h"
#include "tavolin/app/localization/string_lists.h"
#include "tavolin/app/windows/program_windows.h"
#include "tavolin/commands/command_scope.h"
#include "tavolin/commands/interface_state.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/painting/stroke_state.h"
#include "tavolin/views/document_window.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/view_zoom.h"

#include <algorithm>
#include <memory>

namespace
{

constexpr int least_saved_side = 50;

struct OpenDocuments {
    std::vector<canvas*> documents;
    std::vector<std::unique_ptr<DbryDocWindow>> windows; // in the same order
};

OpenDocuments& all_open()
{
    static OpenDocuments& open = *new OpenDocuments;
    return open;
}

Rect document_area_bounds()
{
    RECT inside;
    GetClientRect(program_windows().client, &inside);
    POINT corner = {0, 0};
    ClientToScreen(program_windows().client, &corner);
    return {to_short(corner.y), to_short(corner.x), to_short(corner.y + inside.bottom),
            to_short(corner.x + inside.right)};
}

} // namespace

const std::vector<canvas*>& open_documents()
{
    return all_open().documents;
}

bool open_document_window(canvas* document, bool pad, const TNxStringUTF8* saved_bounds)
{
    if (!document)
        return false;
    Tools::current_tool().DocumentSwitched();
    Rect bounds = saved_bounds ? document->SetWindowBoundsFromText(*saved_bounds) : Rect{};
    if (rect_width(bounds) < least_saved_side || rect_height(bounds) < least_saved_side)
        bounds = document_area_bounds();
    constexpr uint8_t no_title[1] = {0};
    WindowRecord* const window = NewCWindow(nullptr, &bounds, no_title, false, kDocumentWindow, nullptr, true, 0);
    if (!window) {
        release_cruiser(document);
        return false;
    }
    OpenDocuments& open = all_open();
    open.documents.push_back(document);
    open.windows.push_back(std::make_unique<DbryDocWindow>(window, *document, pad));
    DbryDocWindow& made = *open.windows.back();
    set_current_picture(document);
    if (pad)
        return true;
    ShowWindow(window->native, SW_SHOWMAXIMIZED);
    made.FitToWindow();
    zoom_view_to_fit(made.GetEditArea(), false);
    made.UpdateTitle();
    return true;
}

void set_current_picture(canvas* document)
{
    if (document == current_document() || !CommandScope::Enter(CommandScope::generic_command))
        return;
    Tools::current_tool().DocumentSwitched();
    set_current_document(document);
    set_current_edit_area(document ? find_edit_area_for_window(document->window) : nullptr);
    rebuild_window_menu();
    update_last_effect_items();
    CommandScope::Leave();
}

bool close_document(canvas* document, bool)
{
    OpenDocuments& open = all_open();
    const auto found = std::ranges::find(open.documents, document);
    if (found == open.documents.end())
        return true;
    const auto at = found - open.documents.begin();
    open.documents.erase(found);
    set_current_picture(open.documents.empty() ? nullptr : open.documents.back());
    std::unique_ptr<DbryDocWindow> window = std::move(open.windows[size_t(at)]);
    open.windows.erase(open.windows.begin() + at);
    window.reset();
    reset_stroke_capture(document);
    release_cruiser(document);
    return true;
}

bool close_front_document(bool ask_save)
{
    return current_document() && close_document(current_document(), ask_save);
}

bool close_all_documents(bool ask_save)
{
    while (!open_documents().empty())
        if (!close_document(open_documents().back(), ask_save))
            return false;
    return true;
}

void redraw_all_documents()
{
    for (canvas* const document : open_documents())
        document->UpdateView();
}
