#include "platform/toolbox/paths.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/materials/attribute_library.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tests/tavolin/materials/contents.h"

#include <utility>

TEST_F(Contents, DamagedLibrariesGiveWayAndAreKept)
{
    const std::string patterns = "Patterns/Patterns.patterns", images = "Images.portfolio";
    fs::create_directories(Shipped("Patterns"));
    ASSERT_TRUE(AttrLibrary::Create(to_wide(Shipped(patterns)), AttrLibrary::pattern_type));
    ASSERT_TRUE(AttrLibrary::Create(to_wide(Shipped(images)), AttrLibrary::portfolio_type));
    const fs::path own = GetContentsManager().GetFolderPath(FolderKind::User);
    const std::string files[] = {patterns, images, "Scripts.scripts"};
    const std::string damaged(200000, 'x');
    fs::create_directories(own / "Patterns");
    for (const std::string& file : files)
        Write(own / file, damaged);
    close_material_libraries();
    damaged_contents().clear();

    EXPECT_TRUE(open_last_material_library(MaterialKind::Patterns));
    EXPECT_TRUE(portfolio_library());
    EXPECT_TRUE(open_last_script_library());
    close_material_libraries();
    close_script_library();
    for (const std::string& file : files)
        EXPECT_EQ(Read(own / (file + ".damaged")), damaged) << file;
    EXPECT_EQ(std::exchange(damaged_contents(), {}).size(), std::size(files));
}
