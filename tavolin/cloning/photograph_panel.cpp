#include "tavolin/cloning/photograph_panel.h"

#include "nxcore/strings/wide_string.h"
#include "riplib/picture_database.h"
#include "tavolin/base/binding/click_responder.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/files/file_paths.h"
#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/cloning/colour_schemes.h"
#include "tavolin/cloning/photo_painting.h"
#include "tavolin/cloning/source_image.h"
#include "tavolin/cloning/underpainting.h"
#include "tavolin/cloning/underpainting_palette.h"
#include "tavolin/cloning/underpainting_presets.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/undo/undo_commands.h"

#include <optional>

namespace
{

template <class T>
using Source = DataBinding::DataSource<T>;

// Like all named sources they end with the program, after everybody who could still ask.
Source<NativePicture*>& picture_source()
{
    static auto* const source = new Source<NativePicture*>("photograph-picture", nullptr);
    return *source;
}

Source<std::vector<std::wstring>>& colours_source()
{
    static auto* const source = new Source<std::vector<std::wstring>>("photograph-colors", {});
    return *source;
}

// Whether layouts show a panel. The other one has the same place.
class PanelSource : public Source<bool>, public DataBinding::IDataListener
{
public:
    PanelSource(const char* name, const char* other) : DataSource(name, false), m_other(other)
    {
        AddListener(this, false);
    }

    void OnDataChanged(DataBinding::IDataSource*) override
    {
        if (GetValue())
            DataBinding::set_source_value(m_other, false);
        show_photograph();
    }

private:
    const char* const m_other;
};

constexpr char photograph_visible[] = "photograph-visible", strokes_visible[] = "painting-strokes-visible";

PanelSource& panel_source()
{
    static auto* const source = new PanelSource(photograph_visible, strokes_visible);
    return *source;
}

PanelSource& strokes_panel_source()
{
    static auto* const source = new PanelSource(strokes_visible, photograph_visible);
    return *source;
}

// The buttons that close both panels stand among the styles, and go with them.
struct StylesFollower : DataBinding::IDataListener {
    void OnDataChanged(DataBinding::IDataSource* styles) override
    {
        if (dynamic_cast<DataBinding::TypedDataSource<bool>&>(*styles).GetValue())
            return;
        panel_source().SetValue(false);
        strokes_panel_source().SetValue(false);
    }
};

void follow_styles()
{
    static auto& follower = *new StylesFollower;
    if (auto* const styles = DataBinding::find_source<bool>("painting-styles-visible"))
        styles->AddListener(&follower, false);
}

// What a picture was made of.
struct Shown {
    const canvas* document = nullptr;
    const picture* source = nullptr;
    uint64_t step = 0; // while the document itself is the photograph
    Underpainting preparation = {};

    bool IsLike(const Shown& other) const
    {
        const Underpainting &one = preparation, &two = other.preparation;
        return document == other.document && source == other.source && step == other.step && one.values == two.values &&
               one.scheme == two.scheme && one.edge == two.edge && one.edge_amount == two.edge_amount;
    }
};

Shown present_state(canvas* document)
{
    const picture* const source = document ? source_image(*document) : nullptr;
    return {document, source, document && !source ? undo_marker() : 0, get_underpainting()};
}

std::unique_ptr<NativePicture> prepared_picture(canvas& document, const Underpainting& preparation)
{
    constexpr int16_t size = 400;
    const layer* const source = source_image(document);
    const std::unique_ptr<CThumbnail> thumbnail = source ? new_layer_thumbnail(*source) : new_document_thumbnail();
    const NativeBitmap* const small = thumbnail->GetPicture(size, document);
    if (!small)
        return nullptr;
    const int width = small->Width(), height = small->Height();
    const OwnedCruiser<canvas> prepared(
        new_document(height, width, make_new_document_path("Clone"), document.paper_color & 0xFFFFFF, false));
    if (!prepared)
        return nullptr;
    prepared->paper_color = document.paper_color;
    for (int v = 0; v < height; ++v)
        prepared->pixels->pb_put(v, 0, width, small->Row(v));
    preparation.Prepare(*prepared);
    NativeBitmap shown(width, height);
    for (int v = 0; v < height; ++v) {
        prepared->pixels->pb_get(v, 0, width, shown.Row(v));
        for (int h = 0; h < width; ++h)
            shown.Row(v)[h] |= 0xFF000000;
    }
    return std::make_unique<NativePicture>(std::move(shown));
}

const DataBinding::ClickResponder reset_click("photograph-reset-click",
                                              [](const std::wstring&) { revert_underpainting(); });
const DataBinding::ClickResponder add_click("photograph-add-colors-click",
                                            [](const std::wstring&) { add_underpainting_preset(); });
const DataBinding::ClickResponder delete_click("photograph-delete-colors-click",
                                               [](const std::wstring&) { delete_underpainting_preset(); });

} // namespace

std::vector<std::wstring> photograph_colour_names()
{
    std::vector<std::wstring> names(size_t(first_scheme_colours + colour_scheme_count), no_colours);
    names[0] = colour_scheme_name(0);
    const auto& presets = underpainting_presets();
    for (size_t number = 1; number < size_t(first_scheme_colours) && number <= presets.size(); ++number)
        names[number] = utf8_to_w(presets[number - 1].name);
    for (int scheme = 1; scheme <= colour_scheme_count; ++scheme)
        names[size_t(first_scheme_colours + scheme - 1)] = colour_scheme_name(scheme);
    return names;
}

void create_photograph_panel()
{
    picture_source();
    colours_source();
    panel_source();
    strokes_panel_source();
    follow_styles();
}

void show_photograph()
{
    static auto& picture = *new std::unique_ptr<NativePicture>; // the source only points to it
    static std::optional<Shown> shown;
    if (!paints_from_photographs() || !panel_source().GetValue())
        return;
    if (const std::vector<std::wstring> names = photograph_colour_names(); names != colours_source().GetValue())
        colours_source().SetValue(names);
    canvas* const document = current_document();
    const Shown now = present_state(document);
    if (shown && shown->IsLike(now))
        return;
    shown = now;
    std::unique_ptr<NativePicture> made = document ? prepared_picture(*document, now.preparation) : nullptr;
    if (!made)
        made = std::make_unique<NativePicture>();
    picture_source().SetValue(made.get());
    picture = std::move(made);
}
