#include "tavolin/io/print/printing.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/printing.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/colour/separation_tables.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/vector_output.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/memory.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/shape.h"
#include "tavolin/io/print/composited_rows.h"
#include "tavolin/io/print/page_place.h"
#include "tavolin/io/print/postscript.h"
#include "tavolin/io/print/postscript_annotations.h"
#include "tavolin/io/print/postscript_page.h"
#include "tavolin/io/print/postscript_shapes.h"
#include "tavolin/io/print/print_options.h"
#include "tavolin/io/print/separation_marks.h"
#include "tavolin/text/text_conversion.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <optional>
#include <sstream>
#include <vector>

namespace
{

constexpr int16_t message_cannot_begin = 88, message_failed = 89, message_marks_left_out = 213, message_too_large = 214,
                  message_needs_postscript = 599;
constexpr int16_t title_printing = 90, untitled = 6;
constexpr std::array<int16_t, 4> titles_of_plates = {71, 72, 92, 93};

// Paper and resolution, kept while the program runs.
THPrint print_record()
{
    static const THPrint record = [] {
        const auto made = reinterpret_cast<THPrint>(NewHandleClear(sizeof(PrintRecord)));
        PrintDefault(made);
        return made;
    }();
    PrValidate(record);
    return record;
}

std::string title_text(int16_t item)
{
    TNxStringUTF8 title;
    get_ind_string_utf8(title, 1, item);
    return title.GetUTF8();
}

class PrintingProgress
{
public:
    explicit PrintingProgress(int16_t title) : m_progress(title_text(title)) {}

    // False: the user has stopped the job, or the printer.
    bool GoesOn(int done, int total) const
    {
        if (progress_update(float(done) / float(total), true))
            PrSetError(kPrintingStopped);
        return PrError() == 0;
    }

private:
    const ProgressScope m_progress;
};

PagePicture page_picture(const canvas& document, const PrintOptions& options)
{
    PagePicture picture = {document.height, document.width, double(document.resolution > 0 ? document.resolution : 72)};
    picture.fits_page = options.fits_page;
    picture.may_grow = !feature_enabled("Consumer-Print-Workflow");
    picture.leaves_marks = options.mode == PrintMode::Separations;
    return picture;
}

class PrintJob
{
public:
    PrintJob(canvas& document, const PrintOptions& options)
        : m_document(document),
          m_options(options),
          m_record(**print_record()),
          m_picture(page_picture(document, options))
    {
        m_place = place_on_page(m_picture, m_record);
    }

    void Print()
    {
        m_port = PrOpenDoc(print_record());
        if (!m_port)
            return;
        if (m_options.mode == PrintMode::Separations)
            for (int plate = m_options.first_plate; plate <= m_options.last_plate && PrError() == 0; plate++)
                PrintPage(titles_of_plates[size_t(plate)], plate);
        else
            PrintPage(title_printing,
                      m_options.mode == PrintMode::PostScriptGrey ? page_plate::greys : page_plate::colours);
        PrCloseDoc(m_port);
    }

private:
    void PrintPage(int16_t title, int plate)
    {
        const bool is_first = plate <= m_options.first_plate;
        if (is_first && !MayPrint(fit_on_page(m_picture, m_place, m_record)))
            return PrSetError(kPrintingStopped);
        const BusyCursor busy;
        PrOpenPage(m_port, nullptr);
        {
            const PrintingProgress progress(title);
            if (m_options.mode == PrintMode::Picture)
                DrawPicture(progress);
            else
                WritePostScript(progress, plate);
        }
        PrClosePage(m_port);
    }

    static bool MayPrint(PageFit fit)
    {
        if (fit == PageFit::WithoutMarks)
            show_alert_message(message_marks_left_out);
        if (fit == PageFit::TooLarge)
            show_alert_message(message_too_large);
        return fit != PageFit::TooLarge;
    }

    // --- Pixels. A pixel of the picture that covers several of the page is not made finer than it is.

    void DrawPicture(const PrintingProgress& progress)
    {
        constexpr int most_rows = 8;
        const int step = std::max(int(std::min(m_place.across, m_place.down)), 1);
        const int width = std::max(m_place.width / step, 1), height = std::max(m_place.height / step, 1);
        std::vector<uint32_t> strip;
        int done = 0;
        resample_document(m_document, height, width, {}, [&](const uint32_t* row) {
            strip.insert(strip.end(), row, row + width);
            done++;
            const int rows = int(strip.size()) / width;
            if (rows < most_rows && done < height)
                return true;
            DrawStrip(strip, width, done - rows, rows, step);
            strip.clear();
            return progress.GoesOn(done, height);
        });
    }

