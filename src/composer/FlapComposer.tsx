import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import Animated, { useAnimatedReaction, useAnimatedStyle } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useSelector } from 'react-redux';
import { device } from '../platform/device';
import { getState, getStore } from '../store/access';
import { afterHeldRender, sessionEdge } from '../store/heldView';
import refs from '../store/refManager';
import { editKindOf, editSessionOf, type RowKind } from '../store/sessionSelectors';
import { endSession, setComposerMenuVisible, setScheduleMenuVisible } from '../store/sessionSlice';
import { selectIsViewerForItem } from '../store/sharingRights';
import type { RootState } from '../store/state';
import type { AnyGesture } from '../ui/gestureTypes';
import { hapticImpact } from '../ui/haptics';
import { UNTOUCHED } from '../ui/layer';
import {
  COMPOSER_FIELD_DOCK,
  COMPOSER_FIELD_FLAP,
  composerFieldSV,
  currentlyEditingTaskIdSV,
  editBegins,
  fieldLosesFocus,
  fieldTakesFocus,
} from '../ui/sessionMotion';
import { menuSurfaceTokens, usePillSessionColor } from '../ui/sessionSurfaces';
import { flapInputTagSV, liveKeyboardHeightSV } from '../ui/uiSharedValues';
import { useStableHandlers } from '../ui/useStableHandlers';
import { useTheme } from '../ui/useTheme';
import { type ActionContext, actionEnabled } from './actionRules';
import { ComposerPill } from './ComposerPill';
import { useQuickActionAvailability } from './composerActions';
import { type EditSession, useEditSession } from './editSession';
import { commitEditStart, EDIT_BEGUN_BY_KEYBOARD, EDIT_KEYBOARD_GRACE_MS, hurryEditStart } from './editStartGate';
import { dressFlapFor, flapDressSV, flapLeavingSV } from './flapDress';
import { type MentionTrigger, useMentionTrigger } from './mentions';
import { flapRestDress, PILL_FLAP, pillDressFor } from './pillDress';
import { composerHoldsKeyboard, flapField, flapText } from './sessionField';
import { sessionHasParked, sessionTraces } from './sessionParked';
import { useTaskPaste } from './useTaskPaste';

const session = () => getState().nonPersistent;
const editLives = () => editSessionOf(session());

/** An ordinary task. Before the first edit, it decides whether the hidden pill for edits contains the quick action. */
const SOME_TASK: ActionContext = {
  isViewerRow: false,
  hasId: true,
  atAttachmentCap: false,
  isNote: false,
  isBookmark: false,
  draftInManualSort: false,
  isDraftContext: false,
  listCount: 0,
  rowListIsShared: false,
};

function onFieldTag(tag: number, previous: number): void {
  if (tag) flapInputTagSV.set(tag);
  else if (flapInputTagSV.get() === previous) flapInputTagSV.set(0);
}

/** Ends the edit after its field has lost the focus: the keyboard was closed, or another field took it. */
function endEdit(edit: EditSession): void {
  fieldLosesFocus();
  edit.endedEditRef.current = true;
  afterHeldRender(() => {
    if (!editLives()) return;
    sessionEdge(
      () => getStore()?.dispatch(endSession()),
      liveKeyboardHeightSV.get() > 1 ? { expects: 'down' } : undefined,
    );
  });
}

function handlersFor(edit: EditSession, mention: MentionTrigger, setHasText: (hasText: boolean) => void) {
  return {
    onFocus() {
      if (!hurryEditStart(EDIT_KEYBOARD_GRACE_MS) && editLives()) fieldTakesFocus(COMPOSER_FIELD_FLAP);
      refs.lightboxHoldsSession = false;
      mention.onFocus();
    },

    onBlur() {
      mention.onBlur();
      if (!editLives()) return;
      // The action sheet has taken the keyboard's place: the edit goes on.
      if (session().scheduleMenuVisible) getStore()?.dispatch(setComposerMenuVisible(true));
      else if (!refs.lightboxHoldsSession) endEdit(edit);
    },

    onChangeText(text: string) {
      if (edit.changeIsLate()) return;
      setHasText(text !== '');
      mention.onChangeText(text);
      edit.onTextChanged(text);
    },

    onSelectionChange: (start: number, end: number) => mention.onSelection(start, end),

    onSubmit(text: string) {
      if (!mention.handleReturn() && editLives()) edit.submit(text);
    },

    onTrashPress: edit.onTrashPress,
    onUndoPress: edit.onUndoPress,

    onClearPress() {
      if (!editLives()) return;
      hapticImpact('light');
      flapField.current?.clear();
      setHasText(false);
      mention.reset('');
      edit.onCleared();
      flapField.current?.focus();
    },

    onPlusPress() {
      if (!editLives()) return;
      hapticImpact('light');
      const wasOpen = session().scheduleMenuVisible;
      getStore()?.dispatch(setScheduleMenuVisible(!wasOpen));
      if (wasOpen) flapField.current?.focus();
    },
  };
}

