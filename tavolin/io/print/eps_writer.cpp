#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/effects/strength_map.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/tiff_fields.h"
#include "tavolin/io/output_file.h"
#include "tavolin/io/print/composited_rows.h"
#include "tavolin/io/print/eps_options.h"
#include "tavolin/io/print/eps_preview.h"
#include "tavolin/io/print/postscript.h"
#include "tavolin/io/print/postscript_annotations.h"
#include "tavolin/io/print/separation_tables.h"
#include "tavolin/io/save_format.h"

#include <algorithm>
#include <array>
#include <ostream>
#include <sstream>

namespace
{

constexpr int16_t title_plates = 79, title_composite = 212;
constexpr int plate_count = 4;
constexpr std::array<const char*, plate_count> ink_names = {"Black", "Yellow", "Magenta", "Cyan"};

struct plate_file {
    TNxStringUTF8 name; // without the folder
    std::unique_ptr<output_file> file;
};

// A document and its plates, one for each ink.
class eps_writer
{
public:
    eps_writer(std::ostream& main, canvas& document, const TNxStringUTF8& name, const eps_export_options& options)
        : main_(main), document_(document), name_(name), options_(options)
    {
        const double points = 72 / double(document.resolution > 0 ? document.resolution : 72);
        box_width_ = std::max(int(document.width * points + 0.5), 1);
        box_height_ = std::max(int(document.height * points + 0.5), 1);
        const double reduction = std::min(points, 1.0);
        composite_width_ = std::max(int(document.width * reduction), 1);
        composite_height_ = std::max(int(document.height * reduction), 1);
    }

    SaveResult Write()
    {
        if (!MakePlates())
            return SaveResult::Failed;
        if (!WriteMainFile(WritePlates()))
            return progress_was_cancelled() ? SaveResult::Cancelled : SaveResult::NotStored;
        for (plate_file& plate : plates_)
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
            plates_[size_t(i)].name = name_ + suffix;
            const int64_t size = int64_t(options_.hexadecimal ? 2 : 1) * document_.width * document_.height;
            plates_[size_t(i)].file = output_file::Create(document_.folder + plates_[size_t(i)].name, size);
            if (!plates_[size_t(i)].file)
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
        std::string head = "%!PS-Adobe-3.0 EPSF-3.0\n%%Creator: Tavolin\n%%Title: " + ps_comment_text(name_) +
                           "\n%%CreationDate: " + ps_comment_text(date) + ' ' + ps_comment_text(time) +
                           "\n%%BoundingBox: 0 0 " + std::to_string(box_width_) + ' ' + std::to_string(box_height_) +
                           "\n%%LanguageLevel: 3\n";
        if (!options_.without_extensions)
            head += "%%Extensions: CMYK\n";
        return head + inks + "%%DocumentData: " + (has_binary_data ? "Binary" : "Clean7Bit") + "\n%%EndComments\n";
    }

    std::string HeadOfMainFile() const
    {
        std::string inks = "%%DocumentProcessColors: Cyan Magenta Yellow Black\n";
        for (size_t i = 0; i < plates_.size(); i++)
            inks += std::string("%%") + ink_names[i] + "Plate: " + ps_comment_text(plates_[i].name) + '\n';
        return HeadOf(inks, options_.composite && !options_.hexadecimal);
    }

    // --- Pictures

    void BeginImage(std::ostream& stream, const ps_image& image) const
    {
        const int64_t bytes = int64_t(image.width) * image.height * ps_bytes_per_pixel(image);
        stream << "gsave 1 dict begin\n" << box_width_ << ' ' << box_height_ << " scale\n";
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
        stream << (options_.hexadecimal ? "" : "\n%%EndData") << "\nend grestore\n" << over_it << "%%Trailer\n%%EOF\n";
    }

    std::string Annotations() const
    {
        const std::string lines = annotations_to_postscript(document_, double(document_.width) / box_width_);
        if (lines.empty())
            return {};
        std::ostringstream text;
        text << "gsave 0 " << box_height_ << " translate " << double(box_width_) / document_.width << ' '
             << -double(box_height_) / document_.height << " scale\n"
             << lines << "grestore\n";
        return text.str();
    }

    void AddRow(std::ostream& stream, std::span<const uint8_t> bytes)
    {
        text_.clear();
        if (options_.hexadecimal)
            append_hex_rows(text_, bytes);
        else
            text_.assign(bytes.begin(), bytes.end());
        stream << text_;
    }

