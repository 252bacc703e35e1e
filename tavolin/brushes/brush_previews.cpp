#include "tavolin/brushes/brush_previews.h"

#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/texts/string_table.h"

#include <algorithm>

namespace
{

struct PreviewSet {
    const wchar_t* category; // of texts
    const wchar_t* folder;   // of pictures
    const char* source;
};

const PreviewSet& set_of(BrushPreviewKind kind)
{
    static constexpr PreviewSet sets[] = {
        {L"BrushKeyStrings", L"BrushList", "brush-image-source"},
        {L"BrushSizeKeyStrings", L"BrushSize", "brush-size-image-source"},
        {L"BrushOpacityKeyStrings", L"BrushOpacity", "brush-opacity-image-source"},
    };
    return sets[size_t(kind)];
}

class PreviewKeeper : public NativePicturePromiseKeeper
{
public:
    explicit PreviewKeeper(const PreviewSet& set) : m_set(set) {}

    std::wstring GetDisplayName(const std::wstring& key) const override
    {
        return StringTable::Instance().Lookup(m_set.category, key);
    }

protected:
    std::shared_ptr<NativePicture> Produce(const std::wstring& key) override
    {
        const std::wstring folder = GetContentsManager().GetFolderPath(FolderKind::Shipped) + L"Images/" + m_set.folder;
        std::unique_ptr<NativeBitmap> bitmap = load_bitmap(folder + L"/" + key + L".png");
        return bitmap ? std::make_shared<NativePicture>(std::move(*bitmap)) : nullptr;
    }

private:
    const PreviewSet& m_set;
};

std::vector<NativePicturePromise> promises(const PreviewSet& set)
{
    const auto keeper = std::make_shared<PreviewKeeper>(set);
    const StringTable& texts = StringTable::Instance();
    std::vector<NativePicturePromise> all;
    for (int32_t i = 0; i < texts.CategorySize(set.category); ++i)
        all.emplace_back(texts.KeyAt(set.category, i), keeper);
    return all;
}

} // namespace

BrushPreviews::BrushPreviews(BrushPreviewKind kind) : m_source(set_of(kind).source, promises(set_of(kind))) {}

bool BrushPreviews::HasKey(const std::wstring& key) const
{
    return std::ranges::any_of(m_source.GetValue(), [&](const auto& promise) { return promise.GetKey() == key; });
}

BrushPreviews& brush_previews(BrushPreviewKind kind)
{
    // Like all named sources they end with the program, after everybody who could still ask.
    static BrushPreviews* const all[] = {
        new BrushPreviews(BrushPreviewKind::Brushes),
        new BrushPreviews(BrushPreviewKind::Sizes),
        new BrushPreviews(BrushPreviewKind::Opacities),
    };
    return *all[size_t(kind)];
}
