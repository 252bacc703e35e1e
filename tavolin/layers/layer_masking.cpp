#include "tavolin/layers/layer_masking.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <memory>
#include <utility>

namespace
{

constexpr uint16_t masking_opcode = 99;
constexpr int16_t first_recorded = 1; // records count from here

void store(canvas& document, layer& object, bool on, bool inverted)
{
    object.masking_on = on;
    object.masking_inverted = inverted;
    if (document.current_layer == &object) {
        document.masking_on = on;
        document.masking_inverted = inverted;
    }
    note_layer_changed(&document, &object);
}

class MaskingChange : public UndoChange
{
public:
    MaskingChange(canvas& document, layer& object)
        : m_document(document), m_object(object), m_on(object.masking_on), m_inverted(object.masking_inverted)
    {
    }

    void Swap(bool, Rect&) override
    {
        const bool on = std::exchange(m_on, m_object.masking_on);
        const bool inverted = std::exchange(m_inverted, m_object.masking_inverted);
        store(m_document, m_object, on, inverted);
    }

private:
    canvas& m_document;
    layer& m_object;
    bool m_on, m_inverted;
};

// --- Scripts: of the layer, or formerly of what lies behind it, which changes nothing

void put_masking(ScriptSession& session, bool of_layer, int16_t value)
{
    session_put_header(session, {masking_opcode, of_layer, 10});
    session_put_short(session, value);
}

void play_masking(bool of_layer, int16_t value)
{
    canvas& document = *current_document();
    const int state = value - first_recorded;
    if (of_layer && state >= int(LayerMasking::Ignored) && state <= int(LayerMasking::Used))
        set_layer_masking(document, *document.current_layer, LayerMasking(state));
}

bool masking_command(const ScriptCall& call)
{
    constexpr const char* keywords[] = {"floating_background_masking", "floating_item_masking"};
    const bool of_layer = call.header.word2 & 1;
    int16_t value = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword_unique(keywords[1], masking_command, true);
        register_script_keyword_unique(keywords[0], masking_command, false);
        register_script_opcode(masking_opcode, masking_command, ScriptNeeds::Picture | ScriptNeeds::CurrentLayer);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadShort("", value, 1, 3) || !call.text->ExpectEnd())
            return false;
        put_masking(*call.session, call.first_mark, value);
        return true;
    case ScriptMode::PrintText:
        return session_get_short(*call.session, value) && script_print_name_int(keywords[of_layer], value);
    case ScriptMode::PlayBack:
        if (!session_get_short(*call.session, value))
            return false;
        play_masking(of_layer, value);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {masking_command};

} // namespace

LayerMasking get_layer_masking_mode(const cruiser* object)
{
    const layer* const masked = as_blended_layer(const_cast<cruiser*>(object));
    if (!masked || !masked->masking_on)
        return LayerMasking::Ignored;
    return masked->masking_inverted ? LayerMasking::Reversed : LayerMasking::Used;
}

void set_layer_masking(canvas& document, cruiser& object, LayerMasking masking)
{
    layer* const masked = as_blended_layer(&object);
    if (!masked)
        return;
    if (get_layer_masking_mode(masked) != masking) {
        if (refuse_locked_layer(&object))
            return;
        DocumentChange change(document);
        prepare_undo_kind(&document, UndoKind::LayerMasking, int16_t(masking_opcode), false);
        undo_entry_add_change(std::make_unique<MaskingChange>(document, *masked));
        store(document, *masked, masking != LayerMasking::Ignored, masking == LayerMasking::Reversed);
        change.IsDrawn();
        change.Finish();
    }
    record_script_header({masking_opcode, 1, 10});
    record_script_short(int16_t(int(masking) + first_recorded));
}