    bool WritePlates()
    {
        document_progress progress(title_plates, document_.height);
        const ps_image image = {document_.width, document_.height, ps_image::ink, options_.hexadecimal};
        for (size_t i = 0; i < plates_.size(); i++) {
            plates_[i].file->stream() << HeadOf(std::string("%%DocumentProcessColors: ") + ink_names[i] + '\n',
                                                !options_.hexadecimal);
            BeginImage(plates_[i].file->stream(), image);
        }
        std::vector<uint32_t> inks(size_t(document_.width), 0);
        std::vector<uint8_t> bytes(inks.size());
        const auto write_row = [&](const uint32_t* row) {
            rgb_to_cmyk_run({row, inks.size()}, inks.data());
            for (size_t i = 0; i < plates_.size(); i++) {
                std::ranges::transform(inks, bytes.begin(), [i](uint32_t ink) { return uint8_t(ink >> 8 * i); });
                AddRow(plates_[i].file->stream(), bytes);
            }
            return progress.AdvanceUnlessStopped();
        };
        const bool complete = resample_document(document_, document_.height, document_.width, Look(), write_row);
        for (plate_file& plate : plates_)
            EndImage(plate.file->stream());
        return complete;
    }

    bool WriteComposite()
    {
        document_progress progress(title_composite, composite_height_);
        const bool in_colour = options_.colour_composite;
        const ps_image image = {composite_width_, composite_height_, in_colour ? ps_image::inks : ps_image::grey,
                                options_.hexadecimal};
        BeginImage(main_, image);
        std::vector<uint32_t> inks(size_t(composite_width_), 0);
        std::vector<uint8_t> bytes;
        const auto write_row = [&](const uint32_t* row) {
            bytes.clear();
            if (in_colour) {
                rgb_to_cmyk_run({row, inks.size()}, inks.data());
                for (const uint32_t ink : inks)
                    for (const int shift : {0, 8, 16, 24})
                        bytes.push_back(uint8_t(ink >> shift));
            } else
                std::transform(row, row + composite_width_, std::back_inserter(bytes), luminance_of);
            AddRow(main_, bytes);
            return progress.AdvanceUnlessStopped();
        };
        const bool complete = resample_document(document_, composite_height_, composite_width_, Look(), write_row);
        EndImage(main_, Annotations());
        return complete;
    }

    composited_look Look() const { return {.white_where_clear = options_.white_where_clear}; }

    // The PostScript and the preview stand behind a head that tells where they are.
    bool WriteMainFile(bool has_plates)
    {
        constexpr int64_t head_size = 32;
        if (!has_plates)
            return false;
        main_ << std::string(head_size, '\0') << HeadOfMainFile();
        if (options_.composite ? !WriteComposite() : !(main_ << "%%Trailer\n%%EOF\n"))
            return false;
        const int64_t preview = main_.tellp();
        if (!write_eps_preview(main_, document_, eps_preview_size(box_height_, box_width_)))
            return false;
        const int64_t end = main_.tellp();

        little_endian_bytes head;
        head.Bytes({0xC5, 0xD0, 0xD3, 0xC6});
        head.Long(head_size);
        head.Long(uint32_t(preview - head_size));
        head.Long(0); // no metafile
        head.Long(0);
        head.Long(uint32_t(preview));
        head.Long(uint32_t(end - preview));
        head.Short(0xFFFF); // no check sum
        main_.seekp(0);
        main_ << head.text();
        main_.seekp(end);
        return bool(main_);
    }

    std::ostream& main_;
    canvas& document_;
    const TNxStringUTF8 name_;
    const eps_export_options& options_;
    int box_width_, box_height_;
    int composite_width_, composite_height_;
    std::array<plate_file, plate_count> plates_;
    std::string text_;
};

} // namespace

SaveResult write_eps_document(std::ostream& stream, canvas& document, const document_write_options& options)
{
    std::optional<eps_export_options>& chosen = save_format_of(document).eps;
    if (options.ask && !chosen) {
        if (!eps_options_dialog())
            return SaveResult::Cancelled;
        chosen = eps_options();
    }
    const SeparationTablesInUse tables;
    if (!tables)
        return SaveResult::Failed;
    const SaveResult result = eps_writer(stream, document, options.own_name, chosen.value_or(eps_options())).Write();
    if (result == SaveResult::NotStored && !stream)
        show_alert_message(message_not_saved);
    return result;
}
