#include "platform/toolbox/printing.h"
#include "platform/drawing/cairo_objects.h"
#include "platform/toolbox/dialog_items.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/postscript_pages.h"
#include "platform/toolbox/regions.h"
#include "platform/toolbox/replace_file.h"
#include "platform/toolbox/text.h"
#include "platform/windows/dialogs.h"

#include <cairo-pdf.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <langinfo.h>
#include <locale.h>
#include <memory>
#include <spawn.h>
#include <string>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>
#include <vector>

// Pages are kept as a document file, which the desktop's "lp" takes at the end. It takes both kinds: pictures of pages,
// and pages that the program has written in PostScript.

extern char** environ;

namespace
{
struct Paper {
    const char* name; // also for the printer
    PaperSize upright;
};
constexpr double a3_height = 420 / 25.4 * 72, a4_height = 297 / 25.4 * 72, a4_width = 210 / 25.4 * 72;
constexpr Paper papers[] = {
    {"A4", {a4_width, a4_height}}, {"A3", {a4_height, a3_height}}, {"Letter", {612, 792}}, {"Legal", {612, 1008}}};
constexpr PrintResolution resolutions[] = {{150, 150}, {300, 300}, {600, 600}};

struct Job {
    PrintRecord record{};
    std::string path;
    CairoSurface document;                       // of pictures
    std::unique_ptr<PostScriptPages> postscript; // in its place
    GWorldPtr page = nullptr;
    bool page_is_open = false;
};

Err last_error = 0;
std::string job_name = "Picture";
std::string chosen_printer; // empty: the desktop's own

Job& current_job()
{
    static Job job;
    return job;
}

const Paper& paper_of(const PrintRecord& record)
{
    return papers[std::clamp<int>(record.paper, 0, int(std::size(papers)) - 1)];
}

PaperSize paper_size(const PrintRecord& record)
{
    const PaperSize upright = paper_of(record).upright;
    return record.landscape ? PaperSize{upright.height, upright.width} : upright;
}

// Points that stay blank on every side, as printers leave them.
int margin_of(const PrintRecord& record)
{
    return record.noMargins ? 0 : 18;
}

void fit_page(PrintRecord& record)
{
    const PaperSize paper = paper_size(record);
    const auto units = [&](double length, int resolution) {
        return int16_t(std::lround((length - 2 * margin_of(record)) * resolution / 72));
    };
    record.page = {0, 0, units(paper.height, record.verticalResolution),
                   units(paper.width, record.horizontalResolution)};
}

int16_t usual_paper()
{
    constexpr uint32_t letter_width = 216; // millimetres
    constexpr int16_t a4 = 0, letter = 2;
    const locale_t place = newlocale(LC_PAPER_MASK, "", nullptr);
    if (!place)
        return a4;
    const auto width = uint32_t(reinterpret_cast<uintptr_t>(nl_langinfo_l(_NL_PAPER_WIDTH, place)));
    freelocale(place);
    return width == letter_width ? letter : a4;
}

bool has_printing_program()
{
    const char* path = std::getenv("PATH");
    const std::string folders = path ? path : "/usr/bin:/bin";
    for (size_t start = 0; start <= folders.size();) {
        const size_t end = std::min(folders.find(':', start), folders.size());
        if (access((folders.substr(start, end - start) + "/lp").c_str(), X_OK) == 0)
            return true;
        start = end + 1;
    }
    return false;
}

struct CloseProgram {
    void operator()(FILE* program) const { pclose(program); }
};

std::vector<std::string> known_printers()
{
    std::vector<std::string> names;
    const std::unique_ptr<FILE, CloseProgram> list(popen("lpstat -e 2>/dev/null", "r"));
    char line[256];
    while (list && std::fgets(line, sizeof line, list.get())) {
        const std::string name(line, std::strcspn(line, " \t\n"));
        if (!name.empty())
            names.push_back(name);
    }
    return names;
}

bool hand_over(const std::string& path, const PrintRecord& record)
{
    const std::string count = std::to_string(std::clamp<int>(record.copies, 1, 99));
    const std::string media = std::string("media=") + paper_of(record).name;
    std::vector<const char*> arguments = {"lp", "-n", count.c_str(), "-t", job_name.c_str(), "-o", media.c_str()};
    if (!chosen_printer.empty())
        arguments.insert(arguments.end(), {"-d", chosen_printer.c_str()});
    arguments.insert(arguments.end(), {"--", path.c_str(), nullptr});
    pid_t process = 0;
    if (posix_spawnp(&process, "lp", nullptr, nullptr, const_cast<char**>(arguments.data()), environ) != 0)
        return false;
    int status = 0;
    return waitpid(process, &status, 0) == process && WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

// The user says where.
Err save_as_file(const std::string& path, bool is_postscript)
{
    const std::wstring extension = is_postscript ? L"ps" : L"pdf";
    FileDialog dialog;
    dialog.title = L"Save Pages";
    dialog.name = utf8_to_wide(job_name) + L'.' + extension;
    dialog.filters = {{is_postscript ? L"PostScript" : L"PDF", L"*." + extension}};
    dialog.default_extension = extension;
    dialog.memory_key = "PrintedPages";
    dialog.save = true;
    if (!dialog.Run())
        return kPrintingStopped;
    FileReplacement saved(wide_to_utf8(dialog.Path()));
    std::ifstream pages(path, std::ios::binary);
    char buffer[0x10000];
    while (pages.read(buffer, sizeof buffer), pages.gcount() > 0)
        saved.Write({reinterpret_cast<const uint8_t*>(buffer), size_t(pages.gcount())});
    return pages.eof() && saved.Finish() ? Err(0) : Err(kPrinterFailed);
}
} // namespace

void PrOpen()
{
    last_error = 0;
}

void PrClose() {}

Err PrError()
{
    return last_error;
}

void PrSetError(Err error)
{
    last_error = error;
}

void PrintDefault(THPrint record)
{
    SetHandleSize(plain_handle(record), std::max<int64_t>(GetHandleSize(plain_handle(record)), sizeof(PrintRecord)));
    **record = {kPostScriptPrinter, 300, 300, {}, usual_paper(), 0, 1, 1, 1, 0, !has_printing_program(), 0};
    fit_page(**record);
}

bool PrValidate(THPrint record)
{
    const PrintRecord& now = **record;
    const bool sound = GetHandleSize(plain_handle(record)) >= int64_t(sizeof(PrintRecord)) && now.paper >= 0 &&
                       size_t(now.paper) < std::size(papers) && now.horizontalResolution > 0 &&
                       now.verticalResolution > 0 && !is_empty(native_rect(now.page));
    if (!sound)
        PrintDefault(record);
    return !sound;
}

// Dialogs

namespace
{
enum Item : int16_t { kOk = 1, kCancel, kFirstChoice };

DialogPtr open_print_dialog(const char* title, int16_t height, std::vector<DialogItemTemplate> items,
                            const char* button)
{
    const auto bottom = int16_t(height - 16), top = int16_t(height - 40);
    items.insert(items.begin(),
                 {{{top, 184, bottom, 264}, ctrlItem, button, 0}, {{top, 96, bottom, 176}, ctrlItem, "Cancel", 0}});
    DialogTemplate form;
    const Rect desktop = (*GetGrayRgn())->bounds;
    const auto left = int16_t(std::max((desktop.right - 280) / 2, 0)),
               above = int16_t(std::max(desktop.bottom / 4, 40));
    form.bounds = {above, left, int16_t(above + height), int16_t(left + 280)};
    form.title = title;
    return make_dialog(form, items, nullptr);
}

// Lights one of the radio buttons `first` to `last`.
void choose_radio(DialogPtr dialog, int16_t first, int16_t last, int16_t chosen)
{
    for (int16_t item = first; item <= last; ++item)
        SetControlValue(dialog_item(dialog, item)->Control(), item == chosen);
}
} // namespace

bool PrStlDialog(THPrint handle)
{
    constexpr auto count = int16_t(std::size(papers));
    constexpr int16_t first_paper = kFirstChoice, upright = first_paper + count, landscape = upright + 1,
                      no_margins = landscape + 1;
    std::vector<DialogItemTemplate> items;
    for (int16_t i = 0; i < count; ++i)
        items.push_back({{int16_t(16 + 22 * i), 16, int16_t(34 + 22 * i), 130}, ctrlItem + radCtrl, papers[i].name, 0});
    items.push_back({{16, 146, 34, 264}, ctrlItem + radCtrl, "Portrait", 0});
    items.push_back({{38, 146, 56, 264}, ctrlItem + radCtrl, "Landscape", 0});
    items.push_back({{82, 146, 100, 264}, ctrlItem + chkCtrl, "No margins", 0});
    const DialogPtr dialog = open_print_dialog("Page Setup", 160, std::move(items), "OK");
    if (!dialog)
        return false;
    PrintRecord chosen = **handle;
    int16_t item = 0;
    MacShowWindow(dialog);
    while (item != kOk && item != kCancel) {
        choose_radio(dialog, first_paper, upright - 1, int16_t(first_paper + chosen.paper));
        choose_radio(dialog, upright, landscape, chosen.landscape ? landscape : upright);
        SetControlValue(dialog_item(dialog, no_margins)->Control(), chosen.noMargins);
        ModalDialog(nullptr, &item);
        if (item == no_margins)
            chosen.noMargins = !chosen.noMargins;
        else if (item >= upright)
            chosen.landscape = item == landscape;
        else if (item >= first_paper)
            chosen.paper = int16_t(item - first_paper);
    }
    DisposeDialog(dialog);
    if (item != kOk)
        return false;
    fit_page(chosen);
    **handle = chosen;
    return true;
}

namespace
{
int16_t number_in(DialogPtr dialog, int16_t item, int16_t least, int16_t most)
{
    uint8_t text[256];
    int32_t number = least;
    GetDialogItemText(dialog_item(dialog, item)->handle, text);
    StringToNum(text, &number);
    return int16_t(std::clamp<int32_t>(number, least, most));
}
} // namespace

bool PrJobDialog(THPrint handle)
{
    constexpr int16_t copies_item = kFirstChoice, file_item = copies_item + 1, first_page_item = file_item + 2,
                      last_page_item = first_page_item + 1;
    PrintRecord chosen = **handle;
    const bool has_range = chosen.lastPage > chosen.firstPage;
    std::vector<DialogItemTemplate> items = {
        {{19, 96, 35, 140}, editText, std::to_string(chosen.copies), 0},
        {{46, 16, 64, 264}, ctrlItem + chkCtrl, "Save as a PDF or PostScript file", 0},
        {{19, 16, 35, 90}, statText + itemDisable, "Copies:", 0}};
    if (has_range)
        items.insert(items.end(), {{{79, 96, 95, 140}, editText, std::to_string(chosen.firstPage), 0},
                                   {{79, 174, 95, 218}, editText, std::to_string(chosen.lastPage), 0},
                                   {{79, 16, 95, 90}, statText + itemDisable, "Pages:", 0},
                                   {{79, 150, 95, 170}, statText + itemDisable, "to", 0}});
    constexpr size_t most_printers = 12; // that have room
    std::vector<std::string> printers = known_printers();
    printers.resize(printers.size() < 2 ? 0 : std::min(printers.size(), most_printers));
    const auto first_printer = int16_t(kFirstChoice + items.size()); // the desktop's own; the others follow
    const auto last_printer = int16_t(first_printer + int16_t(printers.size()));
    auto height = int16_t(has_range ? 155 : 122);
    const auto add_printer = [&](const std::string& name) {
        const auto top = int16_t(height - 50);
        items.push_back({{top, 16, int16_t(top + 18), 264}, ctrlItem + radCtrl, name, 0});
        height += 22;
    };
    if (!printers.empty())
        add_printer("Default printer");
    std::ranges::for_each(printers, add_printer);
    const auto known = std::ranges::find(printers, chosen_printer);
    auto printer = int16_t(known == printers.end() ? first_printer : first_printer + 1 + (known - printers.begin()));
    const DialogPtr dialog = open_print_dialog("Print", height, std::move(items), "Print");
    if (!dialog)
        return false;
    const ControlHandle to_file = dialog_item(dialog, file_item)->Control();
    const bool has_printer = has_printing_program();
    SetControlValue(to_file, !has_printer || chosen.toFile);
    HiliteControl(to_file, has_printer ? 0 : 255);
    int16_t item = 0;
    MacShowWindow(dialog);
    while (item != kOk && item != kCancel) {
        if (!printers.empty())
            choose_radio(dialog, first_printer, last_printer, printer);
        ModalDialog(nullptr, &item);
        if (item == file_item)
            SetControlValue(to_file, !GetControlValue(to_file));
        if (item >= first_printer)
            printer = item;
    }
    chosen.toFile = GetControlValue(to_file);
    chosen.copies = number_in(dialog, copies_item, 1, 99);
    if (has_range) {
        const int16_t last = chosen.lastPage;
        chosen.firstPage = number_in(dialog, first_page_item, chosen.firstPage, last);
        chosen.lastPage = number_in(dialog, last_page_item, chosen.firstPage, last);
    }
    DisposeDialog(dialog);
    if (item != kOk)
        return false;
    **handle = chosen;
    chosen_printer = printer == first_printer ? std::string() : printers[size_t(printer - first_printer - 1)];
    return true;
}

// The job

TPPrPort PrOpenDoc(THPrint record)
{
    Job& job = current_job();
    job = {};
    job.record = **record;
    std::string path = (std::filesystem::temp_directory_path() / "print-XXXXXX").string();
    const int file = mkstemp(path.data());
    if (file < 0 || NewGWorld(&job.page, 32, &job.record.page, nullptr, nullptr, 0) != 0) {
        last_error = kPrinterFailed;
        return nullptr;
    }
    close(file);
    job.path = path;
    MacSetPort(job.page);
    return job.page;
}

void PrOpenPage(TPPrPort port, Rect* frame)
{
    const CurrentPort current(port);
    EraseRect(&port->portRect);
    current_job().page_is_open = true;
    if (frame)
        *frame = port->portRect;
}

bool Qmw_PrOpenPageBand(TPPrPort port, Rect* band)
{
    if (current_job().page_is_open)
        return false;
    PrOpenPage(port, band);
    return true;
}

void take_print_comment(const GrafPort& port, int16_t kind, std::span<const uint8_t> data)
{
    Job& job = current_job();
    if (&port != job.page || !job.page_is_open || kind != kPostScriptText)
        return;
    if (!job.postscript)
        job.postscript =
            std::make_unique<PostScriptPages>(job.path, job.record, paper_size(job.record), margin_of(job.record));
    job.postscript->Write(data);
}

namespace
{
void add_picture_of_page(Job& job, TPPrPort port)
{
    if (!job.document) {
        const PaperSize paper = paper_size(job.record);
        job.document.reset(cairo_pdf_surface_create(job.path.c_str(), paper.width, paper.height));
    }
    const PixMap& map = **port->portPixMap;
    const Surface pixels{map.bounds.right - map.bounds.left, map.bounds.bottom - map.bounds.top, map.rowBytes / 4,
                         reinterpret_cast<uint32_t*>(map.baseAddr)};
    const CairoSurface picture(cairo_image_surface_create_for_data(
        reinterpret_cast<uint8_t*>(pixels.pixels), CAIRO_FORMAT_RGB24, pixels.width, pixels.height, pixels.stride * 4));
    const CairoContext cairo(cairo_create(job.document.get()));
    cairo_translate(cairo.get(), margin_of(job.record), margin_of(job.record));
    cairo_scale(cairo.get(), 72.0 / job.record.horizontalResolution, 72.0 / job.record.verticalResolution);
    cairo_set_source_surface(cairo.get(), picture.get(), 0, 0);
    cairo_paint(cairo.get());
    cairo_show_page(cairo.get());
    if (cairo_status(cairo.get()) != CAIRO_STATUS_SUCCESS)
        last_error = kPrinterFailed;
}

bool finish_document(Job& job)
{
    if (job.postscript)
        return job.postscript->Finish();
    if (!job.document)
        return false;
    cairo_surface_finish(job.document.get());
    return cairo_surface_status(job.document.get()) == CAIRO_STATUS_SUCCESS;
}
} // namespace

void PrClosePage(TPPrPort port)
{
    Job& job = current_job();
    if (!std::exchange(job.page_is_open, false) || last_error != 0)
        return;
    if (job.postscript)
        job.postscript->EndPage();
    else
        add_picture_of_page(job, port);
}

void PrCloseDoc(TPPrPort)
{
    Job& job = current_job();
    if (last_error == 0 && !finish_document(job))
        last_error = kPrinterFailed;
    if (last_error == 0 && job.record.toFile)
        last_error = save_as_file(job.path, job.postscript != nullptr);
    else if (last_error == 0 && !hand_over(job.path, job.record))
        last_error = kPrinterFailed;
    unlink(job.path.c_str());
    DisposeGWorld(job.page);
    job = {};
}

void PrPicFile(THPrint) {} // nothing stays spooled: PrCloseDoc has printed it

void Qmw_SetPrintFileName(ConstPascal name)
{
    job_name = wide_to_utf8(pascal_to_wide(name));
}

void PrGeneral(void* data)
{
    auto& general = *static_cast<PrintGeneral*>(data);
    general.error = 0;
    if (general.request == kReadResolutions) {
        general.resolutions.assign(std::begin(resolutions), std::end(resolutions));
    } else if (general.request == kSetResolution && general.record && general.resolution.horizontal > 0 &&
               general.resolution.vertical > 0) {
        (*general.record)->horizontalResolution = general.resolution.horizontal;
        (*general.record)->verticalResolution = general.resolution.vertical;
        fit_page(**general.record);
    }
}
