#include "tavolin/effects/surface/surface_lighting.h"

#include "platform/renderer/impasto.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/document/canvas.h"
#include "tavolin/effects/surface/light_controls.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/tool_in_dialog.h"

#include <optional>

namespace
{

constexpr int16_t dialog_id = 299, brush_cursor = 2;
enum Item : int16_t {
    kAmount = 3,
    kShine = 4,
    kPicture = 5,
    kReflection = 6,
    kBall = 7,
    kBrightness = 8,
    kConcentration = 9,
    kExposure = 10,
    kBallExposure = 11,
    kLightColour = 12,
    kShowLights = 13,
    kShowRelief = 14,
};
constexpr Fixed one = 0x10000;

class SurfaceLightingDialog : public EffectDialog
{
public:
    SurfaceLightingDialog(canvas& document, bool shown_before)
        : EffectDialog(dialog_id, nullptr, EffectTarget(document, document, document.Whole())),
          m_document(document),
          m_map(impasto_map_of(document)),
          m_before(m_map),
          m_shown_before(shown_before),
          m_lights(*this, m_map,
                   {kBall, kBrightness, kConcentration, kExposure, kBallExposure, kLightColour, kShowLights},
                   [this] { m_document.UpdateView(); })
    {
        if (!IsReady())
            return;
        m_amount = Fixed(m_map.amount * int64_t(one) / 100);
        m_shine = m_map.shine * 16;
        m_picture = m_map.picture * 16;
        m_reflection = m_map.reflection * 16;
        m_relief = m_document.impasto_display;
        constexpr DialogSlider::Range part = {0, one, one / 100};
        AddSlider(kAmount, {0, 2 * one, one / 100}, m_amount, slider_text_percent, 55);
        AddSlider(kShine, part, m_shine, slider_text_percent, 103);
        AddSlider(kPicture, part, m_picture, slider_text_percent, 104);
        AddSlider(kReflection, part, m_reflection, slider_text_percent, 119);
        m_lights.AddToDialog();
        AddCheckBox(kShowRelief, m_relief);
        AddPicturePresses(brush_cursor, [this](Point press) { use_tool_in_dialog(m_document.window, press); });
        changed = [this] { TakeControls(); };
        if (last_place())
            move_window_on_screen(Dialog(), last_place()->h, last_place()->v);
    }

    // False, and everything is as it was.
    bool Ask()
    {
        const bool accepted = Run();
        last_place() = window_global_origin(Dialog());
        if (!accepted) {
            m_map = m_before;
            m_map.compute_map();
            show_impasto(m_document, m_shown_before);
        }
        return accepted;
    }

    bool TurnsRelief() const { return m_document.impasto_display != m_shown_before; }

private:
    static std::optional<Point>& last_place()
    {
        static std::optional<Point> place;
        return place;
    }

    void TakeControls()
    {
        m_map.amount = int16_t((int64_t(m_amount) * 100 + 0x8000) >> 16);
        m_map.shine = int16_t(m_shine >> 4);
        m_map.picture = int16_t(m_picture >> 4);
        m_map.reflection = int16_t(m_reflection >> 4);
        m_lights.Take();
        m_lights.DrawBall();
        show_impasto(m_document, m_relief != 0);
    }

    bool FilterKey(uint8_t character, const EventRecord& event) override
    {
        if (event.modifiers & cmdKey && (character == 'z' || character == 'y')) {
            character == 'z' ? undo_last(false) : redo_last();
            return true;
        }
        return m_lights.DeleteByKey(character);
    }

    canvas& m_document;
    CEmap& m_map;
    const CEmap m_before;
    const bool m_shown_before;
    LightControls m_lights;
    Fixed m_amount = 0, m_shine = 0, m_picture = 0, m_reflection = 0; // 1.0: all of it
    int16_t m_relief = 0;
};

} // namespace

void surface_lighting_dialog()
{
    canvas* const document = current_document();
    if (!document)
        return;
    const bool has_depth = database_ref_is_valid(document->depth_plane), shown = document->impasto_display;
    if (!ensure_impasto_map(document))
        return;
    if (!has_depth)
        show_impasto(*document, true);
    const uint64_t change_before = document->last_change;
    SurfaceLightingDialog dialog(*document, shown);
    if (!dialog.IsReady() || !dialog.Ask()) {
        // Or what floats from here on counts as relief. Strokes that were painted beside the dialog keep theirs.
        if (!has_depth && document->last_change == change_before)
            release_database_ref(document->depth_plane);
        return;
    }
    record_impasto_lighting(*document->impasto_map);
    if (dialog.TurnsRelief())
        record_impasto_toggle(document->impasto_display);
    render_document_liquid_ink_layers();
    DocumentChange(*document).Finish();
}
