#pragma once

namespace Drafton
{

class NewPageBookDialogData;

// Both show and change the values of `data`. False: cancelled.
bool run_new_page_dialog(NewPageBookDialogData& data);
bool run_new_sketchbook_dialog(NewPageBookDialogData& data); // also asks for a name and a place

} // namespace Drafton
