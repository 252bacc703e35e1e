#include "tavolin/plugins/host/plugin_host.h"

#include "platform/toolbox/paths.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/io/formats/zem_decoder.h"
#include "tavolin/plugins/plugin_registry.h"
#include "tavolin/welcome/splash_screen.h"

#include <algorithm>

#include <dlfcn.h>

namespace fs = std::filesystem;

namespace
{

std::vector<std::wstring>& refused()
{
    static std::vector<std::wstring> names;
    return names;
}

std::vector<fs::path> plugin_files()
{
    std::vector<fs::path> files;
    for (const FolderKind kind : {FolderKind::Program, FolderKind::Support}) {
        const fs::path folder = to_path(GetContentsManager().GetFolderPath(kind)) / "Plug-ins";
        std::error_code error;
        std::vector<fs::path> found;
        for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
            if (entry->path().extension() == ".so" && entry->path().filename() != zem_library_name)
                found.push_back(entry->path());
        std::ranges::sort(found);
        files.insert(files.end(), found.begin(), found.end());
    }
    return files;
}

// Stays in memory until the program ends: pictures and brushes may hold procedures of its own.
bool load_plugin(const fs::path& file)
{
    void* const library = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
    const char* const reason = library ? nullptr : dlerror();
    const auto main = library ? reinterpret_cast<PluginMain>(dlsym(library, "plugin_main")) : nullptr;
    if (main && add_plugin(main))
        return true;
    std::fprintf(stderr, "tavolin: %s is left out: %s\n", file.c_str(), reason ? reason : "it is no plug-in");
    if (library)
        dlclose(library);
    return false;
}

} // namespace

bool LoadAllPlugins()
{
    if (feature_enabled("Plugins"))
        for (const fs::path& file : plugin_files()) {
            splash_set_messages({}, to_wide(file.stem()));
            if (!load_plugin(file))
                refused().push_back(to_wide(file.filename()));
        }
    return true;
}

bool tell_refused_plugins()
{
    constexpr size_t most = 12;
    const std::vector<std::wstring> names = std::exchange(refused(), {});
    if (names.empty())
        return true;
    std::wstring text = StringTable::Instance().Lookup(L"Message Boxes", L"Plug-ins Left Out");
    for (size_t i = 0; i < std::min(names.size(), most); ++i)
        text += L"\n" + names[i];
    show_message_box(names.size() > most ? text + L"\n…" : text);
    return true;
}

void end_plugins()
{
    forget_plugins();
}
