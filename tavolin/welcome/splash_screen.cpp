#include "tavolin/welcome/splash_screen.h"

#include "nxcore/strings/wide_string.h"
#include "platform/screen/screen.h"
#include "platform/settings/folders.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/xml_tree.h"
#include "tavolin/welcome/branded_picture.h"

#include <algorithm>
#include <random>

namespace fs = std::filesystem;

namespace
{

std::vector<std::wstring> sample_pictures()
{
    std::vector<std::wstring> files;
    TNxStringUTF8 folder;
    std::error_code error;
    if (find_resource_folder(L"images/GloryShots", folder))
        for (const fs::directory_entry& entry : fs::directory_iterator(to_path(folder.GetWide()), error))
            if (entry.path().extension() == ".jpg" || entry.path().extension() == ".JPG")
                files.push_back(to_wide(entry.path()));
    std::ranges::sort(files);
    return files;
}

// Somebody who never painted here yet.
bool is_new_painter()
{
    std::error_code error;
    return !fs::exists(to_path(user_folder(FolderId::settings)) / "tavolin", error);
}

// Sample pictures show through the holes in its own.
class CSplashScreen : public CBrandedWindow
{
public:
    bool Present(uint8_t) override
    {
        if (!m_picture)
            return false;
        show_splash(Composed(branded_picture_scale()).Pixels());
        return true;
    }

protected:
    std::wstring GetImageFolder() const override
    {
        TNxStringUTF8 folder;
        if (m_edition && find_resource_folder(L"Splash Screen/Tutelar", folder))
            return folder;
        return find_resource_folder(L"Splash Screen/Default", folder) ? std::wstring(folder) : std::wstring();
    }
    std::wstring GetFileName(File file) const override
    {
        return file == File::Layout ? L"splash.layout" : L"splash.png";
    }

    void ParseLayout(const XmlElement& root) override
    {
        CBrandedWindow::ParseLayout(root);
        const XmlElement* const shots = platform_element(root, "gloryshots");
        if (!shots)
            return;
        if (const XmlElement* const source = shots->FirstChildNamed("source"))
            m_source = layout_place(*source);
        for (const XmlElement* const destination : shots->ChildrenNamed("destination")) {
            const int order = int(layout_number(*destination, "order"));
            if (order >= 0 && order < int(m_places.size()))
                m_places[size_t(order)] = {layout_place(*destination), int(layout_number(*destination, "index"))};
        }
    }

    void LoadImage() override
    {
        CBrandedWindow::LoadImage();
        const std::vector<std::wstring> chosen = ChooseSamples(sample_pictures());
        if (!m_picture || chosen.empty())
            return;
        constexpr uint32_t white = 0xFFFFFFFF;
        const auto width = float(m_picture->Width()), height = float(m_picture->Height());
        auto composed = std::make_unique<NativeBitmap>(m_picture->Width(), m_picture->Height());
        Graphics graphics(*composed);
        for (size_t i = 0; i < chosen.size(); ++i)
            if (const std::unique_ptr<NativeBitmap> sample = load_bitmap(chosen[i])) {
                const FRect& place = m_places[i].place;
                graphics.FrameRect(
                    {int(place.x), int(place.y), int(place.x + place.width) + 1, int(place.y + place.height) + 1},
                    white);
                graphics.DrawBitmap(*sample, place, m_source);
            }
        graphics.DrawBitmap(*m_picture, {0, 0, width, height}, {0, 0, width, height});
        m_picture = std::move(composed);
    }

private:
    // Four of them: those that the layout names for a new painter, then others every time.
    std::vector<std::wstring> ChooseSamples(std::vector<std::wstring> all) const
    {
        if (m_source.width <= 0)
            return {};
        const auto known = [&](const Place& place) { return place.index >= 0 && place.index < int(all.size()); };
        std::vector<std::wstring> chosen;
        if (is_new_painter() && std::ranges::all_of(m_places, known))
            for (const Place& place : m_places)
                chosen.push_back(all[size_t(place.index)]);
        else if (all.size() >= m_places.size())
            std::ranges::sample(all, std::back_inserter(chosen), ptrdiff_t(m_places.size()),
                                std::minstd_rand(std::random_device()()));
        return chosen;
    }

    struct Place {
        FRect place = {};
        int index = -1;
    };
    FRect m_source = {};
    std::array<Place, 4> m_places;
};

std::unique_ptr<CSplashScreen> splash;

} // namespace

void splash_open(bool edition)
{
    if (splash || feature_enabled("Chromeless-Mode"))
        return;
    auto opened = std::make_unique<CSplashScreen>();
    if (opened->Initialize(edition))
        splash = std::move(opened);
}

void splash_set_messages(const std::wstring& major, const std::wstring& minor)
{
    if (splash)
        splash->SetMessages(major, minor);
}

void close_splash_screen()
{
    if (splash)
        hide_splash();
    splash.reset();
}