/** Starts the edit's animations with the keyboard's first frame, before the store knows of the edit. */
function useKeyboardStart({ armedEdit }: EditSession): void {
  useEffect(() => {
    const motion = device().keyboard?.follow({
      onStart: ({ height, target }) => {
        'worklet';
        const tag = flapInputTagSV.get();
        if (!(height > 0 && tag > 0 && target === tag)) return;
        const armedId = armedEdit.get();
        if (armedId === null) {
          // No new edit is about to begin. The keyboard comes back for the current one, after the action sheet has
          // closed.
          if (currentlyEditingTaskIdSV.get() !== null) fieldTakesFocus(COMPOSER_FIELD_FLAP);
          return;
        }
        armedEdit.set(null);
        editBegins(armedId);
        fieldTakesFocus(COMPOSER_FIELD_FLAP);
        scheduleOnRN(commitEditStart, EDIT_BEGUN_BY_KEYBOARD);
      },
    });
    return () => motion?.remove();
  }, [armedEdit]);
}

/** Returns which controls the pill for edits shows. `flapDressSV` keeps them after an edit, until the pill has left. */
function useFlapDress(situation: { kind: RowKind | null; hasText: boolean; edited: boolean }) {
  const { kind, hasText, edited } = situation;
  const editing = kind !== null;
  const reminder = useSelector(({ nonPersistent: { tempTask } }: RootState) =>
    Boolean(tempTask.scheduleOptionId || tempTask.time),
  );
  const menuOpen = useSelector((state: RootState) => editing && state.nonPersistent.scheduleMenuVisible);
  const { action, available } = useQuickActionAvailability();
  const quickLeads = action === 'newTaskPosition';

  const [last, setLast] = useState<{ kind: RowKind; quick: boolean | null }>({ kind: 'task', quick: null });
  if (editing && (last.kind !== kind || last.quick !== available)) setLast({ kind, quick: available });

  const dress = useMemo(
    () =>
      editing
        ? pillDressFor({
            place: PILL_FLAP,
            live: true,
            editing: true,
            kind,
            hasText,
            edited,
            menuOpen,
            reminder,
            quickAvailable: available,
            quickLeads,
          })
        : flapRestDress({
            kind: last.kind,
            quickAvailable: last.quick ?? actionEnabled(action, SOME_TASK),
            quickLeads,
          }),
    [editing, kind, hasText, edited, menuOpen, reminder, available, quickLeads, action, last],
  );

  const wasEditing = useRef(false);
  useLayoutEffect(() => {
    if (editing) {
      flapLeavingSV.set(0);
      flapDressSV.set(dress);
    } else if (wasEditing.current) flapLeavingSV.set(1);
    wasEditing.current = editing;
  }, [editing, dress]);

  useAnimatedReaction(
    () =>
      flapLeavingSV.get() === 1 && (composerFieldSV.get() === COMPOSER_FIELD_DOCK || sessionHasParked(sessionTraces)),
    (gone, before) => {
      if (!gone || before) return;
      flapLeavingSV.set(0);
      const worn = flapDressSV.get();
      if (worn?.edit === 1) flapDressSV.set({ ...worn, edit: 0, live: 0 });
    },
  );
  return { dress, menuOpen };
}

interface FlapComposerProps {
  gesture?: AnyGesture;
  grabberScrollGesture?: AnyGesture;
}

