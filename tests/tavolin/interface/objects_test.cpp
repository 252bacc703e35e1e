#include "tavolin/base/binding/source_registry.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/palette_object_proxy.h"

using namespace DataBinding;

namespace
{

constexpr int16_t kTestId = 30000;

struct Slider : palette_obj {
    explicit Slider(int16_t id) : id(id) { register_interface_object(true, id, this); }
    ~Slider() override { register_interface_object(false, id, this); }
    void SetValue(Fixed set) override { value = set; }
    void SetEnabled(bool on) override { enabled = on; }

    const int16_t id;
    Fixed value = 0;
    bool enabled = true;
};

TEST(InterfaceObjects, AreChangedTogether)
{
    EXPECT_EQ(find_object_by_id(kTestId), nullptr);
    EnableObjects(false, kTestId, false);
    Slider first(kTestId);
    EXPECT_FALSE(first.enabled) << "set before it came";
    {
        Slider second(kTestId);
        SetObjectsValue(kTestId, 5, false);
        EXPECT_EQ(second.value, 5);
    }
    EXPECT_EQ(first.value, 5);
    EXPECT_EQ(find_object_by_id(kTestId), &first);
    EXPECT_EQ(get_object_short_value(kTestId), -1) << "it has another kind of value";
}

TEST(InterfaceObjects, HaveNames)
{
    EXPECT_EQ(FindObjectIdByName("Damping"), 24);
    EXPECT_EQ(FindObjectIdByName("damping"), kNoObjectId);
}

TEST(PaletteObjectProxy, JoinsNamedValuesAndInterfaceObjects)
{
    DataSourceRegistry& registry = DataSourceRegistry::Instance();
    const std::string name = "proxy <Fixed> update-category='AP Speed' default=1.5;";
    IDataSource* source = registry.Find(name);
    ASSERT_NE(source, nullptr);
    EXPECT_EQ(registry.Find(name), source);
    auto* value = find_source<int32_t>("ds-proxy-AP Speed-");
    ASSERT_NE(value, nullptr);
    EXPECT_EQ(value->GetValue(), 0x18000);
    SetObjectsValue(418, 7, false);
    EXPECT_EQ(value->GetValue(), 7);
    const palette_obj* object = find_object_by_id(418);
    value->SetValue(9);
    EXPECT_TRUE(object->HasFixedValue());
    EXPECT_EQ(object->GetFixedValue(), 9);
    EXPECT_FALSE(object->HasStateValue());
    SetObjectsValue(418, 0x18000, false); // whoever takes this number later begins with it

    struct Listener : IDataListener {
        void OnDataChanged(IDataSource*) override {}
    };
    {
        Listener listener;
        source->AddListener(&listener, false);
    }
    EXPECT_EQ(find_object_by_id(418), nullptr) << "ended with its last listener";
}

TEST(PaletteObjectProxy, AnswersClicksWithACommand)
{
    EventResponderRegistry& registry = EventResponderRegistry::Instance();
    const std::string name = "proxy: function='Toggle Variant Lock';";
    EventResponder* responder = registry.Find(name);
    ASSERT_NE(responder, nullptr);
    EXPECT_EQ(registry.Find(name), responder);
    EXPECT_EQ(registry.Find("event-proxy-Toggle Variant Lock"), responder);
    EXPECT_EQ(registry.Find("proxy: nothing"), nullptr);
    EXPECT_EQ(registry.Find("nobody"), nullptr);
}

} // namespace
