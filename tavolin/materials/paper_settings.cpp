#include "tavolin/materials/paper_settings.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/materials/paper_library.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

namespace
{

constexpr OSType state_type = 'PDTA';
constexpr size_t state_size = 16;

using GrainStates = std::map<std::string, GrainState>;

struct InPaperFile : ResFileScope {
    InPaperFile() : ResFileScope(paper_library_refnum()) {}
};

GrainStates read_states()
{
    GrainStates states;
    if (paper_library_refnum() == -1)
        return states;
    const InPaperFile file;
    const int16_t count = CountResources(state_type);
    for (int16_t i = 1; i <= count; ++i) {
        const Handle record = Get1IndResource(state_type, i);
        if (!record || !*record || GetHandleSize(record) < int64_t(state_size))
            continue;
        uint8_t name[256] = {};
        GetResInfo(record, nullptr, nullptr, name);
        const std::span<const uint8_t> fields(*record, state_size);
        states[std::string(reinterpret_cast<const char*>(name) + 1, name[0])] = {
            get_native<int32_t>(fields, 0) != 0, get_native<Fixed>(fields, 4), get_native<Fixed>(fields, 8),
            get_native<Fixed>(fields, 12)};
    }
    return states;
}

std::optional<GrainStates>& loaded_states()
{
    static std::optional<GrainStates> states;
    return states;
}

std::optional<GrainStates>& kept_states()
{
    static std::optional<GrainStates> states;
    return states;
}

GrainStates& states()
{
    std::optional<GrainStates>& loaded = loaded_states();
    if (!loaded)
        loaded = read_states();
    return *loaded;
}

void remove_records()
{
    for (int16_t i = CountResources(state_type); i > 0; --i)
        delete_resource(Get1IndResource(state_type, i));
}

void add_record(int16_t id, const std::string& name, const GrainState& state)
{
    const Handle record = NewHandle(int64_t(state_size));
    if (!record)
        return;
    const std::span<uint8_t> fields(*record, state_size);
    put_native(fields, 0, int32_t(state.inverted));
    put_native(fields, 4, state.scale);
    put_native(fields, 8, state.contrast);
    put_native(fields, 12, state.brightness);
    uint8_t text[256];
    text[0] = uint8_t(std::min<size_t>(name.size(), 255));
    std::copy_n(name.begin(), text[0], text + 1);
    AddResource(record, state_type, id, text);
}

} // namespace

void remember_grain_state()
{
    const PaperRecord& paper = get_current_paper();
    if (!paper.name.empty())
        states()[paper.name] = GrainState(paper);
}

GrainState fetch_grain_state(const std::string& paper)
{
    GrainState state = states()[paper];
    const auto sound = [](Fixed value, Fixed least, Fixed most, Fixed usual) {
        return value >= least && value <= most ? value : usual;
    };
    state.scale = sound(state.scale, 0x4000, 0x40000, 0x10000);
    state.contrast = sound(state.contrast, 0, 0x40000, 0x10000);
    state.brightness = sound(state.brightness, 0, 0x10000, 0x8000);
    return state;
}

void rename_grain_state(const std::string& before, const std::string& now)
{
    remember_grain_state();
    auto state = states().extract(before);
    if (!state || now.empty())
        return;
    states().erase(now);
    state.key() = now;
    states().insert(std::move(state));
}

void save_grain_states()
{
    remember_grain_state();
    if (paper_library_refnum() == -1)
        return;
    RenewResFile(paper_library_refnum());
    const InPaperFile file;
    remove_records();
    int16_t id = 0;
    for (const auto& [name, state] : states())
        add_record(id++, name, state);
    UpdateResFile(paper_library_refnum());
}

void forget_grain_states()
{
    get_current_paper().name.clear(); // the next library may have one of that name, set otherwise
    loaded_states().reset();
    kept_states().reset();
}

void keep_grain_states()
{
    remember_grain_state();
    kept_states() = states();
}

void bring_back_grain_states()
{
    if (kept_states())
        loaded_states() = std::exchange(kept_states(), {});
}
