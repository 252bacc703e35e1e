#include "tavolin/cloning/painting_presets.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/bitmap.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/binding/click_responder.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/cloning/auto_painting.h"
#include "tavolin/cloning/painting_styles.h"

#include <algorithm>
#include <filesystem>

namespace
{

std::string stem_of(const std::wstring& path)
{
    return to_path(path).stem().string();
}

class PresetPictures : public NativePicturePromiseKeeper
{
public:
    std::wstring GetDisplayName(const std::wstring& path) const override
    {
        return StringTable::Instance().Lookup(ContentsManager::GetContentName(ContentName::PaintingPresets),
                                              utf8_to_wide(to_path(path).filename().string()));
    }

protected:
    std::shared_ptr<NativePicture> Produce(const std::wstring& path) override
    {
        std::unique_ptr<NativeBitmap> bitmap = load_bitmap(path);
        return bitmap ? std::make_shared<NativePicture>(std::move(*bitmap)) : nullptr;
    }
};

std::vector<NativePicturePromise> list_pictures()
{
    const std::wstring folder = find_shipped_file(ContentsManager::GetContentName(ContentName::PaintingPresets));
    std::vector<std::filesystem::path> files;
    std::error_code error;
    if (!folder.empty())
        for (const auto& entry : std::filesystem::directory_iterator(to_path(folder), error))
            if (!entry.is_directory(error))
                files.push_back(entry.path());
    std::ranges::sort(files);
    const auto keeper = std::make_shared<PresetPictures>();
    std::vector<NativePicturePromise> pictures;
    for (const auto& file : files)
        pictures.emplace_back(utf8_to_wide(file.string()), keeper);
    return pictures;
}

using PictureSource = DataBinding::DataSource<std::vector<NativePicturePromise>>;

PictureSource& picture_source()
{
    // Like all named sources it ends with the program, after everybody who could still ask.
    static auto* const source = new PictureSource("autopainting-preset-image-source", list_pictures());
    return *source;
}

// Whether layouts show the styles.
DataBinding::DataSource<bool>& panel_source()
{
    static auto* const source = new DataBinding::DataSource<bool>("painting-styles-visible", false);
    return *source;
}

const DataBinding::ClickResponder preset_click("autopainting-preset-click", choose_painting_preset);
const DataBinding::ClickResponder paint_click("paint-photograph-click",
                                              [](const std::wstring&) { paint_automatically(); });

} // namespace

const std::vector<NativePicturePromise>& painting_presets()
{
    return picture_source().GetValue();
}

void choose_painting_preset(const std::wstring& picture)
{
    const auto& styles = painting_styles();
    const auto style = std::ranges::find(styles, stem_of(picture), &PaintingStyle::file);
    if (style != styles.end())
        choose_painting_style(int(style - styles.begin()) + 1);
}

void publish_painting_preset(int style)
{
    const auto& styles = painting_styles();
    std::wstring shown;
    if (style >= 1 && size_t(style) <= styles.size())
        for (const NativePicturePromise& picture : painting_presets())
            if (stem_of(picture.GetKey()) == styles[size_t(style) - 1].file)
                shown = picture.GetKey();
    DataBinding::set_source_value("current-autopainting-preset", TNxStringUTF8(shown));
}

void create_painting_presets()
{
    picture_source();
    panel_source();
}
