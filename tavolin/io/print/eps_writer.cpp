#include "platform/toolbox/text.h"
#include "tavolin/base/files/eps_options.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/colour/separation_tables.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/tiff_fields.h"
#include "tavolin/io/output_file.h"
#include "tavolin/io/print/composited_rows.h"
#include "tavolin/io/print/eps_preview.h"
#include "tavolin/io/print/postscript.h"
#include "tavolin/io/print/postscript_annotations.h"

#include <algorithm>
#include <array>
#include <ostream>
#include <sstream>

namespace
{

constexpr int16_t title_plates = 79, title_composite = 212;
constexpr int plate_count = 4;
constexpr std::array<const char*, plate_count> ink_names = {"Black", "Yellow", "Magenta", "Cyan"};

struct PlateFile {
    TNxStringUTF8 name; // without the folder
    std::unique_ptr<OutputFile> file;
};

// A document and its plates, one for each ink.
class EpsWriter
{
public:
    EpsWriter(std::ostream& main, canvas& document, const TNxStringUTF8& name, const EpsExportOptions& options)
        : m_main(main), m_document(document), m_name(name), m_options(options)
    {
        const double points = 72 / double(document.resolution > 0 ? document.resolution : 72);
        m_box_width = std::max(int(document.width * points + 0.5), 1);
        m_box_height = std::max(int(document.height * points + 0.5), 1);
        const double reduction = std::min(points, 1.0);
        m_composite_width = std::max(int(document.width * reduction), 1);
        m_composite_height = std::max(int(document.height * reduction), 1);
    }

    SaveResult Write()
    {
        if (!MakePlates())
            return SaveResult::Failed;
        if (!WriteMainFile(WritePlates()))
            return progress_was_cancelled() ? SaveResult::Cancelled : SaveResult::NotStored;
        for (PlateFile& plate : m_plates)
            if (!plate.file->Commit()) {
                show_alert_message(message_not_saved);
                return SaveResult::NotStored;
            }
        return SaveResult::Saved;
    }

private:
    bool MakePlates()
    {
        constexpr int16_t file_suffixes = 3, first_suffix = 22;
        for (int i = 0; i < plate_count; i++) {
            TNxStringUTF8 suffix;
            get_ind_string_utf8(suffix, file_suffixes, int16_t(first_suffix + i));
            m_plates[size_t(i)].name = m_name + suffix;
            const int64_t size = int64_t(m_options.hexadecimal ? 2 : 1) * m_document.width * m_document.height;
            m_plates[size_t(i)].file = OutputFile::Create(m_document.folder + m_plates[size_t(i)].name, size);
            if (!m_plates[size_t(i)].file)
                return false;
        }
        return true;
    }

    // --- Comments that tell other programs what is in a file

    std::string HeadOf(const std::string& inks, bool has_binary_data) const
    {
        uint8_t date[256], time[256];
        const uint32_t now = GetDateTime(nullptr);
        IUDateString(now, kShortDate, date);
        IUTimeString(now, false, time);
        std::string head = "%!PS-Adobe-3.0 EPSF-3.0\n%%Creator: Tavolin\n%%Title: " + ps_comment_text(m_name) +
                           "\n%%CreationDate: " + ps_comment_text(date) + ' ' + ps_comment_text(time) +
                           "\n%%BoundingBox: 0 0 " + std::to_string(m_box_width) + ' ' + std::to_string(m_box_height) +
                           "\n%%LanguageLevel: 3\n";
        if (!m_options.without_extensions)
            head += "%%Extensions: CMYK\n";
        return head + inks + "%%DocumentData: " + (has_binary_data ? "Binary" : "Clean7Bit") + "\n%%EndComments\n";
    }

    std::string HeadOfMainFile() const
    {
        std::string inks = "%%DocumentProcessColors: Cyan Magenta Yellow Black\n";
        for (size_t i = 0; i < m_plates.size(); i++)
            inks += std::string("%%") + ink_names[i] + "Plate: " + ps_comment_text(m_plates[i].name) + '\n';
        return HeadOf(inks, m_options.composite && !m_options.hexadecimal);
    }

    // --- Pictures

    void BeginImage(std::ostream& stream, const PsImage& image) const
    {
        const int64_t bytes = int64_t(image.width) * image.height * ps_bytes_per_pixel(image);
        stream << "gsave 1 dict begin\n" << m_box_width << ' ' << m_box_height << " scale\n";
        std::string head = ps_image_head(image);
        if (!image.hexadecimal) {
            const std::string command = "image\n";
            head.insert(head.size() - command.size(),
                        "%%BeginData: " + std::to_string(bytes + int64_t(command.size())) + " Binary Bytes\n");
        }
        stream << head;
    }

    void EndImage(std::ostream& stream, const std::string& over_it = {}) const
    {
        stream << (m_options.hexadecimal ? "" : "\n%%EndData") << "\nend grestore\n" << over_it << "%%Trailer\n%%EOF\n";
    }

