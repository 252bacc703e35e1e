#include "tests/end_to_end/replay/other_pictures.h"

#include "tavolin/cloning/clone_documents.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/document/layers.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/document_windows.h"
#include "tests/end_to_end/replay/chance.h"
#include "tests/end_to_end/replay/comparison.h"
#include "tests/end_to_end/replay/random_steps.h"

#include <algorithm>
#include <cstdio>

void OtherPictures::Open(const std::string& file)
{
    m_main = current_document();
    m_file = file;
    NewDocument wanted;
    wanted.width = 320;
    wanted.height = 240;
    open_new_document(wanted);
    fill_picture_rect(current_document(), {20, 30, 200, 250}, 0x2070C0, true, false);
    fill_picture_rect(current_document(), {90, 10, 120, 310}, 0xE09030, true, false);
    current_document()->SetFilePath(file.c_str());
    current_document()->from_file = true;
    if (!save_document(current_document(), false, false, false))
        std::fprintf(stderr, "!! no file to place\n");
    close_document(current_document(), false);
    for (int i = 0; i < 2; ++i)
        open_new_document(wanted);
    set_current_picture(m_main);
}

void OtherPictures::ComeBack()
{
    set_current_picture(m_main);
}

void OtherPictures::Close()
{
    if (current_document() == m_main)
        return;
    m_steps.Say("close");
    close_document(current_document(), false);
    if (current_document() == m_main)
        ComeBack();
}

void OtherPictures::Place()
{
    m_steps.Say("place");
    const Fixed scale = 0x4000 + m_chance.Below(0x10000);
    const TNxPoint corner = {m_chance.Below(300) * 65536, m_chance.Below(200) * 65536};
    place_file_by_path(*current_document(), m_file.c_str(),
                       {transform_at({0, 0}, corner, scale, scale), false, m_chance.Below(2) != 0});
}

void OtherPictures::Step()
{
    const AgreedCommand as_menus_do; // the tool in hand ends its work
    if (!as_menus_do)
        return;
    const std::vector<canvas*> open = open_documents();
    switch (m_chance.Below(8)) {
    case 0:
    case 1:
        m_steps.Say("other picture");
        set_current_picture(any_of(open, m_chance.Below(1000)));
        break;
    case 2:
        m_steps.Say("clone");
        do_clone();
        break;
    case 3:
        m_steps.Say("quick clone");
        quick_clone({int16_t(m_chance.Below(2)), 0, int16_t(m_chance.Below(2)), 0});
        break;
    case 4:
        return Close();
    case 5:
        return Place();
    case 6:
        if (cruiser* const current = current_document()->current_layer; current && reference_frame(*current)) {
            m_steps.Say("commit");
            commit_reference_layer(current);
        }
        break;
    default:
        m_steps.Say("back");
        ComeBack();
    }
    if (current_document() == m_main)
        ComeBack();
}

void UntouchedPictures::Keep()
{
    for (canvas* const document : open_documents()) {
        if (document == current_document())
            continue;
        document->file_name = "Painter's " + std::to_string(m_kept.size()); // or it would be taken for a recorded one
        m_kept.emplace_back(document, picture_of(*document));
    }
}

void UntouchedPictures::Tell() const
{
    const std::vector<canvas*>& open = open_documents();
    for (const auto& [document, before] : m_kept)
        if (std::ranges::find(open, document) == open.end() || picture_of(*document) != before)
            std::fprintf(stderr, "!! another picture was touched\n");
}
