#include "tavolin/materials/paper_instead.h"

#include "tavolin/engine/paper_grain.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/scripts/script_commands.h"

namespace
{

template <class Paper>
bool select_unrecorded(const Paper& paper)
{
    const ScriptRecordingPause pause;
    return select_paper(paper);
}

} // namespace

PaperInstead::PaperInstead(const std::string& name)
    : m_name(get_current_paper().name), m_texture(current_paper_texture()), m_selected(select_unrecorded(name))
{
}

PaperInstead::~PaperInstead()
{
    if ((m_name.empty() || !select_unrecorded(m_name)) && m_texture)
        select_unrecorded(*m_texture);
}
