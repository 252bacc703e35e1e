#include "tavolin/io/document_saving.h"
#include "tavolin/base/binding/preference_values.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_identity.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/file_scripts.h"
#include "tavolin/io/formats/jpeg_options.h"
#include "tavolin/io/formats/shown_rows.h"
#include "tavolin/io/kept_parts.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/save_by_type.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/upcalls/command_scope.h"

#include <algorithm>
#include <iterator>

namespace
{

constexpr char quality_name[] = "Datasources/Export Page/JPEG Quality";
constexpr char backup_name[] = "Dialog-Prefs-KeepBackup";

std::wstring dialog_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"SaveOpen Dialog", key);
}

// The type used last for documents that had none of their own.
file_type_id& last_format()
{
    static file_type_id format = file_type_id::unknown;
    return format;
}

// How the file is made, as far as its type leaves a choice.
struct SaveChoices {
    explicit SaveChoices(canvas& document)
        : uncompressed(document.uncompressed),
          embed_profile(!colours_of(document).IsUntagged() && colours_of(document).EmbedsProfile()),
          untagged(colours_of(document).IsUntagged()),
          keep_alpha(save_format_of(document).keep_alpha)
    {
    }

    void GiveTo(canvas& document) const
    {
        document.uncompressed = uncompressed;
        save_format_of(document).keep_alpha = keep_alpha;
        CMDocument& colours = colours_of(document);
        if (untagged && embed_profile) { // the working profile, which counts for it, becomes its own
            colours.OpenProfileFromMemory(colours.GetProfile().GetBytes());
            colours.SetUntagged(false);
        } else
            colours.SetUntagged(untagged);
        if (!untagged || embed_profile)
            colours.SetEmbedProfile(embed_profile);
    }

    bool uncompressed, embed_profile, untagged, keep_alpha;
};

FileDialogCheck::Choice choice_of_compression(file_type_id type)
{
    using enum FileDialogCheck::Choice;
    if (type == file_type_id::riff || type == file_type_id::photoshop)
        return Free;
    return type == file_type_id::gif || type == file_type_id::jpeg ? Off : On;
}

FileDialogCheck::Choice choice_of_alpha(file_type_id type, bool has_alpha)
{
    using enum FileDialogCheck::Choice;
    if (type == file_type_id::targa)
        return has_alpha ? Free : Off;
    if (type == file_type_id::tiff || type == file_type_id::png || type == file_type_id::photoshop)
        return Free;
    return type == file_type_id::riff ? On : Off;
}

FileDialogCheck::Choice choice_of_profile(file_type_id type)
{
    using enum file_type_id;
    const bool may_have_one = type == riff || type == tiff || type == png || type == photoshop || type == jpeg;
    return may_have_one ? FileDialogCheck::Choice::Free : FileDialogCheck::Choice::Off;
}

void add_checks(FileChoice& choice, canvas& document, const SaveChoices& choices)
{
    const std::wstring embed =
        filled_text(dialog_text(L"Embed Profile"), {{}, colours_of(document).GetProfile().GetName()});
    choice.checks = {{dialog_text(L"Uncompressed"), choices.uncompressed, {}, {}},
                     {dialog_text(L"Save Alpha"), choices.keep_alpha, {}, {}},
                     {embed, choices.embed_profile, {}, {}}};
    const bool has_alpha = first_alpha_channel(document) != nullptr;
    for (const OSType code : choice.types) {
        const file_type_id type = file_format_from_ostype(code);
        choice.checks[0].choices.push_back(choice_of_compression(type));
        choice.checks[1].choices.push_back(choice_of_alpha(type, has_alpha));
        choice.checks[1].renewed.push_back(save_format_of(document).KeepsAlphaAs(type) ? FileDialogCheck::Choice::On
                                                                                       : FileDialogCheck::Choice::Off);
        choice.checks[2].choices.push_back(choice_of_profile(type));
    }
}

// The extension of a type that can be opened, but not chosen here, goes.
TNxStringUTF8 proposed_name(TNxStringUTF8 name, const std::vector<OSType>& types)
{
    const OSType type = type_of_file_name(name);
    if (file_format_from_ostype(type) != file_type_id::unknown && std::ranges::find(types, type) == types.end())
        name.RemoveExtension();
    return name;
}

// Asks for name, folder and type, and with a document also for the choices. False: cancelled.
bool ask_for_identity(document_identity& identity, const std::wstring& title, canvas* document = nullptr,
                      SaveChoices* choices = nullptr)
{
    int16_t quality = 0;
    DataBinding::read_preference(quality_name, quality);
    FileChoice choice;
    for (const EnabledFileType& type : enabled_file_types())
        choice.types.push_back(type.code);
    choice.type = ostype_of_file_format(identity.format);
    choice.title = title;
    choice.name = proposed_name(identity.name, choice.types);
    if (choices && feature_enabled("LegacyNavigationUI"))
        add_checks(choice, *document, *choices);

    const auto jpeg = std::ranges::find(choice.types, ostype_of_file_format(file_type_id::jpeg));
    if (jpeg != choice.types.end() && !feature_enabled("LegacyNavigationUI")) { // else there is a dialog for it
        FileDialogOption& qualities = choice.options.emplace_back();
        for (const JpegQuality& row : jpeg_qualities())
            qualities.items.push_back(dialog_text(row.text));
        qualities.selected = std::clamp<int>(quality, 0, int(std::size(jpeg_qualities())) - 1);
        qualities.filter = int(jpeg - choice.types.begin());
    }
    if (!choose_file_to_save(choice, dialog_location("FileSaveAs")))
        return false;
    identity.format = file_format_from_ostype(choice.type);
    identity.name = choice.name;
    identity.folder = choice.folder;
    if (!choice.checks.empty()) {
        choices->uncompressed = choice.checks[0].checked;
        choices->keep_alpha = choice.checks[1].checked;
        choices->embed_profile = choice.checks[2].checked;
    } else if (choices)
        choices->keep_alpha = save_format_of(*document).KeepsAlphaAs(identity.format);
    if (identity.format == file_type_id::jpeg && !choice.options.empty()) {
        DataBinding::write_preference(quality_name, int16_t(choice.options[0].selected));
        jpeg_options().quality = jpeg_qualities()[size_t(choice.options[0].selected)].value;
    }
    return true;
}

