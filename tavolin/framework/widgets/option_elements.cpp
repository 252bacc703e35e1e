#include "tavolin/framework/widgets/option_elements.h"

#include "platform/toolbox/port.h"
#include "tavolin/commands/document_commands.h"

#include <cstdlib>

namespace Framework
{

void ReopenDocuments::FinishLoading()
{
    Object::FinishLoading();
    reopen_documents_switch() = IsEnabled();
}

void PaletteBackground::LoadAttributes(AttributeMap& attributes)
{
    const std::string& text = attributes["color"];
    if (text.empty())
        return;
    const auto colour = uint32_t(std::strtoul(text.c_str(), nullptr, 16));
    Qmw_SetBackgroundColor((colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF));
}

} // namespace Framework