    std::string Annotations() const
    {
        const std::string lines = annotations_to_postscript(m_document, double(m_document.width) / m_box_width);
        if (lines.empty())
            return {};
        std::ostringstream text;
        text << "gsave 0 " << m_box_height << " translate " << double(m_box_width) / m_document.width << ' '
             << -double(m_box_height) / m_document.height << " scale\n"
             << lines << "grestore\n";
        return text.str();
    }

    void AddRow(std::ostream& stream, std::span<const uint8_t> bytes)
    {
        m_text.clear();
        if (m_options.hexadecimal)
            append_hex_rows(m_text, bytes);
        else
            m_text.assign(bytes.begin(), bytes.end());
        stream << m_text;
    }

    bool WritePlates()
    {
        DocumentProgress progress(title_plates, m_document.height);
        const PsImage image = {m_document.width, m_document.height, PsImage::ink, m_options.hexadecimal};
        for (size_t i = 0; i < m_plates.size(); i++) {
            m_plates[i].file->stream() << HeadOf(std::string("%%DocumentProcessColors: ") + ink_names[i] + '\n',
                                                 !m_options.hexadecimal);
            BeginImage(m_plates[i].file->stream(), image);
        }
        std::vector<uint32_t> inks(size_t(m_document.width), 0);
        std::vector<uint8_t> bytes(inks.size());
        const auto write_row = [&](const uint32_t* row) {
            rgb_to_printed_inks({row, inks.size()}, inks.data());
            for (size_t i = 0; i < m_plates.size(); i++) {
                std::ranges::transform(inks, bytes.begin(), [i](uint32_t ink) { return uint8_t(ink >> 8 * i); });
                AddRow(m_plates[i].file->stream(), bytes);
            }
            return progress.AdvanceUnlessStopped();
        };
        const bool complete = resample_document(m_document, m_document.height, m_document.width, Look(), write_row);
        for (PlateFile& plate : m_plates)
            EndImage(plate.file->stream());
        return complete;
    }

    bool WriteComposite()
    {
        DocumentProgress progress(title_composite, m_composite_height);
        const bool in_colour = m_options.colour_composite;
        const PsImage image = {m_composite_width, m_composite_height, in_colour ? PsImage::inks : PsImage::grey,
                               m_options.hexadecimal};
        BeginImage(m_main, image);
        std::vector<uint32_t> inks(size_t(m_composite_width), 0);
        std::vector<uint8_t> bytes;
        const auto write_row = [&](const uint32_t* row) {
            bytes.clear();
            if (in_colour) {
                rgb_to_printed_inks({row, inks.size()}, inks.data());
                for (const uint32_t ink : inks)
                    for (const int shift : {0, 8, 16, 24})
                        bytes.push_back(uint8_t(ink >> shift));
            } else
                std::transform(row, row + m_composite_width, std::back_inserter(bytes), luminance_of);
            AddRow(m_main, bytes);
            return progress.AdvanceUnlessStopped();
        };
        const bool complete = resample_document(m_document, m_composite_height, m_composite_width, Look(), write_row);
        EndImage(m_main, Annotations());
        return complete;
    }

    CompositedLook Look() const { return {.white_where_clear = m_options.white_where_clear}; }

    // The PostScript and the preview stand behind a head that tells where they are.
    bool WriteMainFile(bool has_plates)
    {
        constexpr int64_t head_size = 32;
        if (!has_plates)
            return false;
        m_main << std::string(head_size, '\0') << HeadOfMainFile();
        if (m_options.composite ? !WriteComposite() : !(m_main << "%%Trailer\n%%EOF\n"))
            return false;
        const int64_t preview = m_main.tellp();
        if (!write_eps_preview(m_main, m_document, eps_preview_size(m_box_height, m_box_width)))
            return false;
        const int64_t end = m_main.tellp();

        LittleEndianBytes head;
        head.Bytes({0xC5, 0xD0, 0xD3, 0xC6});
        head.Long(head_size);
        head.Long(uint32_t(preview - head_size));
        head.Long(0); // no metafile
        head.Long(0);
        head.Long(uint32_t(preview));
        head.Long(uint32_t(end - preview));
        head.Short(0xFFFF); // no check sum
        m_main.seekp(0);
        m_main << head.text();
        m_main.seekp(end);
        return bool(m_main);
    }

    std::ostream& m_main;
    canvas& m_document;
    const TNxStringUTF8 m_name;
    const EpsExportOptions& m_options;
    int m_box_width, m_box_height;
    int m_composite_width, m_composite_height;
    std::array<PlateFile, plate_count> m_plates;
    std::string m_text;
};

} // namespace

SaveResult write_eps_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options)
{
    std::optional<EpsExportOptions>& chosen = save_format_of(document).eps;
    if (options.ask && !chosen) {
        if (!eps_options_dialog())
            return SaveResult::Cancelled;
        chosen = eps_options();
    }
    const SeparationTablesInUse tables;
    if (!tables)
        return SaveResult::Failed;
    const SaveResult result = EpsWriter(stream, document, options.own_name, chosen.value_or(eps_options())).Write();
    if (result == SaveResult::NotStored && !stream)
        show_alert_message(message_not_saved);
    return result;
}
