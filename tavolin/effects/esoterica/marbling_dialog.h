#pragma once

struct MarblingRecipe;

// Lets the painter make a recipe, or take one that was kept. False: cancelled, and it stays.
bool marbling_dialog(MarblingRecipe& recipe);
