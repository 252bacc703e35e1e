#pragma once

#include "platform/toolbox/quickdraw.h"

#include <vector>

// Printing. A page is drawn into a port like any other; at the end of the job the pages go to the desktop's printer, or
// into a file that the user names then.
// In place of drawing, the program may write the pages of a job in PostScript, with comments.
// Between PrOpen and PrClose PrError tells how the last step went.

enum PrintError : Err {
    kPrinterFailed = -4100,
    kPrintingStopped = 128 // by the user
};

enum PrintDeviceKind : int16_t { kRasterPrinter = 1, kPostScriptPrinter = 3 };

// Kinds for PicComment on a printer's page. The PostScript finds device units that count from the top left corner of
// the printable part, y downwards, and a font of ten units.
enum PrintComment : int16_t { kPostScriptBegin = 190, kPostScriptEnd = 191, kPostScriptText = 192 };

struct PrintRecord {
    int16_t deviceKind;
    int16_t verticalResolution, horizontalResolution; // device units per inch
    Rect page;                                        // printable part, from 0, 0
    int16_t paper;                                    // place in the list of sizes
    int16_t landscape;
    int16_t firstPage, lastPage, copies;
    int16_t spoolKind; // 1: PrPicFile prints what was spooled
    int16_t toFile;    // always where the desktop has no printing program
    int16_t noMargins; // the whole paper is printable, as in files
};
using THPrint = PrintRecord**;
using TPPrPort = GrafPort*;

void PrOpen();
void PrClose();
Err PrError();
void PrSetError(Err error);

void PrintDefault(THPrint record);
bool PrValidate(THPrint record);  // true when something had to be changed
bool PrStlDialog(THPrint record); // paper, orientation and margins; false on Cancel
bool PrJobDialog(THPrint record); // copies, which of several pages, and whether into a file

// The port is current and belongs to the job.
TPPrPort PrOpenDoc(THPrint record);
void PrOpenPage(TPPrPort port, Rect* frame_or_null);
void PrClosePage(TPPrPort port);
void PrCloseDoc(TPPrPort port);
void PrPicFile(THPrint record);

// Opens the page when it isn't open yet, and gives the part to draw next; false when no part is left.
bool Qmw_PrOpenPageBand(TPPrPort port, Rect* band);
void Qmw_SetPrintFileName(ConstPascal name);

enum PrintRequest : int16_t {
    kReadResolutions = 4,
    kSetResolution = 5,
    kDraftPages = 6,
    kWholePages = 7,
    kReadRotation = 8
};

struct PrintResolution {
    int16_t horizontal, vertical;
};

// What PrGeneral is asked, and its answer.
struct PrintGeneral {
    PrintRequest request;
    Err error = 0;
    THPrint record = nullptr;
    std::vector<PrintResolution> resolutions{}; // read: all there are, from coarse to fine
    PrintResolution resolution{};               // set
    bool rotated = false;                       // the driver turns the page by 90 degrees
};
void PrGeneral(void* request); // a PrintGeneral