/** The text bar for editing a row. It sits on the action sheet's top edge; the row itself stays in its list. */
export function FlapComposer({ gesture, grabberScrollGesture }: FlapComposerProps) {
  const { t } = useTranslation();
  const { accent } = useTheme().colors;
  const kind = useSelector(({ nonPersistent }: RootState) =>
    editSessionOf(nonPersistent) ? editKindOf(nonPersistent.tempTask) : null,
  );
  const originalText = useSelector(({ nonPersistent }: RootState) =>
    editSessionOf(nonPersistent) ? (nonPersistent.tempTask.originalText ?? '') : null,
  );
  const [hasText, setHasText] = useState(true);
  const [placeholder, setPlaceholder] = useState('');
  if (originalText !== null && originalText !== placeholder) setPlaceholder(originalText);

  const mention: MentionTrigger = useMentionTrigger({
    owner: 'row',
    enabled: kind === 'task',
    getText: () => flapText.current,
    writeText: (text, caret) => {
      flapField.current?.edit(text, caret);
      setHasText(text !== '');
      edit.onMentionPick(text);
    },
    onHoldReleased: () => edit.onMentionHoldReleased(),
  });
  useEffect(() => {
    // The field took the focus before this edit was rendered. Mentions were still off then, so the focus is reported
    // again.
    if (kind === 'task' && flapField.current?.isFocused()) mention.onFocus();
  }, [kind, mention.onFocus]);

  const { edited, ...edit } = useEditSession({
    fieldRef: flapField,
    textRef: flapText,
    accent,
    mention,
    setInputText: (text) => setHasText(text !== ''),
    dressAhead: dressFlapFor,
    composerHoldsKeyboard,
  });
  useKeyboardStart(edit);
  const handlers = useStableHandlers(handlersFor(edit, mention, setHasText));
  const { dress, menuOpen } = useFlapDress({ kind, hasText, edited });
  useEffect(() => {
    const clear = () => {
      flapField.current?.clear();
      setPlaceholder('');
    };
    refs.clearEditedText = clear;
    return () => {
      if (refs.clearEditedText === clear) refs.clearEditedText = null;
    };
  }, []);

  const taskId = useSelector(({ nonPersistent }: RootState) => nonPersistent.currentlyEditingTaskId ?? null);
  const isViewer = useSelector((state: RootState) => selectIsViewerForItem(state, state.nonPersistent.tempTask));
  const paste = useTaskPaste({
    target: kind === 'task' ? { id: taskId, isDraft: false } : null,
    isViewer,
    recover: () => flapField.current?.recoverSuppressedPaste(),
  });

  const sessionColor = usePillSessionColor(editSessionOf);
  const panelTokens = useMemo(() => menuSurfaceTokens(sessionColor), [sessionColor]);

  const shown = useAnimatedStyle(() => ({
    opacity: flapDressSV.get()?.edit === 1 && composerFieldSV.get() !== COMPOSER_FIELD_DOCK ? 1 : 0,
  }));
  const touches = useAnimatedStyle(() => ({
    pointerEvents: currentlyEditingTaskIdSV.get() === null ? 'none' : 'box-none',
  }));
  return (
    <Animated.View
      style={[StyleSheet.absoluteFill, touches]}
      aria-hidden={kind === null}
      {...(kind === null ? UNTOUCHED : undefined)}
    >
      <Animated.View pointerEvents="box-none" style={[StyleSheet.absoluteFill, styles.seat, shown]}>
        <ComposerPill
          {...handlers}
          place={PILL_FLAP}
          fieldRef={flapField}
          textRef={flapText}
          dress={dress}
          dressSV={flapDressSV}
          panelTokens={panelTokens}
          ink={panelTokens.ink}
          placeholder={placeholder}
          plusA11yLabel={t(menuOpen ? 'composer.showKeyboard' : 'composer.openActions')}
          submitBehavior={mention.submitBehavior}
          acceptsMedia={paste.accepts}
          onPasteMedia={paste.onPasteMedia}
          gesture={gesture}
          grabberScrollGesture={grabberScrollGesture}
          onFieldTag={onFieldTag}
        />
      </Animated.View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({ seat: { justifyContent: 'flex-end' } });
