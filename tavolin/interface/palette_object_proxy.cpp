#include "tavolin/interface/palette_object_proxy.h"

#include "platform/windows/input.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/texts/delimited_values.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/menu_commands.h"

namespace DataBinding
{
namespace
{

uint16_t pressed_modifiers()
{
    constexpr uint8_t kHighestUp = 15;
    uint8_t keys[256] = {};
    GetKeyboardState(keys);
    return uint16_t((keys[VK_MENU] > kHighestUp ? kCommandWithAlt : 0) |
                    (keys[VK_SHIFT] > kHighestUp ? kCommandWithShift : 0) |
                    (keys[VK_CONTROL] > kHighestUp ? kCommandWithCtrl : 0));
}

struct NewSource {
    IDataSource* source = nullptr;
    PaletteObjectProxy* proxy = nullptr;
};

template <class T>
NewSource make(const std::string& name, const T& value)
{
    auto* source = new ProxyDataSource<T>(name, value);
    return {source, &source->GetProxy()};
}

NewSource make_proxy_source(const std::string& name, const std::string& type, const std::wstring& text)
{
    if (type == "bool")
        return make(name, ConversionPolicy<bool>::FromText(text));
    if (type == "short")
        return make(name, ConversionPolicy<int16_t>::FromText(text));
    if (type == "Fixed")
        return make(name, fixed_from_text(text));
    if (type == "pascal_string")
        return make(name, TNxStringUTF8(text));
    return {};
}

} // namespace

IDataSource* find_proxy_source(const std::string& name)
{
    if (!name.starts_with("proxy"))
        return nullptr;
    const std::string object = extract_delimited_value(name, "update-category='", '\'');
    const std::string command = extract_delimited_value(name, "function='", '\'');
    if (object.empty() && command.empty())
        return nullptr;
    const std::string sourceName = "ds-proxy-" + object + "-" + command;
    if (IDataSource* known = DataSourceRegistry::Instance().Find(sourceName))
        return known;

    const std::string text = extract_delimited_value(name, "default=", ';');
    const auto [source, proxy] =
        make_proxy_source(sourceName, extract_delimited_value(name, "<", '>'), text.empty() ? L"0" : mb_to_w(text));
    if (!source)
        return nullptr;
    if (!object.empty())
        proxy->SetObjectId(FindObjectIdByName(object.c_str()));
    if (!command.empty()) {
        proxy->SetCommandName(command);
        source->AddListener(proxy, false); // nobody has changed anything yet
    }
    return source;
}

EventResponder* find_event_proxy(const std::string& name)
{
    const std::string command =
        name.starts_with("proxy") ? extract_delimited_value(name, "function='", '\'') : std::string();
    if (command.empty())
        return nullptr;
    const std::string responderName = "event-proxy-" + command;
    if (EventResponder* known = EventResponderRegistry::Instance().Find(responderName))
        return known;
    auto* proxy = new PaletteObjectProxy(nullptr, responderName); // as long as the program
    proxy->SetCommandName(command);
    return proxy;
}

PaletteObjectProxy::PaletteObjectProxy(IDataSource* bound, const std::string& responderName)
    : EventResponder(responderName), m_bound(bound)
{
}

PaletteObjectProxy::~PaletteObjectProxy()
{
    register_interface_object(false, m_object_id, this);
}

void PaletteObjectProxy::SetObjectId(int16_t id)
{
    m_object_id = id;
    register_interface_object(true, id, this);
}

template <class T>
void PaletteObjectProxy::Take(const T& value)
{
    auto* const source = Bound<T>();
    if (!source)
        return;
    m_told = true;
    source->SetValue(value);
    m_told = false;
}

void PaletteObjectProxy::OnDataChanged(IDataSource*)
{
    if (!m_told)
        RunCommand();
}

bool PaletteObjectProxy::HasFixedValue() const
{
    return Bound<int32_t>();
}

bool PaletteObjectProxy::HasShortValue() const
{
    return Bound<int16_t>();
}

bool PaletteObjectProxy::HasStateValue() const
{
    return Bound<bool>();
}

bool PaletteObjectProxy::HasTextValue() const
{
    return Bound<TNxStringUTF8>();
}

Fixed PaletteObjectProxy::GetFixedValue() const
{
    const auto* source = Bound<int32_t>();
    return source ? source->GetValue() : 0;
}

int16_t PaletteObjectProxy::GetShortValue() const
{
    const auto* source = Bound<int16_t>();
    return source ? source->GetValue() : int16_t(0);
}

bool PaletteObjectProxy::GetState() const
{
    const auto* source = Bound<bool>();
    return source && source->GetValue();
}

void PaletteObjectProxy::GetText(PascalBuffer text) const
{
    if (const auto* source = Bound<TNxStringUTF8>())
        wstring_to_pstring(source->GetValue(), text);
}

void PaletteObjectProxy::SetValue(Fixed value)
{
    Take<int32_t>(value);
}

void PaletteObjectProxy::SetShortValue(int16_t value)
{
    Take<int16_t>(value);
}

void PaletteObjectProxy::SetState(bool on)
{
    Take<bool>(on);
}

void PaletteObjectProxy::SetText(ConstPascal text)
{
    Take<TNxStringUTF8>(text);
}

void PaletteObjectProxy::OnDoubleClick(intptr_t, intptr_t)
{
    if (const auto* number = Bound<int16_t>())
        return double_click_toolbox_button(number->GetValue());
    if (const auto* name = Bound<TNxStringUTF8>()) {
        uint8_t text[256];
        wstring_to_pstring(name->GetValue(), text);
        double_click_tool_by_name(text);
    }
}

void PaletteObjectProxy::RunCommand()
{
    uint8_t command[256];
    string_to_pstring(m_command, command);
    DoMenuCommand(command, this, 0, pressed_modifiers());
}

} // namespace DataBinding
