#include "tavolin/base/binding/global_sources.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/binding/string_preference.h"
#include "tests/tavolin/app/scratch_folder.h"

using namespace DataBinding;

namespace
{

// The registry lives once, from the program's start to its end, so each run is a process of its own.
template <class Run>
void expect_run(const Run& run)
{
    const auto whole_run = [&] {
        create_global_sources();
        DataSourceRegistry::Instance().LoadAll();
        const bool good = run();
        DataSourceRegistry::Instance().StoreAllAndDestroy();
        std::_Exit(good ? 0 : 1);
    };
    EXPECT_EXIT(whole_run(), testing::ExitedWithCode(0), "");
}

template <class T>
bool has_value(const char* name, const T& value)
{
    const TypedDataSource<T>* source = find_source<T>(name);
    return source && source->GetValue() == value;
}

TEST(GlobalSources, KeepWhatIsMeantToLast)
{
    ScratchFolder place;
    expect_run([] {
        const bool fresh = has_value<bool>("any-brush-tool-active", true) &&
                           has_value<uint32_t>("current-paper-color", 0xFFFFFF) &&
                           has_value<bool>("show-hide-panels", true);
        set_source_value<uint32_t>("current-paper-color", 0xFF102030);
        set_source_value<uint32_t>("current-color", 1);
        set_source_value<bool>("show-hide-panels-toggle", true);
        return fresh && has_value<bool>("show-hide-panels", false);
    });
    expect_run([] {
        return has_value<uint32_t>("current-paper-color", 0xFF102030) &&
               has_value<uint32_t>("current-color", 0x55FF8000) && has_value<bool>("show-hide-panels", false);
    });
}

TEST(StringPreferences, AreSourcesThatLast)
{
    ScratchFolder place;
    expect_run([] {
        string_preference("specific_temp_file_volume").Set(L"/far/away");
        const bool found = has_value("Daubery/Preferences/specific_temp_file_volume", TNxStringUTF8(L"/far/away"));
        release_string_preferences();
        return found;
    });
    expect_run([] {
        const bool kept = string_preference("specific_temp_file_volume").Get() == L"/far/away";
        release_string_preferences();
        return kept;
    });
}

TEST(GlobalSources, AreAloneAfterTheProgramHasEnded)
{
    ScratchFolder place;
    const auto late = [] {
        DataSourceRegistry::Instance().StoreAllAndDestroy();
        DataSource<bool> source("late", true, true);
        std::_Exit(DataSourceRegistry::Instance().Find("late") ? 1 : 0);
    };
    EXPECT_EXIT(late(), testing::ExitedWithCode(0), "");
}

} // namespace