    void DrawStrip(std::vector<uint32_t>& pixels, int width, int first, int rows, int step) const
    {
        if (m_options.grey)
            std::ranges::transform(pixels, pixels.begin(), [](uint32_t pixel) {
                return (77 * (pixel >> 16 & 0xFF) + 151 * (pixel >> 8 & 0xFF) + 28 * (pixel & 0xFF)) / 256 * 0x010101;
            });
        PixMap map = {};
        map.baseAddr = reinterpret_cast<Ptr>(pixels.data());
        map.rowBytes = width * 4;
        map.bounds = {0, 0, int16_t(rows), int16_t(width)};
        map.pixelSize = 32;
        const Rect to = {int16_t(m_place.top + first * step), int16_t(m_place.left),
                         int16_t(m_place.top + (first + rows) * step), int16_t(m_place.left + width * step)};
        CopyBits(&map, *m_port->portPixMap, &map.bounds, &to, ditherCopy, nullptr);
    }

    // --- PostScript. The page counts from the top down; pictures and shapes want it the other way round.

    void WritePostScript(const PrintingProgress& progress, int plate)
    {
        PostScriptPage page;
        const int vectors = plan_vector_output(m_document);
        std::ostringstream head;
        if (vectors > 0)
            head << shape_procedures;
        if (plate >= 0) {
            const PrintScreen& screen = m_options.screens[size_t(plate)];
            head << screen.lines_per_inch << ' ' << screen.angle
                 << " { dup mul exch dup mul add 1 exch sub } setscreen\n";
        }
        head << "gsave 0 " << m_record.page.bottom << " translate 1 -1 scale\n/height " << m_document.height
             << " def /fact " << m_place.down << " def\ngsave " << m_place.left << ' ' << FromBottom() << " translate "
             << m_place.width << ' ' << m_place.height << " scale\n"
             << ps_image_head({m_document.width, m_document.height,
                               m_options.mode == PrintMode::PostScriptColour ? PsImage::rgb : PsImage::grey, true});
        page.Write(head.str());
        if (!WriteRows(page, progress, plate))
            return;
        page.Write("grestore\n");
        if (vectors > 0)
            WriteShapes(page, plate);
        WriteAnnotations(page);
        page.Write("grestore\n");
        if (plate < 0)
            return;
        if (m_record.horizontalResolution != 72)
            page.Write("currentfont " + std::to_string(m_record.horizontalResolution / 72.0) + " scalefont setfont\r");
        page.Write(separation_marks(m_place, m_record, plate, NameOf(m_document)));
    }

    int FromBottom() const { return m_record.page.bottom - m_place.bottom(); }

    bool WriteRows(PostScriptPage& page, const PrintingProgress& progress, int plate)
    {
        const auto width = size_t(m_document.width);
        std::vector<uint8_t> bytes;
        std::string text;
        int done = 0;
        const CompositedLook look = {.rows = {.vector_output = true}};
        return resample_document(m_document, m_document.height, m_document.width, look, [&](const uint32_t* row) {
            bytes.clear();
            if (plate >= 0) {
                bytes.resize(width);
                rgb_to_printed_plate({row, width}, bytes.data(), plate);
                std::ranges::transform(bytes, bytes.begin(), [](uint8_t ink) { return uint8_t(255 - ink); });
            } else if (plate == page_plate::greys) {
                std::transform(row, row + width, std::back_inserter(bytes), luminance_of);
            } else
                for (size_t h = 0; h < width; h++)
                    for (const int shift : {16, 8, 0})
                        bytes.push_back(uint8_t(row[h] >> shift));
            text.clear();
            append_hex_rows(text, bytes);
            return page.Write(text) && progress.GoesOn(++done, m_document.height);
        });
    }

    void WriteShapes(PostScriptPage& page, int plate) const
    {
        page.Write("% begin shape layer\rgsave " + std::to_string(m_place.left) + ' ' + std::to_string(FromBottom()) +
                   " height fact mul add translate 1 -1 scale\r0 0 " + std::to_string(m_place.width) + ' ' +
                   std::to_string(m_place.height) + " rectclip\r"); // what reaches beyond the picture ends with it
        const PrintedColours colours(m_document);
        const VectorScale scale = {m_place.across, m_place.down, plate, &colours};
        for_each_layer_in(m_document, [&](cruiser& object) {
            if (object.IsHidden() || object.flags & cruiser_flag::prints_as_pixels)
                return;
            const auto* const text = dynamic_cast<const text_cruiser*>(&object);
            const OwnedCruiser<cruiser> outlines(text && text->text ? text_as_shapes(*text->text) : nullptr);
            page.Write(shapes_as_postscript(outlines ? *outlines : object, scale));
        });
        page.Write("grestore\r% end shape layer\r");
    }

