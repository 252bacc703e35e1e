#include "tavolin/effects/surface/applied_textures.h"

#include "platform/toolbox/paths.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/digest.h"
#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/effects/surface/surface_texture.h"
#include "tavolin/materials/document_paper.h"
#include "tavolin/materials/paper_instead.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/scripts/script_commands.h"

#include "nxcore/strings/wide_string.h"

namespace
{

constexpr int document_side = 256, most_side = 512;

// Of a paper and its texture: other libraries have other papers of that name.
std::wstring file_of(const std::wstring& paper)
{
    TNxStringUTF8 key = "0";
    if (const std::optional<PaperTexture> texture = load_paper_texture(wide_to_utf8(paper))) {
        const Fingerprint print = FileFingerprint::OfMemory(texture->pixels.data(), texture->pixels.size());
        key.FromBinary(print.data(), uint32_t(print.size()));
    }
    return GetContentsManager().GetFolderPath(FolderKind::Shipped) +
           ContentsManager::GetContentName(ContentName::PaperPreviews) + L"/" + paper + L"_" + key.GetWide() + L".png";
}

std::unique_ptr<NativeBitmap> draw_texture(const std::string& paper)
{
    constexpr uint32_t white = 0xFFFFFF;
    const ScriptRecordingPause pause;
    const PaperInstead shown(paper);
    const OwnedCruiser<canvas> document(new_document(document_side, document_side, {}, white, false));
    if (!document || !shown.IsSelected())
        return nullptr;
    keep_current_paper(*document);
    surface_texture_on_picture(*document);
    return document->RenderPreview(most_side, most_side);
}

class TextureKeeper : public NativePicturePromiseKeeper
{
public:
    std::wstring GetDisplayName(const std::wstring& key) const override { return key; }

protected:
    std::shared_ptr<NativePicture> Produce(const std::wstring& key) override
    {
        std::unique_ptr<NativeBitmap> bitmap = is_plain_name(key) ? load_bitmap(file_of(key)) : nullptr;
        if (!bitmap)
            bitmap = draw_texture(wide_to_utf8(key));
        return bitmap ? std::make_shared<NativePicture>(std::move(*bitmap)) : nullptr;
    }
};

} // namespace

AppliedTexturePreviews::AppliedTexturePreviews()
    : m_keeper(std::make_shared<TextureKeeper>()), m_source("texture-image-source", {})
{
    ListPapers();
    listen_to_papers([this] { ListPapers(); });
}

void AppliedTexturePreviews::ListPapers()
{
    std::vector<NativePicturePromise> pictures;
    for (const std::string& name : paper_names())
        pictures.emplace_back(utf8_to_wide(name), m_keeper);
    if (pictures != All())
        m_source.SetValue(pictures);
}

AppliedTexturePreviews& get_applied_texture_previews()
{
    // Like all named sources they end with the program, after everybody who could still ask.
    static auto* const previews = new AppliedTexturePreviews;
    return *previews;
}
