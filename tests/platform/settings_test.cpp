#include "platform/settings/registry.h"

#include "temporary_folder.h"

#include <cstdlib>
#include <fstream>

class Settings : public testing::Test
{
protected:
    void SetUp() override { setenv("XDG_CONFIG_HOME", m_folder.Path().c_str(), 1); }
    void TearDown() override { unsetenv("XDG_CONFIG_HOME"); }

    TemporaryFolder m_folder;
};

TEST_F(Settings, ComeBackWithTheirTypes)
{
    EXPECT_FALSE(SettingsKey::Open(HKEY_CURRENT_USER, L"Software\\Maker"));
    auto key = SettingsKey::Create(HKEY_CURRENT_USER, L"Software\\Maker\\Program");
    ASSERT_TRUE(key);
    const std::wstring difficult = L"a \"b\" \\ é\n[c]";
    EXPECT_TRUE(key->WriteText(difficult, difficult));
    EXPECT_TRUE(key->WriteNumber(L"Visits", 4000000000));
    EXPECT_TRUE(key->WriteBytes(L"Place", std::vector<uint8_t>{0, 255, 16}));

    key = SettingsKey::Open(HKEY_CURRENT_USER, L"SOFTWARE\\maker\\program");
    ASSERT_TRUE(key);
    EXPECT_EQ(key->ReadText(difficult), difficult);
    EXPECT_EQ(key->ReadNumber(L"visits"), 4000000000);
    EXPECT_EQ(key->ReadBytes(L"Place"), (std::vector<uint8_t>{0, 255, 16}));
    EXPECT_EQ(key->ReadText(L"Visits"), std::nullopt);
    EXPECT_EQ(key->ValueNames().size(), 3u);
}

TEST_F(Settings, ATreeGoesWithAllItsKeys)
{
    SettingsKey::Create(HKEY_CURRENT_USER, L"Maker\\Program\\Window");
    SettingsKey::Create(HKEY_CURRENT_USER, L"Maker\\Programs");
    auto maker = SettingsKey::Open(HKEY_CURRENT_USER, L"Maker");
    ASSERT_TRUE(maker);
    EXPECT_EQ(maker->SubkeyNames(), (std::vector<std::wstring>{L"Program", L"Programs"}));
    EXPECT_TRUE(maker->RemoveTree(L"Program"));
    EXPECT_FALSE(SettingsKey::Open(HKEY_CURRENT_USER, L"Maker\\Program"));
    EXPECT_TRUE(SettingsKey::Open(HKEY_CURRENT_USER, L"Maker\\Programs"));
}

TEST_F(Settings, ADamagedLineCostsOnlyItself)
{
    SettingsKey::Create(HKEY_CURRENT_USER, L"Maker")->WriteNumber(L"Visits", 12);
    std::ofstream(m_folder / "tavolin/settings", std::ios::app) << "\"broken\"=number:x1\n\"Later\"=\"text\"\n";
    testing::internal::CaptureStderr();
    EXPECT_EQ(SettingsKey::Open(HKEY_CURRENT_USER, L"Maker")->ReadText(L"Later"), L"text");
    EXPECT_EQ(SettingsKey::Open(HKEY_CURRENT_USER, L"Maker")->ReadNumber(L"Visits"), 12u);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("settings:3"), std::string::npos);
}

TEST_F(Settings, EveryDamagedFileIsKeptBesideTheNextOne)
{
    const std::string path = m_folder / "tavolin/settings";
    SettingsKey::Create(HKEY_CURRENT_USER, L"Maker")->WriteNumber(L"Visits", 12);
    testing::internal::CaptureStderr();
    for (const std::string& kept : {path + ".damaged", path + ".damaged 2"}) {
        std::ofstream(path) << kept;
        EXPECT_TRUE(SettingsKey::Create(HKEY_CURRENT_USER, L"Maker")->WriteNumber(L"Visits", 13));
        std::string line;
        EXPECT_TRUE(std::getline(std::ifstream(kept), line));
        EXPECT_EQ(line, kept);
    }
    testing::internal::GetCapturedStderr();
    EXPECT_EQ(SettingsKey::Open(HKEY_CURRENT_USER, L"Maker")->ReadNumber(L"Visits"), 13u);
}
