#include "tavolin/brushes/tool_brush_sources.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/brushes/variant_swap.h"

namespace
{

struct SizeOfToolBrush {
    static constexpr char name[] = "brush-substitution-radius";
    static Fixed Read(const BrushVariant& brush) { return fixed_log(to_fixed(brush.radius)); }
    static void Write(BrushVariant& brush, Fixed value) { brush.radius = float(fixed_exp(value) / 65536.0); }
};

struct OpacityOfToolBrush {
    static constexpr char name[] = "brush-substitution-opacity";
    static Fixed Read(const BrushVariant& brush) { return to_fixed(brush.opacity); }
    static void Write(BrushVariant& brush, Fixed value) { brush.opacity = float(value / 65536.0); }
};

template <class Value>
class BoundValue : public DataBinding::IDataListener
{
public:
    void Publish(const BrushVariant& brush)
    {
        DataBinding::TypedDataSource<int32_t>* const source = DataBinding::find_source<int32_t>(Value::name);
        if (!source) // before the start, and after the end
            return;
        if (!std::exchange(m_listens, true))
            source->AddListener(this, false);
        source->SetValue(Value::Read(brush));
    }

    void OnDataChanged(DataBinding::IDataSource* source) override
    {
        const Fixed value = dynamic_cast<DataBinding::TypedDataSource<int32_t>&>(*source).GetValue();
        BrushVariant* const brush = get_variant_swap().ToolVariant();
        if (brush && value != Value::Read(*brush)) // else it was told from here
            Value::Write(*brush, value);
    }

private:
    bool m_listens = false;
};

} // namespace

void publish_tool_brush()
{
    // They end with the program.
    static auto& size = *new BoundValue<SizeOfToolBrush>;
    static auto& opacity = *new BoundValue<OpacityOfToolBrush>;
    if (const BrushVariant* const brush = get_variant_swap().ToolVariant()) {
        size.Publish(*brush);
        opacity.Publish(*brush);
    }
}
