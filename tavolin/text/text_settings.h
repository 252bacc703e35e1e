#pragma once

#include "tavolin/text/text_object.h"

#include <functional>

// What the controls of the text tool show and change: the current text layer, and what new texts begin with.

const LetterStyle& text_tool_style();
LetterStyle style_of_new_texts(); // as the controls say while no text is current; else plain
LetterStyle plain_text_style();   // with the tool's font, size and alignment
void set_style_of_new_texts(TNxFont* font, const LetterStyle& style); // the text that is current stays

// A slider that is dragged changes the text at once; its release ends the undo step and is recorded.
enum class ChangeStage { Live, Final };
using TextStyleEdit = std::function<void(LetterStyle&)>;
void change_text_style(const TextStyleEdit& edit, ChangeStage stage = ChangeStage::Final);

// Some controls serve the letters or their shadow.
TextPart text_settings_for();
void set_text_settings_for(TextPart part);
const TextEffect& shown_text_effect();
void change_text_effect(const std::function<void(TextEffect&)>& edit, ChangeStage stage = ChangeStage::Final);

void set_text_shadow_state(TextShadow state); // also chooses whose settings are shown
void reset_text_tool();

void load_text_controls(const text_cruiser& layer);
void show_text_controls(); // after the current text changed by itself

// The letters' colour follows the painter's.
void apply_color_to_text(bool live);
void apply_shadow_color_to_text(uint32_t colour);
void finish_text_change();    // that was shown live
void take_back_text_change(); // or does away with its undo step

// When a document gets another size or resolution. The caller has opened the undo step.
void scale_text_layer(text_cruiser& layer, double factor);
void scale_letters(text_cruiser& layer, double factor); // that are laid out later
void relayout_text_layers(canvas& document);