// The same for how its file is made.
struct FormerForm : FormerIdentity {
    using FormerIdentity::FormerIdentity;
    ~FormerForm()
    {
        if (returns)
            show_within_memory([this] { choices.GiveTo(document); });
    }

    const SaveChoices choices{document};
};

// A file that came under another type's name, or without an extension, is not saved like that again.
bool name_tells_format(canvas& document)
{
    return file_format_from_ostype(type_of_file_name(document.file_name)) == save_format_of(document).format;
}

SaveResult save_where_the_painter_chose(canvas& document, bool keep_alpha)
{
    const AgreedCommand agreed;
    return agreed ? save_document_by_type(&document,
                                          {.keep_alpha = keep_alpha, .keep_backup = backup_on_save(), .replace = true})
                  : SaveResult::Cancelled;
}

} // namespace

bool backup_on_save()
{
    bool wanted = false;
    DataBinding::read_preference(backup_name, wanted);
    return wanted;
}

void set_backup_on_save(bool wanted)
{
    DataBinding::write_preference(backup_name, wanted);
}

bool choose_document_form(canvas& document, const std::wstring& title)
{
    document_identity chosen(document);
    if (!ask_for_identity(chosen, title))
        return false;
    chosen.GiveTo(document);
    return true;
}

bool save_document_as(canvas* document)
{
    if (!document)
        return false;
    FormerForm former(*document);
    document_identity chosen = former.identity;
    SaveChoices choices = former.choices;
    if (document->follow_last_format && last_format() != file_type_id::unknown) {
        chosen.format = last_format();
        choices.keep_alpha = save_format_of(*document).KeepsAlphaAs(chosen.format);
    }

    while (ask_for_identity(chosen, dialog_text(L"Save Image Title"), document, &choices)) {
        chosen.GiveTo(*document);
        choices.GiveTo(*document);
        const bool starts_format = document->follow_last_format;
        const SaveResult result = save_where_the_painter_chose(*document, choices.keep_alpha);
        if (result == SaveResult::Saved) {
            former.returns = false;
            if (starts_format)
                last_format() = chosen.format;
            record_save_as(*document, choices.keep_alpha);
            document->from_file = true;
            document->name = document->file_name;
            return true;
        }
        if (result == SaveResult::Cancelled)
            break;
    }
    return false;
}

bool save_document(canvas* document, bool ask_for_name, bool keep_alpha, bool ask)
{
    if (!document)
        return false;
    if (!ask_for_name && document->frame_of)
        return movie_store_current_frame(document->frame_of);
    if (!ask_for_name && document->from_file && name_tells_format(*document)) {
        const bool same_file = save_format_of(*document).file.IsAt(document->GetFilePath().GetUTF8());
        const bool with_alpha = keep_alpha && save_format_of(*document).keep_alpha;
        const SaveResult result =
            save_document_by_type(document, {.keep_alpha = with_alpha, .keep_backup = backup_on_save(), .ask = ask});
        if (result == SaveResult::Saved && same_file)
            record_save();
        else if (result == SaveResult::Saved) // a recording would write over the former one
            record_save_as(*document, with_alpha);
        if (result == SaveResult::Saved || result == SaveResult::Cancelled)
            return result == SaveResult::Saved;
    }
    if (!ask_for_name && feature_enabled("Chromeless-Mode")) // it has a page of its own
        return false;
    return save_document_as(document);
}

bool save_closing_document(canvas& document)
{
    if (document.follow_last_format && !type_keeps_unsaved(document, last_format()))
        document.follow_last_format = false; // it starts from its own type, which does
    if (!document.frame_of && type_keeps_unsaved(document, save_format_of(document).format))
        return save_document(&document) && save_format_keeps_all(document);
    bool keeps_all = false;
    {
        FormerIdentity former(document);
        document_identity whole = former.identity;
        whole.format = file_type_id::riff;
        whole.name.RemoveExtension();
        whole.GiveTo(document);
        const bool saved = save_document_as(&document);
        keeps_all = saved && save_format_keeps_all(document);
        former.returns = !saved || document.frame_of;
    }
    if (document.frame_of) { // it stays the movie
        document.name = document.file_name;
        if (keeps_all)
            document.frame_of->change_in_picture = document.last_change;
    }
    return keeps_all;
}
