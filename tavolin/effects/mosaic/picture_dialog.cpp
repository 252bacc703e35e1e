#include "tavolin/effects/mosaic/picture_dialog.h"

#include "platform/toolbox/port_scopes.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"

namespace
{

constexpr int16_t tool_cursor = 2;

} // namespace

PictureDialog::PictureDialog(int16_t dialog, canvas& document)
    : EffectDialog(dialog, nullptr, EffectTarget(document, document, document.Whole())),
      m_document(document),
      m_overlay([this](const canvas& shown) {
          if (&shown != &m_document)
              return;
          const ClipScope picture(m_document.view_state.visible_rect);
          DrawOverPicture();
      })
{
    AddPicturePresses(tool_cursor, [this](Point press) {
        if (!press_moves_view(m_document, press, Modifiers()))
            Press(press);
    });
}

void PictureDialog::SecondaryMouseOver(const EventRecord& event, Point)
{
    if (!show_view_cursor(event.modifiers))
        set_cursor(tool_cursor);
}
