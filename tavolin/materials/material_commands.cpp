#include "tavolin/materials/material_commands.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/look_library.h"
#include "tavolin/materials/looks.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/resource_library.h"

namespace Mivex::Daubery::Commands
{

namespace
{

void tell_missing(bool found)
{
    if (!found)
        message_box_by_key("Material Missing");
}

} // namespace

std::wstring CLibraryCommand::Label() const
{
    return utf8_to_w(m_label);
}

void CCmdSetPaper::Run()
{
    tell_missing(select_paper(m_item));
}

void CCmdSetPattern::Run()
{
    tell_missing(select_pattern_entry(find_scripted_item(MaterialKind::Patterns, m_library, m_item)));
}

void CCmdSetNozzle::Run()
{
    tell_missing(select_nozzle_entry(find_scripted_item(MaterialKind::Nozzles, m_library, m_item)));
}

// The next two know their libraries by their paths.
void CCmdSetGrad::Run()
{
    const ResourceLibrary* const open = ResourceLibrary::Find(LibraryKind::Gradients);
    const std::wstring path = kept_library_path(utf8_to_w(m_library));
    if (open && !path.empty() && open->Path() != path)
        open_gradient_library(path);
    tell_missing(select_gradation_by_name(m_item));
}

void CCmdSetBrushLook::Run()
{
    const std::wstring path = kept_library_path(utf8_to_w(m_library));
    if (!path.empty() && look_library_path() != path)
        open_look_library(path);
    tell_missing(apply_look(m_item));
}

} // namespace Mivex::Daubery::Commands
