#include "platform/toolbox/text.h"
#include "riplib/picture_database.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/nozzle_cells.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/nozzle_script.h"
#include "tavolin/materials/scaled_layer.h"
#include "tavolin/upcalls/document_windows.h"

#include <algorithm>
#include <cwchar>

namespace
{

class ScaleDialog : public CDialogHandler
{
public:
    explicit ScaleDialog(int percent) : CDialogHandler({.dialog = 224}), percent(percent)
    {
        if (!IsOpen())
            return;
        SetItemNumber(kPercent, percent);
        SelectDialogItemText(Dialog(), kPercent, 0, 32767);
    }

    int percent;

private:
    static constexpr int16_t kPercent = 3;

    bool Accept() override
    {
        double value = 0;
        if (!get_item_real_checked(ItemHandle(kPercent), value, 1, 10000, true))
            return false;
        percent = int(value + 0.5);
        return true;
    }
};

// The numbers behind "image hose", in the order in which they stand.
std::vector<int> numbers_of_name(const std::wstring& name)
{
    constexpr wchar_t start[] = L"image hose ";
    std::vector<int> numbers;
    const size_t found = name.find(start);
    if (found == std::wstring::npos)
        return numbers;
    for (const wchar_t* at = name.c_str() + found; *at; ++at)
        if (*at >= L'0' && *at <= L'9') {
            wchar_t* end = nullptr;
            numbers.push_back(int(std::clamp(std::wcstol(at, &end, 10), 0L, 0x7FFFL)));
            at = end - 1;
        }
    return numbers;
}

} // namespace

std::wstring nozzle_document_name(const StructuredCloneParams& cells)
{
    std::wstring name = L"image hose " + std::to_wstring(cells.rank_counts[0]);
    for (int rank = 1; rank < cells.rank_dimensions; ++rank)
        name += L" by " + std::to_wstring(cells.rank_counts[rank]);
    return name + L" items (height " + std::to_wstring(cells.height) + L", width " + std::to_wstring(cells.width) +
           L")";
}

StructuredCloneParams cells_of_document(const std::wstring& name, int height, int width)
{
    StructuredCloneParams cells = {.columns = 1,
                                   .width = int16_t(width),
                                   .height = int16_t(height),
                                   .rank_counts = {1, 1, 1},
                                   .rank_dimensions = 1};
    const std::vector<int> numbers = numbers_of_name(name);
    if (numbers.size() < 3 || numbers.size() > 5)
        return cells;
    const size_t ranks = numbers.size() - 2;
    const int cell_height = numbers[ranks], cell_width = numbers[ranks + 1];
    int64_t count = 1;
    for (size_t rank = 0; rank < ranks; ++rank)
        count *= numbers[rank];
    if (cell_height < 1 || cell_width < 1 || count < 1 || count > int64_t(height / cell_height) * (width / cell_width))
        return cells;
    cells.height = int16_t(cell_height);
    cells.width = int16_t(cell_width);
    cells.columns = int16_t(width / cell_width);
    cells.rank_dimensions = int16_t(ranks);
    std::copy_n(numbers.begin(), ranks, cells.rank_counts);
    return cells;
}

canvas* new_nozzle_document(int height, int width, const StructuredCloneParams& cells)
{
    constexpr uint32_t white = 0xFFFFFF;
    canvas* const document = new_document(height, width, make_default_document_name(), white, true);
    if (!document)
        return nullptr;
    document->flags |= cruiser_flag::hidden;
    layer* const cells_layer = new_layer_in_rect(document, document->Whole(), {.with_undo = false});
    if (!cells_layer) {
        release_cruiser(document);
        return nullptr;
    }
    cells_layer->auto_method = false; // what it gets is painted already
    document->name = nozzle_document_name(cells);
    document->SetFileName(document->name);
    set_nozzle_cells(*document, cells);
    return document;
}

void put_nozzle_row(const canvas& document, int v, int h, int count, const uint32_t* pixels)
{
    const auto& picture = static_cast<const layer&>(*document.current_layer);
    picture.pixels->pb_put(v - picture.origin_v, h - picture.origin_h, count, pixels);
}

void check_out_nozzle_document()
{
    static int percent = 100;
    if (!ensure_nozzle())
        return;
    ScaleDialog dialog(percent);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    percent = dialog.percent;
    check_out_nozzle(Fixed(percent * 0x10000LL / 100));
}

bool check_out_nozzle(Fixed scale)
{
    if (!ensure_nozzle())
        return false;
    StructuredCloneParams cells = current_nozzle_cells();
    const layer& original = *current_nozzle_picture();
    const int rows = original.height / cells.height, columns = original.width / cells.width;
    const OwnedCruiser<layer> picture = scaled_cells(original, cells, scale);
    if (!picture)
        return false;
    const int height = picture->height, width = picture->width;
    cells.height = int16_t(height / rows);
    cells.width = int16_t(width / columns);
    canvas* const document = new_nozzle_document(height, width, cells);
    if (!document)
        return false;
    std::vector<uint32_t> row(size_t(width), 0);
    for (int v = 0; v < height; ++v) {
        picture->pixels->pb_get(v, 0, width, row.data());
        put_nozzle_row(*document, v, 0, width, row.data());
    }
    if (!open_document_window(document))
        return false;
    record_nozzle_check_out();
    return true;
}

void add_document_to_nozzles_command()
{
    canvas* const document = current_document();
    AttrLibrary* const library = material_libraries(MaterialKind::Nozzles).user.get();
    if (!document || !library)
        return;
    if (library->IsReadOnly()) {
        show_alert_message(message_library_is_read_only);
        return;
    }
    const auto is_taken = [library](const std::string& name) { return library_item_exists(*library, name); };
    const std::optional<std::string> name = ask_item_name(document->name.GetUTF8(), is_taken, "Replace Nozzle");
    if (!name)
        return;
    const StructuredCloneParams cells = nozzle_cells_of(*document).value_or(
        cells_of_document(document->name, document->height, document->width)); // of files that do not keep them
    if (save_document_as_item(*library, *document, *name, &cells))
        select_nozzle_entry(own_material_item(MaterialKind::Nozzles, *name));
}
