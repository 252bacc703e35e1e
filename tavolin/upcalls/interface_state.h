#pragma once

#include <cstdint>

// Questions about the state of the program, by which menus, buttons and shortcuts are enabled, checked and named.
// The numbers are also those of `set_ui_state`.
enum UiCondition : int16_t {
    kAlways = 0,
    kNever = 1,
    kDocumentOpen = 2,
    kCanPaint = 3, // no lock keeps paint out
    kSelectedLayersUnlocked = 4,
    kAllLayersUnlocked = 5,
    kDocumentModified = 6,
    kDocumentIsMovie = 7,
    kDocumentIsPattern = 8,
    kDocumentHasFile = 9,
    kImpastoShown = 10,
    kTracingPaperShown = 11,

    // Selection
    kHasSelection = 16,
    kSeveralLayers = 17, // are selected
    kSelectionIsRectangle = 18,
    kMarqueeShown = 19,
    kSelectionHasPath = 20,
    kSelectionIsIrregular = 21,
    kSelectionCanReturn = 22,
    kSelectionCanFloat = 23,
    kHasChannels = 24,
    kChannelIsTarget = 25, // of any kind
    kTransparencyIsTarget = 26,
    kHasSelectionOrLayer = 27,
    kOneImageLayerUnselected = 28, // one image layer, and no selection in it

    // Layers
    kLayerInsideLayer = 29,
    kLayerHasFloaters = 30,
    kHasLayers = 31,
    kHasCurrentLayer = 32,
    kGroupSelected = 33,
    kSelectedLayersAreAlike = 34,
    kLayerLocked = 35, // a name only
    kLayerCanExpand = 36,
    kReferenceLayer = 37,
    kPluginLayer = 38,
    kTextLayer = 39,
    kNotPlainLayer = 40,
    kPluginLayerHasOriginal = 41,
    kPluginCanRunAgain = 42,
    kLayerHasOptions = 43,
    kLayerIndicatorsShown = 44,
    kDropSelects = 45,

    // Shapes
    kShapeSelected = 46,
    kOnlyShapesSelected = 47,
    kClosedShapeSelected = 48,
    kTwoOpenEnds = 49,
    kSeveralPoints = 50,
    kShapesCanBlend = 51,
    kTwoClosedShapes = 52,
    kCompoundShape = 53,
    kShapeMarqueeShown = 54,

    // Scripts
    kScriptOpen = 55,
    kScriptPartSelected = 56,
    kScriptClipboardFilled = 57,
    kScriptIsRecorded = 58,

    // Windows and colours
    kToolboxShown = 59,
    kBrushSelectorShown = 60,
    kPropertyBarShown = 61,
    kLayersWindowShown = 62, // of the small edition, like the next
    kSketchPadShown = 63,
    kStandardColours = 64,
    kCompactColours = 65,
    kRgbColours = 66,
    kColourSetShown = 67,
    kColourSetLocked = 68,
    kPalettesShown = 69,

    // The brush
    kDabIsUpToDate = 70,
    kDabsFollowSettings = 71,
    kRakeStroke = 72,
    kBrushClones = 74,
    kStaticBristles = 75,
    kBrushPluginHasOptions = 76,
    kDynamicBrush = 77,
    kPluginChosen = 78,
    kCanPaste = 79,
    kWatercolourLayer = 80,
    kPaintIsWet = 81,
    kHasDepth = 83,
    kStrokeRecorded = 84,
    kStrokePlaybackOn = 85,

    // The view
    kTracingPaperOn = 86,
    kHasRulers = 87,
    kSnapsToRulers = 88,
    kRulersShown = 89,
    kHasGuides = 90,
    kSnapsToGuides = 91,
    kGuidesShown = 92,
    kGridShown = 93,
    kPerspectiveGridShown = 94, // the same question; its items have other texts
    kSnapsToGrid = 95,
    kFullScreen = 96,
    kAnnotationsShown = 97,
    kWeaveLoaded = 99,

    kHasPrintPreview = 100,
    kCanUndo = 101,
    kCanFade = 102,
    kCanRedo = 103,
    kColourDisplayMode = 104, // answers the mode
    kUsesCloneColour = 105,
    kUsesStrokeData = 106,
    kDefinesPattern = 107,
    kTextHasEffect = 108,
    kAlternateView = 109,
    kNewFile = 110, // names only, like the next
    kAcquirePlugin = 111,
    kOpenFile = 112,
    kPageSetup = 113,
    kQuit = 114,
    kLastEffect = 115,
    kSecondLastEffect = 116,
    kClearsNewFrames = 117,
    kCanCollapse = 118, // no watercolour among the selected layers
    kSelectionIsPixels = 119,
    kSelectedGroupsClosed = 120,

    // The Info palette
    kInfoActualValues = 121,
    kInfoPercentages = 122,
    kInfoHexadecimal = 123,
    kInfoShowsCanvas = 124,
    kInfoShowsPage = 125,

    // Palettes, by their visibility ids, which go from 126 to 169
    kFirstPaletteShown = 126,
    kLastPaletteShown = 169,
    kColoursPaletteShown = 126,
    kMixerPaletteShown = 127,
    kColourSetPaletteShown = 128,
    kColourInfoShown = 129,
    kInfoPaletteShown = 152,
    kTrackerPaletteShown = 153,
    kPapersPaletteShown = 154,
    kGradientsPaletteShown = 155,
    kPatternsPaletteShown = 156,
    kWeavesPaletteShown = 157,
    kTextPaletteShown = 160,
    kImagesPaletteShown = 158,
    kSelectionsPaletteShown = 159,
    kScriptsPaletteShown = 161,
    kUnderpaintingShown = 162,
    kAutoPaintingShown = 165,
    kLayersPaletteShown = 150,
    kChannelsPaletteShown = 151,

    kSelectionCanLoad = 170,
    kColourSetAsRgb = 171,
    kColourSetGrid = 172,
    kColourSetNames = 173,
    kNoLayerMaskPossible = 174,
    kNoMaskFromTransparency = 175,
    kNoLayerMask = 176,
    kHasLayerMask = 177,
    kLayerMaskIsTarget = 178,
    kVariantCanGo = 179,
    kLayersCanCollapse = 180, // several, or a group
    kHasLook = 181,
    kTransformTool = 182,
    kTransformPending = 183,
    kReferencePointMoved = 184,
};
inline constexpr int16_t ui_condition_count = 185;

// Brings the Last Effect items of the menus in line with what they would act on.
void update_last_effect_items();

// Tells menu items and buttons that are bound to a state of the program (a `UiCondition`) what it is now: 0 no,
// 1 yes; 2 changes nothing. Palettes tell by their visibility ids whether they are shown.
void set_ui_state(int16_t state, int32_t value);
int16_t told_ui_state(int16_t state); // the last value; before, 0 or 2

// Brings everything that is bound to any state up to date.
void refresh_ui_state();

// Greys the menus while a dialog waits: for as long as one of these lives, or from one call to the other.
struct ModalMenuBar {
    ModalMenuBar();
    ~ModalMenuBar();
    ModalMenuBar(const ModalMenuBar&) = delete;
};
void set_menu_bar_modal(bool modal);
bool menu_bar_is_modal();

// After documents came, went or became the clone source.
void rebuild_window_menu();

// After the list of documents that were open lately changed, or the menus were made anew.
void build_recent_documents_menu();
