#include "tavolin/brushes/brush_command.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/upcalls/current_tool.h"

#include <stdexcept>

namespace Mivex::Daubery::Commands
{

CCmdSetBrush::CCmdSetBrush(std::string library, std::string category, std::string label, std::string variant)
    : library(std::move(library)), category(std::move(category)), label(std::move(label)), variant(std::move(variant))
{
    if (this->variant.empty())
        throw std::invalid_argument("Bad Var Name");
}

std::wstring CCmdSetBrush::Label() const
{
    return utf8_to_w(label.empty() ? variant : label);
}

void CCmdSetBrush::Run()
{
    if (select_library_category_variant({library, category, variant}, true))
        take_up_brush();
}

} // namespace Mivex::Daubery::Commands
