#include "platform/screen/x11/keys.h"

#include "platform/screen/clock.h"
#include "platform/toolbox/text.h"
#include "platform/windows/input.h"

#include <X11/XKBlib.h>
#include <X11/keysym.h>

#include <algorithm>
#include <iterator>
#include <memory>
#include <utility>

namespace x11
{
namespace
{
constexpr uint64_t patience = 500; // milliseconds that a method may take to give a key back

struct KeyRow {
    KeySym symbol;
    int key;
};

constexpr KeyRow special_keys[] = {
    {XK_BackSpace, VK_BACKSPACE},
    {XK_Tab, VK_TAB},
    {XK_ISO_Left_Tab, VK_TAB},
    {XK_Return, VK_RETURN},
    {XK_KP_Enter, VK_ENTER},
    {XK_Escape, VK_ESCAPE},
    {XK_space, VK_SPACE},
    {XK_Shift_L, VK_SHIFT},
    {XK_Shift_R, VK_SHIFT},
    {XK_Control_L, VK_CONTROL},
    {XK_Control_R, VK_CONTROL},
    {XK_Alt_L, VK_MENU},
    {XK_Alt_R, VK_MENU},
    {XK_Meta_L, VK_MENU},
    {XK_ISO_Level3_Shift, 0},
    {XK_Caps_Lock, VK_CAPITAL},
    {XK_Num_Lock, VK_NUMLOCK},
    {XK_Pause, VK_PAUSE},
    {XK_Prior, VK_PAGEUP},
    {XK_Next, VK_PAGEDOWN},
    {XK_End, VK_END},
    {XK_Home, VK_HOME},
    {XK_Left, VK_LEFT},
    {XK_Up, VK_UP},
    {XK_Right, VK_RIGHT},
    {XK_Down, VK_DOWN},
    {XK_Insert, VK_INSERT},
    {XK_Delete, VK_DELETE},
    {XK_Help, VK_HELP},
    {XK_Menu, VK_APPS},
    {XK_KP_Multiply, VK_MULTIPLY},
    {XK_KP_Add, VK_ADD},
    {XK_KP_Subtract, VK_SUBTRACT},
    {XK_KP_Decimal, VK_DECIMAL},
    {XK_KP_Separator, VK_DECIMAL},
    {XK_KP_Divide, VK_DIVIDE},
    {XK_KP_Page_Up, VK_PAGEUP},
    {XK_KP_Page_Down, VK_PAGEDOWN},
    {XK_KP_End, VK_END},
    {XK_KP_Home, VK_HOME},
    {XK_KP_Left, VK_LEFT},
    {XK_KP_Up, VK_UP},
    {XK_KP_Right, VK_RIGHT},
    {XK_KP_Down, VK_DOWN},
    {XK_KP_Insert, VK_INSERT},
    {XK_KP_Delete, VK_DELETE},
    {XK_period, VK_OEM_PERIOD},
    {XK_comma, VK_OEM_COMMA},
    {XK_minus, VK_OEM_MINUS},
    {XK_equal, VK_OEM_PLUS},
    {XK_plus, VK_OEM_PLUS},
    {XK_semicolon, VK_OEM_SEMICOLON},
    {XK_slash, VK_OEM_SLASH},
    {XK_grave, VK_OEM_GRAVE},
    {XK_bracketleft, VK_OEM_BRACKET_LEFT},
    {XK_backslash, VK_OEM_BACKSLASH},
    {XK_bracketright, VK_OEM_BRACKET_RIGHT},
    {XK_apostrophe, VK_OEM_QUOTE},
    {XK_less, VK_OEM_LESS},
};

// -1: no code of its own.
int code_of(KeySym symbol)
{
    if (symbol >= XK_a && symbol <= XK_z)
        return int(symbol - XK_a) + 'A';
    if ((symbol >= XK_A && symbol <= XK_Z) || (symbol >= XK_0 && symbol <= XK_9))
        return int(symbol);
    if (symbol >= XK_F1 && symbol <= XK_F15)
        return int(symbol - XK_F1) + VK_F1;
    if (symbol >= XK_KP_0 && symbol <= XK_KP_9)
        return int(symbol - XK_KP_0) + VK_NUMPAD0;
    const auto found = std::find_if(std::begin(special_keys), std::end(special_keys),
                                    [symbol](const KeyRow& row) { return row.symbol == symbol; });
    return found == std::end(special_keys) ? -1 : found->key;
}

constexpr char chosen_method[] = "", accents_only[] = "@im=none";

bool is_digit(KeySym symbol)
{
    return symbol >= XK_0 && symbol <= XK_9;
}
} // namespace

Keyboard::Keyboard(const Connection& connection) : m_connection(connection)
{
    XkbSetDetectableAutoRepeat(connection.display, 1, nullptr);
    if (XkbQueryExtension(connection.display, nullptr, &m_first_event, nullptr, nullptr, nullptr))
        XkbSelectEventDetails(connection.display, XkbUseCoreKbd, XkbStateNotify, XkbModifierStateMask,
                              XkbModifierStateMask);
    LearnPlaces();
    UseMethod(chosen_method);
    if (!m_method)
        WaitForMethod();
}

Keyboard::~Keyboard()
{
    CloseMethod();
}

void Keyboard::UseMethod(const char* modifiers)
{
    XSetLocaleModifiers(modifiers);
    m_method = XOpenIM(m_connection.display, nullptr, nullptr, nullptr);
    if (!m_method)
        return;
    XIMCallback ends = {XPointer(this), MethodEnds};
    XSetIMValues(m_method, XNDestroyCallback, &ends, nullptr);
    m_context = XCreateIC(m_method, XNInputStyle, XIMPreeditNothing | XIMStatusNothing, XNClientWindow,
                          m_connection.window, XNFocusWindow, m_connection.window, nullptr);
    if (m_context) // a new one takes keys until it is told
        (m_has_focus ? XSetICFocus : XUnsetICFocus)(m_context);
}

void Keyboard::CloseMethod()
{
    if (m_context)
        XDestroyIC(m_context);
    if (m_method)
        XCloseIM(m_method);
    m_context = nullptr;
    m_method = nullptr;
}

void Keyboard::WaitForMethod()
{
    UseMethod(accents_only);
    XSetLocaleModifiers(chosen_method);
    XRegisterIMInstantiateCallback(m_connection.display, nullptr, nullptr, nullptr, MethodBegins, XPointer(this));
}

void Keyboard::MethodBegins(Display* display, XPointer keyboard, XPointer)
{
    Keyboard& self = *reinterpret_cast<Keyboard*>(keyboard);
    XUnregisterIMInstantiateCallback(display, nullptr, nullptr, nullptr, MethodBegins, keyboard);
    self.CloseMethod();
    self.UseMethod(chosen_method);
    if (!self.m_method)
        self.UseMethod(accents_only);
}

// What it had is freed already.
void Keyboard::MethodEnds(XIM, XPointer keyboard, XPointer)
{
    Keyboard& self = *reinterpret_cast<Keyboard*>(keyboard);
    self.m_context = nullptr;
    self.m_method = nullptr;
    self.WaitForMethod();
}

void Keyboard::SetFocus(bool focused)
{
    if (std::exchange(m_has_focus, focused) == focused || !m_context)
        return;
    if (focused)
        XSetICFocus(m_context);
    else
        XUnsetICFocus(m_context);
}

bool Keyboard::GiveToMethod(XEvent& event)
{
    const bool taken = XFilterEvent(&event, 0);
    const bool is_key = event.type == KeyPress || event.type == KeyRelease;
    if (is_key && taken) {
        m_given = event.xkey;
        m_given_at = clock_milliseconds();
    } else if (is_key && event.type == m_given.type && event.xkey.time == m_given.time) {
        m_given_at = 0;
    }
    return taken;
}

bool Keyboard::MethodHasKey() const
{
    return m_given_at != 0 && clock_milliseconds() - m_given_at < patience;
}

// A key that is the same in all layouts has one group only.
KeySym Keyboard::Symbol(unsigned keycode, unsigned group, unsigned level) const
{
    const auto symbol = [&](unsigned in_group, unsigned at) {
        return XkbKeycodeToKeysym(m_connection.display, KeyCode(keycode), int(in_group), int(at));
    };
    return symbol(group, 0) == NoSymbol ? symbol(0, level) : symbol(group, level);
}

// The layout in use, if it has Latin letters, or else the first other one that has.
std::optional<unsigned> Keyboard::LatinGroup(unsigned in_use) const
{
    const auto has_letters = [this](unsigned group) {
        for (int keycode = 8; keycode < 256; ++keycode)
            if (XkbKeycodeToKeysym(m_connection.display, KeyCode(keycode), int(group), 0) == XK_a)
                return true;
        return false;
    };
    for (const unsigned group : {in_use, 0u, 1u, 2u, 3u})
        if (has_letters(group))
            return group;
    return {};
}

void Keyboard::LearnPlaces()
{
    struct Row {
        const char *name, *plain, *shifted;
    };
    constexpr Row rows[] = {{"AE", "1234567890-=", "!@#$%^&*()_+"},
                            {"AD", "qwertyuiop[]", "QWERTYUIOP{}"},
                            {"AC", "asdfghjkl;'", "ASDFGHJKL:\""},
                            {"AB", "zxcvbnm,./", "ZXCVBNM<>?"}};
    m_places = {};
    const std::unique_ptr<XkbDescRec, void (*)(XkbDescPtr)> keyboard(
        XkbGetMap(m_connection.display, 0, XkbUseCoreKbd),
        [](XkbDescPtr description) { XkbFreeKeyboard(description, XkbAllComponentsMask, True); });
    if (!keyboard || XkbGetNames(m_connection.display, XkbKeyNamesMask, keyboard.get()) != Success)
        return;
    for (size_t keycode = keyboard->min_key_code; keycode <= keyboard->max_key_code; ++keycode) {
        const std::string name(keyboard->names->keys[keycode].name, XkbKeyNameLength);
        if (name == "TLDE")
            m_places[keycode] = {'`', '~'};
        else if (name == "BKSL")
            m_places[keycode] = {'\\', '|'};
        for (const Row& row : rows)
            for (size_t i = 0; row.plain[i]; ++i)
                if (name == row.name + std::string(i < 9 ? "0" : "") + std::to_string(i + 1))
                    m_places[keycode] = {row.plain[i], row.shifted[i]};
    }
}

void Keyboard::TakeMapping(XMappingEvent& event)
{
    XRefreshKeyboardMapping(&event);
    LearnPlaces();
}

int Keyboard::Code(const XKeyEvent& event) const
{
    if (event.keycode == 0)
        return VK_PROCESSKEY; // text that an input method has composed
    const unsigned in_use = XkbGroupForCoreState(event.state);
    // The number pad follows Num Lock; a row of digits behind Shift still counts as digits.
    if (const KeySym on_pad = Symbol(event.keycode, in_use, 1); IsKeypadKey(on_pad) && event.state & Mod2Mask)
        return code_of(on_pad);
    const std::optional<unsigned> latin = LatinGroup(in_use);
    if (const char plain = m_places[event.keycode & 0xFF].plain; plain && !latin)
        return code_of(KeySym(plain));
    const unsigned group = latin.value_or(in_use);
    if (const KeySym shifted = Symbol(event.keycode, group, 1); is_digit(shifted))
        return int(shifted);
    for (const unsigned candidate : {group, 0u, 1u})
        if (const int code = code_of(Symbol(event.keycode, candidate, 0)); code >= 0)
            return code;
    return VK_PROCESSKEY;
}

// What the key would type in a layout with Latin letters; 0: the one in use has them, or it types no sign.
char Keyboard::LatinCharacter(const XKeyEvent& event) const
{
    const unsigned in_use = XkbGroupForCoreState(event.state);
    const std::optional<unsigned> latin = LatinGroup(in_use);
    if (latin == in_use)
        return 0;
    if (!latin) {
        const Place& place = m_places[event.keycode & 0xFF];
        return event.state & ShiftMask ? place.shifted : place.plain;
    }
    const unsigned levels = event.state & (ShiftMask | XkbKeysymToModifiers(m_connection.display, XK_ISO_Level3_Shift));
    unsigned used = 0;
    KeySym symbol = NoSymbol;
    XkbLookupKeySym(m_connection.display, KeyCode(event.keycode), XkbBuildCoreState(levels, *latin), &used, &symbol);
    return symbol > XK_space && symbol <= XK_asciitilde ? char(symbol) : char(0);
}

CommandKey Keyboard::ForCommands(const XKeyEvent& event) const
{
    const int code = Code(event);
    const bool third_sign = event.state & XkbKeysymToModifiers(m_connection.display, XK_ISO_Level3_Shift);
    return {LatinCharacter(event), code >= '0' && code <= '9' && !third_sign ? char(code) : char(0)};
}

std::wstring Keyboard::Text(XKeyEvent event) const
{
    if (event.state & (ControlMask | Mod1Mask))
        if (const char character = LatinCharacter(event))
            return {wchar_t(character)};
    std::string text(256, 0);
    KeySym symbol = 0;
    int status = 0;
    event.state &= ~unsigned(ControlMask); // a letter stays the letter
    const auto look_up = [&] {
        return m_context ? Xutf8LookupString(m_context, &event, text.data(), int(text.size()), &symbol, &status)
                         : XLookupString(&event, text.data(), int(text.size()), &symbol, nullptr);
    };
    int length = look_up();
    if (status == XBufferOverflow) { // a whole sentence
        text.resize(size_t(length));
        length = look_up();
    }
    if (length <= 0 || (length == 1 && text.front() == 0x7F))
        return {};
    return utf8_to_wide(text.substr(0, size_t(length)));
}

bool Keyboard::SwitchesLayout(const XKeyEvent& event) const
{
    unsigned used = 0;
    KeySym symbol = NoSymbol;
    XkbLookupKeySym(m_connection.display, KeyCode(event.keycode), event.state, &used, &symbol);
    return symbol >= XK_ISO_Group_Latch && symbol <= XK_ISO_Last_Group_Lock;
}

std::set<int> Keyboard::Held() const
{
    XkbStateRec state{};
    XkbGetState(m_connection.display, XkbUseCoreKbd, &state);
    char keys[32] = {};
    XQueryKeymap(m_connection.display, keys);
    std::set<int> held;
    XKeyEvent event{};
    event.state = XkbBuildCoreState(state.mods, state.group);
    for (event.keycode = 8; event.keycode < 256; ++event.keycode)
        if (keys[event.keycode / 8] & 1 << event.keycode % 8)
            held.insert(Code(event));
    return held;
}

std::optional<unsigned> Keyboard::ChangedModifiers(const XEvent& event) const
{
    const auto& change = reinterpret_cast<const XkbEvent&>(event);
    if (m_first_event == 0 || event.type != m_first_event || change.any.xkb_type != XkbStateNotify)
        return {};
    return change.state.mods;
}

bool Keyboard::IsLeftBehind(int key, unsigned modifier, bool keys_were_taken) const
{
    XkbStateRec state{};
    XkbGetState(m_connection.display, XkbUseCoreKbd, &state);
    return state.base_mods & modifier && (keys_were_taken || !Held().contains(key));
}
} // namespace x11
