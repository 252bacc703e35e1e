#include "tavolin/materials/document_paper.h"

#include "platform/toolbox/memory.h"
#include "tavolin/document/canvas.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/scripts/script_commands.h"

#include <algorithm>

namespace
{

std::optional<PaperTexture> stored_paper(const canvas& document)
{
    const Handle record = document.paper_texture;
    return record && *record ? read_paper_texture({*record, size_t(GetHandleSize(record))}, false) : std::nullopt;
}

} // namespace

void use_paper_of(canvas& document)
{
    const ScriptRecordingPause pause; // a script brings the paper back by changing the document
    const std::optional<PaperTexture> paper = stored_paper(document);
    if (!paper)
        keep_current_paper(document);
    else if (paper != current_paper_texture())
        select_paper(*paper);
}

void keep_current_paper(canvas& document)
{
    const std::optional<PaperTexture> paper = current_paper_texture();
    if (!paper || paper->colour) { // documents hold grey ones only
        document.SetPaper(nullptr);
        return;
    }
    const std::vector<uint8_t> block = write_paper_texture(*paper);
    const Handle record = NewHandle(int64_t(block.size()));
    if (record)
        std::ranges::copy(block, *record);
    document.SetPaper(record);
}
