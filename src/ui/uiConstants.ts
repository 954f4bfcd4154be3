import { Dimensions } from 'react-native';

// Read once: the app follows neither a rotation nor a change of its window. Mind the names: SCREEN is the app's
// window, WINDOW the whole display.
const { width: SCREEN_WIDTH, height: SCREEN_HEIGHT } = Dimensions.get('window');
const { width: WINDOW_WIDTH, height: WINDOW_HEIGHT } = Dimensions.get('screen');

export { SCREEN_HEIGHT, SCREEN_WIDTH, WINDOW_HEIGHT, WINDOW_WIDTH };

// Rows and lists

/** Height of every row in a day list. Half of it is the corner radius. */
export const ROW_HEIGHT = 60;
export const CHECKBOX_SIZE = 26;
/** How far a row may stick out of the visible band and still count as inside it. */
export const EDGE_SLACK = 1;
export const EDITING_ROW_OPACITY = 0.4;
export const DRAG_HANDLE_REST_OPACITY = 0.6;
/** The filter that shows all lists, just like no filter. Its id is a number, so it differs from every list's id. */
export const LIST_FILTER_ALL = { name: 'All', id: 10 };
export const MAX_LISTS = 100;

// Composer and action sheet

/** The keyboard height that the action sheet assumes until a first keyboard has been measured. */
export const ESTIMATED_KEYBOARD_HEIGHT = 300;
/** Height of the composer pill with one line of text. */
export const MIN_WRAPPER_HEIGHT = 50;
/** Height that the docked composer takes up above the bottom inset. Lists end above it. */
export const COMPOSER_DOCK_CLEARANCE = MIN_WRAPPER_HEIGHT + 24;
/** Height of the row above the composer that holds the button back to today. */
export const TODAY_ROW_HEIGHT = MIN_WRAPPER_HEIGHT + 10;
/** Height of the block at the top of the composer's panel: 8 above the grabber bar, the bar's 5, and 2 below. */
export const GRABBER_BLOCK_HEIGHT = 15;
/** Distance from the top edge of the composer's panel to the middle of its grabber bar. */
export const GRABBER_CENTER = 10.5;

// Home screen

/** Height of the home screen's header below the top inset, including the row of weekdays. */
export const HOME_HEADER_HEIGHT = 83;
/** Height of the bar of list pills: 13 above the pills, the pills' 44, and 7 below. */
export const FILTERS_HEIGHT = 64;

/** @offered Whether a backdrop over the home screen can be a blur; here it is a plain view. */
export const IS_IOS = false;

// Motion of the home screen

/** The spring with which the calendar folds and unfolds. */
export const DEFAULT_ANIMATION_CONFIG = {
  damping: 20,
  mass: 0.2,
  stiffness: 100,
  overshootClamping: false,
  restSpeedThreshold: 0.2,
  restDisplacementThreshold: 0.2,
};
/** Critically damped: a day's page never swings past its place. */
export const PAGER_SPRING_CONFIG = { damping: 12, mass: 0.2, stiffness: 180 };

export const SCRIM_FADE_MS = 200;
/** @offered The fading time of a backdrop over the home screen, after which it moves out of sight. */
export const HOLD_ITEM_TRANSFORM_DURATION = 150;

// Calendar

/** The diameter of a day's circle. */
export const DAY_SIZE = 32;
export const WEEK_VERTICAL_MARGIN = 4;
/** Height of one week in the month grid. */
export const ROW_HEIGHT_CAL = DAY_SIZE + 2 * WEEK_VERTICAL_MARGIN;
export const CALENDAR_HEIGHT = 6 * ROW_HEIGHT_CAL;
/** Height of the view that clips the month grid, when unfolded. */
export const CALENDAR_CLIP_HEIGHT = CALENDAR_HEIGHT + 10;
export const CALENDAR_PADDING = 5;
export const DAY_ITEM_WIDTH = (WINDOW_WIDTH - 2 * CALENDAR_PADDING) / 7;
/** Space on each side of a day's circle within its column. */
export const DAY_PADDING = (DAY_ITEM_WIDTH - DAY_SIZE) / 2;
export const WEEK_ROW_HEIGHT = 48;
export const SELECTION_CIRCLE_DROP = 0;
/** How far the finger drags to fold the calendar completely, and how far everything below it moves along. */
export const CALENDAR_COLLAPSE_DISTANCE = CALENDAR_CLIP_HEIGHT - WEEK_ROW_HEIGHT;

export const textDayFontFamily = 'Inter-Regular';
export const textDayFontSize = 18;
export const textMonthFontSize = 28;

// Settings pages

export const SETTINGS_ROW_PADDING = 12;
export const SETTINGS = { SIZE: { SETTINGS_ROW_PADDING, SETTINGS_SAFE_AREA_PADDING: 16 } };
