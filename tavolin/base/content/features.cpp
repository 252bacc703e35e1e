#include "tavolin/base/content/features.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/texts/xml_tree.h"

namespace
{

constexpr const char* kCompiledNames[] = {
    "NoMenuBar",
    "NoContextMenus",
    "NoLayers",
    "SimpleCanvasSize",
    "ft_TIFF",
    "ft_PNG",
    "ft_JPEG",
    "FileNewDialog",
    "FullScreenMode",
    "AutoPaintingPresets",
    "SDIApplication",
    "ResampleDialog",
    "BrushImageListSelector",
    "HideLegacyPalettes",
    "DauberyPresets",
    "DisableBrushGhost",
    "Adjust-DeskWnd-To-Docked-Framework",
    "RealTimeStylus",
    "Allow-Chromeless-Mode",
    "DocumentsRecovery",
    "Consumer-Print-Workflow",
    "Plugins",
    "PatternLibrary",
    "NozzleLibrary",
    "Single-Color-Picker",
    "Hashing",
};

} // namespace

Feature& Feature::Instance()
{
    static Feature features;
    return features;
}

Feature::Feature()
{
    LoadEdition(find_shipped_file(L"Edition.xml"));
}

void Feature::UseCompiledNames()
{
    m_names = {std::begin(kCompiledNames), std::end(kCompiledNames)};
}

bool Feature::LoadEdition(const std::wstring& path)
{
    UseCompiledNames();
    XmlTreeReader reader;
    if (path.empty() || !reader.Load(path))
        return false;
    for (const XmlElement* feature : reader.Root()->ChildrenNamed("add"))
        m_names.insert(feature->Attribute("feature"));
    for (const XmlElement* feature : reader.Root()->ChildrenNamed("remove"))
        m_names.erase(feature->Attribute("feature"));
    return true;
}

bool feature_enabled(const std::string& name)
{
    return Feature::Instance().IsEnabled(name);
}