    void WriteAnnotations(PostScriptPage& page) const
    {
        const std::string lines =
            annotations_to_postscript(m_document, m_record.verticalResolution / 72.0 / m_place.down);
        if (lines.empty())
            return;
        std::ostringstream frame;
        frame << "gsave " << m_place.left << ' ' << FromBottom() << " height fact mul add translate " << m_place.across
              << ' ' << -m_place.down << " scale\n";
        page.Write(frame.str() + lines + "grestore\n");
    }

    static TNxStringUTF8 NameOf(const canvas& document)
    {
        return document.file_name.Length() > 0 ? document.file_name : TNxStringUTF8(title_text(untitled));
    }

    canvas& m_document;
    const PrintOptions& m_options;
    const PrintRecord m_record;
    PagePicture m_picture = {};
    PagePlace m_place;
    TPPrPort m_port = nullptr;
};

void name_job(const canvas& document)
{
    TNxStringUTF8 name = document.file_name;
    name.RemoveExtension();
    if (name.Length() == 0)
        name = title_text(untitled);
    uint8_t pascal[256];
    name.ToPPtr(pascal);
    Qmw_SetPrintFileName(pascal);
}

bool is_larger_than_page(const canvas& document)
{
    const PagePicture picture = page_picture(document, {});
    const PrintRecord& page = **print_record();
    return fit_on_page(picture, place_on_page(picture, page), page) == PageFit::TooLarge;
}

// The coarsest that shows all of the picture's pixels, or the finest that there is.
void choose_resolution(double picture_resolution)
{
    PrintGeneral request{kReadResolutions};
    request.record = print_record();
    PrGeneral(&request);
    if (request.error != 0 || request.resolutions.empty())
        return;
    const auto found = std::ranges::find_if(request.resolutions, [&](const PrintResolution& resolution) {
        return resolution.horizontal == resolution.vertical && resolution.horizontal >= picture_resolution;
    });
    request.resolution = found == request.resolutions.end() ? request.resolutions.back() : *found;
    request.request = kSetResolution;
    PrGeneral(&request);
}

} // namespace

void page_setup()
{
    const ModalMenuBar no_menus;
    PrOpen();
    if (PrError() != 0)
        show_alert_message(message_cannot_begin);
    else
        PrStlDialog(print_record());
    PrClose();
}

PrintedPage printed_page(const canvas& document)
{
    const PrintRecord& record = **print_record();
    return {record.page, place_on_page(page_picture(document, print_options()), record)};
}

void print_current_picture()
{
    canvas* const document = current_document();
    if (!document)
        return;
    print_options().fits_page = is_larger_than_page(*document);
    if (!choose_print_options())
        return;
    const ModalMenuBar no_menus;
    choose_resolution(printed_resolution(page_picture(*document, print_options()), **print_record()));
    PrintRecord& pages = **print_record();
    pages.firstPage = 1;
    pages.lastPage = print_options().mode == PrintMode::Separations ? 4 : 1;
    if (!PrJobDialog(print_record()))
        return;
    PrintOptions options = print_options();
    if (options.mode == PrintMode::Separations) {
        options.first_plate = (*print_record())->firstPage - 1;
        options.last_plate = (*print_record())->lastPage - 1;
    }
    print_document(*document, options);
}

bool print_document(canvas& document, const PrintOptions& options)
{
    std::optional<SeparationTablesInUse> tables;
    if (options.mode == PrintMode::Separations && !tables.emplace())
        return false;
    if (options.mode != PrintMode::Picture && (*print_record())->deviceKind != kPostScriptPrinter) {
        show_alert_message(message_needs_postscript);
        return false;
    }
    name_job(document);
    PrOpen();
    if (PrError() != 0) {
        show_alert_message(message_cannot_begin);
        return false;
    }
    PrintJob(document, options).Print();
    const Err error = PrError();
    PrClose();
    free_memory_to_desired_level();
    if (error != 0 && error != kPrintingStopped)
        show_alert_message(message_failed);
    return error == 0;
}
