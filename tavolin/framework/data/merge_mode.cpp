#include "tavolin/framework/data/merge_mode.h"

#include "riplib/combine_methods.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/document/canvas.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/upcalls/command_scope.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr const char* source_name = "current-merge-mode";

constexpr std::pair<const wchar_t*, int16_t> modes[] = {
    {L"alg_opacity", normal_method},        {L"alg_dye_absorption", dye_method},    {L"alg_dissolve", dissolve_method},
    {L"alg_multiply", multiply_method},     {L"alg_screen", screen_method},         {L"alg_overlay", overlay_method},
    {L"alg_soft_light", soft_light_method}, {L"alg_hard_light", hard_light_method}, {L"alg_darken", darken_method},
    {L"alg_lighten", lighten_method},       {L"alg_difference", difference_method},
};

int16_t method_of(const std::wstring& name)
{
    const auto found = std::ranges::find_if(modes, [&](const auto& mode) { return name == mode.first; });
    return found == std::end(modes) ? int16_t(normal_method) : found->second;
}

// What is shown of the layer doesn't change it.
class MergeModeDataSource : public DataBinding::IDataListener
{
public:
    void Show(int16_t method)
    {
        const auto found = std::ranges::find(modes, method, &std::pair<const wchar_t*, int16_t>::second);
        m_showing = true;
        DataBinding::set_source_value<std::wstring>(source_name,
                                                    found == std::end(modes) ? modes[0].first : found->first);
        m_showing = false;
    }

    void OnDataChanged(DataBinding::IDataSource* source) override
    {
        const auto* const name = dynamic_cast<DataBinding::TypedDataSource<std::wstring>*>(source);
        canvas* const document = current_document();
        if (!m_showing && name && document && CommandScope::Settle())
            set_selected_layers_method(*document, method_of(name->GetValue()));
    }

private:
    bool m_showing = false;
};

MergeModeDataSource& merge_mode()
{
    static auto* const listener = new MergeModeDataSource; // as long as its source
    return *listener;
}

} // namespace

void create_merge_mode_source()
{
    if (DataBinding::IDataSource* source = DataBinding::DataSourceRegistry::Instance().Find(std::string(source_name)))
        source->AddListener(&merge_mode(), false);
}

void set_merge_mode_name(int16_t method)
{
    merge_mode().Show(method);
}
