#include "tavolin/brushes/brush_command.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/upcalls/current_tool.h"

#include <stdexcept>

namespace Mivex::Daubery::Commands
{

CCmdSetBrush::CCmdSetBrush(std::string library, std::string category, std::string label, std::string variant)
    : m_library(std::move(library)),
      m_category(std::move(category)),
      m_label(std::move(label)),
      m_variant(std::move(variant))
{
    if (this->m_variant.empty())
        throw std::invalid_argument("Bad Var Name");
}

std::wstring CCmdSetBrush::Label() const
{
    return utf8_to_w(m_label.empty() ? m_variant : m_label);
}

void CCmdSetBrush::Run()
{
    if (select_library_category_variant({m_library, m_category, m_variant}, true))
        take_up_brush();
}

} // namespace Mivex::Daubery::Commands
