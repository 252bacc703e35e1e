#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

class palette_obj;

// Buttons of palettes, and items of menus that are made at run time, follow the state of the program by the English
// name of their command. `set_ui_state` walks those that are bound to a state (see ui_conditions.h).

enum class UiEffect { DisableWhen, DisableUnless, CheckWhen, CheckUnless, Retitle };

struct UiBindingRule {
    int16_t condition;
    UiEffect effect;
};

// What is bound: an item of a menu, or a palette's object.
struct BoundControl {
    int16_t menu_id = 0;
    int16_t item = 0;
    palette_obj* object = nullptr;

    friend bool operator==(const BoundControl&, const BoundControl&) = default;
};

// A name that is no command's binds nothing. Binding again replaces the control's earlier command.
void BindPaletteCommand(const BoundControl& control, const std::string& name);
void bind_control(const BoundControl& control, UiBindingRule rule); // one rule more
void unbind_control(const BoundControl& control);
void unbind_menu(int16_t menu_id);
void refresh_menu_state(int16_t menu_id); // after its items were enabled

// Binds a button as long as it lives: a member of the button's class.
class CommandBinding
{
public:
    CommandBinding(palette_obj& object, const std::string& name) : m_control{0, 0, &object}
    {
        BindPaletteCommand(m_control, name);
    }
    ~CommandBinding() { unbind_control(m_control); }
    CommandBinding(const CommandBinding&) = delete;

private:
    const BoundControl m_control;
};

// Enables or disables all that is bound to the command.
void enable_named_command(const std::string& name, bool on);

void enable_all_bound_palette_objects(bool on);

// Whether a control with these rules would be enabled now.
bool rules_allow(std::span<const UiBindingRule> rules);

// --- The table of commands
std::span<const UiBindingRule> binding_rules(int command_number);
int16_t primary_condition(int command_number); // -1: none
