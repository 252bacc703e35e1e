#pragma once

// Lets the file dialogs show the program's own documents and TIFF pictures, which the platform cannot read.
void show_documents_in_file_dialogs();
