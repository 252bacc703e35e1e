#include "tavolin/framework/services/click_responders.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/binding/events.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/cloning/painting_presets.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/commands/brush_steps.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/painting/brush_values.h"
#include "tavolin/palettes/layer_pictures.h"

#include <algorithm>
#include <cwchar>

namespace Framework
{

namespace
{

using Action = void (*)(const IClickSender* sender);

class ClickResponder : public DataBinding::EventResponder
{
public:
    ClickResponder(const char* name, Action action) : EventResponder(name), m_action(action) {}
    void OnClick(intptr_t sender, intptr_t) override
    {
        m_action(DataBinding::event_sender<const IClickSender>(sender));
    }

private:
    const Action m_action;
};

std::wstring text_of(const IClickSender* sender)
{
    return sender ? sender->GetValueText() : std::wstring();
}

// 0 when the text is no number; the brush keeps it within its limits.
float number_of(const IClickSender* sender)
{
    constexpr long most = 100000;
    return float(std::clamp(std::wcstol(text_of(sender).c_str(), nullptr, 10), 0L, most));
}

// Of documents to come.
bool choose_paper_color()
{
    auto* const paper = DataBinding::find_source<uint32_t>("current-paper-color");
    uint32_t chosen = 0;
    if (!paper || !pick_color_dialog(paper->GetValue(), chosen) || chosen == paper->GetValue())
        return false;
    paper->SetValue(chosen);
    return true;
}

void change_paper_color()
{
    canvas* const document = current_document();
    if (!choose_paper_color() || !document)
        return;
    document->paper_color = DataBinding::find_source<uint32_t>("current-paper-color")->GetValue();
    mark_document_modified(document, true);
    document->RefreshViewRect(document->bounds);
}

constexpr struct {
    const char* name;
    Action action;
} responders[] = {
    {"onSelectLayer", [](const IClickSender* sender) { Layers::Instance().SelectLayer(text_of(sender)); }},
    {"visibility-badge-click",
     [](const IClickSender* sender) { Layers::Instance().ToggleVisibility(text_of(sender)); }},
    {"autopainting-preset-click", [](const IClickSender* sender) { choose_painting_preset(text_of(sender)); }},
    {"current-color-click", [](const IClickSender*) { choose_main_color(); }},
    {"current-paper-color-click", [](const IClickSender*) { choose_paper_color(); }},
    {"change-paper-color-click", [](const IClickSender*) { change_paper_color(); }},
    {"paper-texture-click", [](const IClickSender* sender) { select_paper(w_to_utf8(text_of(sender))); }},
    {"brush-selector-click",
     [](const IClickSender* sender) {
         const std::wstring category = StringTable::Instance().Lookup(L"BrushDefaults", L"BrushCategory");
         if (sender)
             select_brush_variant(w_to_utf8(category), w_to_utf8(sender->GetValueText()));
     }},
    {"brush-size-selector-click",
     [](const IClickSender* sender) {
         set_brush_radius(number_of(sender) / 2);
         commit_brush_radius();
     }},
    {"brush-opacity-selector-click", [](const IClickSender* sender) { choose_brush_opacity(int(number_of(sender))); }},
};

} // namespace

void create_click_responders()
{
    for (const auto& [name, action] : responders)
        new ClickResponder(name, action); // as long as the program
}

} // namespace Framework
