import { makeMutable } from 'react-native-reanimated';
import { DRAG_HANDLE_REST_OPACITY } from './uiConstants';

// One catalogue for the parts that move together at the keyboard's frame rate. Both threads read and write; the last
// write wins. Flags are the numbers 0 and 1, lengths are points, tags are native view tags with 0 for none. A value
// that nobody writes keeps its last one. What the session is about stands in `sessionMotion`.

// Keyboard

/** The height that the store has accepted. */
export const keyboardHeightSV = makeMutable(0);
/** The height frame by frame, as all that follows the keyboard draws it. */
export const liveKeyboardHeightSV = makeMutable(0);
/** Where the last move ended; −1 while a move is under way and before the first has ended. */
export const keyboardSettledHeightSV = makeMutable(-1);
/** Where the current or last move heads. */
export const keyboardTargetSV = makeMutable(0);
/** Milliseconds of the current or last move. Offered to what moves beside the keyboard; the app follows its height. */
export const keyboardDurationSV = makeMutable(250);
/** Counts the moves begun: work put off to the next frame learns from it whether another move began meanwhile. */
export const keyboardTransitionSV = makeMutable(0);
/** 1 while a finger drags the keyboard. */
export const keyboardInteractiveSV = makeMutable(0);

// Text inputs: a keyboard event names the tag of the input it serves

export const composerInputTagSV = makeMutable(0);
export const flapInputTagSV = makeMutable(0);
/** The text field of an action-sheet pane. */
export const paneInputTagSV = makeMutable(0);
/** That field's bottom edge, from the top of the sheet. */
export const paneInputBottomSV = makeMutable(0);

// Composer, flap and the sheet standing in for the keyboard

/** The dock's measured height, less the room kept for its growth. */
export const composerHeightSV = makeMutable(0);
export const composerSessionHeightSV = makeMutable(0);
/** What the composer gains as its text wraps; it follows its target with a spring. */
export const composerGrowthSV = makeMutable(0);
export const composerGrowthTargetSV = makeMutable(0);
/** The rise of the in-row edit flap, 0 to 1. */
export const flapProgressSV = makeMutable(0);
/** How far the action sheet stands in for the keyboard, 0 to 1. */
export const sheetStandInSV = makeMutable(0);
/** The bottom safe-area inset: the gap under the composer at rest. */
export const restingGapSV = makeMutable(0);

// Action sheet and its panes

/** The room that the sheet takes where the keyboard was. */
export const actionMenuHeightSV = makeMutable(0);
/** The composer's last keyboard; 0 until one has been seen, and always where keys are typed on a real one. */
export const lastKeyboardHeightSV = makeMutable(0);
/** The sheet's offset while it is dragged, expanded or lifted; negative is up. */
export const sheetDragSV = makeMutable(0);
/** How much of that is because the open sheet makes way for the month. */
export const sheetLoweredSV = makeMutable(0);
/** From the sheet's resting height to its expanded one. */
export const sheetExpandHeightSV = makeMutable(0);
export const sheetExpandedSV = makeMutable(0);
export const sheetDragActiveSV = makeMutable(0);
/** 1 while the keyboard serves a pane's field inside the open sheet. */
export const paneKeyboardSV = makeMutable(0);
export const paneKeyboardFullSV = makeMutable(0);
/** How far the sheet lifts to keep the pane's field above that keyboard. */
export const paneLiftSV = makeMutable(0);

// Filter pills and session strips

export const filterScrollXSV = makeMutable(0);
/** 1 while a drag that began over the pills moves the open sheet; the pills do not scroll meanwhile. */
export const filterScrollLockedSV = makeMutable(0);
/** 1 while such a drag began with the keyboard up: it pulls the keyboard down. */
export const filterKeyboardCatchSV = makeMutable(0);
/** The pills' top in the window. */
export const filterPillsYSV = makeMutable(0);
export const attachmentStripWantedSV = makeMutable(0);
export const assigneeStripWantedSV = makeMutable(0);
/** 1 while it offers the people whom a typed mention can mean. */
export const assigneeStripOffersSV = makeMutable(0);
/** How far the attachment strip makes room for the assignee strip. */
export const assigneeStripLiftSV = makeMutable(0);

// Room above the open sheet

/** The calendar's bottom edge in pick mode, as last laid out. */
export const pickCalendarBottomSV = makeMutable(0);
/** Which optional strips fit above the open sheet; both while it is closed. */
export const menuRoomSV = makeMutable({ photos: true, people: true });
/** 1 when the attachment strip fits only with the month grid folded to its week row. */
export const menuGridFoldSV = makeMutable(0);
/** By how many whole points the sheet may lift in pick mode. */
export const menuLiftRoomSV = makeMutable(0);
/** How far the composer's text may grow while the action sheet is open. */
export const menuTextRoomSV = makeMutable(Number.POSITIVE_INFINITY);

// Calendar, notes view and rows

/** How far the days' pages stand below where they rest once nothing is written: the calendar has yet to fold. */
export const dayPagesWaySV = makeMutable(0);
/** 1 while the notes view is on; the day pager then turns no page. */
export const notesViewSV = makeMutable(0);
/** How far the calendar's selection circle is shown, 0 to 1. */
export const selectionShownSV = makeMutable(1);
export const dragHandleOpacitySV = makeMutable(DRAG_HANDLE_REST_OPACITY);
