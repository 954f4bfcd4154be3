import { pushUndo } from '../daylist/undoStack';
import { getCurrentDateTimeString } from '../lib/dates';
import { expiredReminderOnDay } from '../notifications/reminderDates';
import { device } from '../platform/device';
import { dispatch, getState } from '../store/access';
import { setSelectedDate } from '../store/appDaySlice';
import { moveNote } from '../store/notesSlice';
import { cancelTaskNotification, scheduleTaskNotification } from '../store/reminders';
import { isRowsOwnDay } from '../store/sessionSelectors';
import { followEditedRow, setTempTaskProps, type TempTask } from '../store/sessionSlice';
import { updateTask } from '../store/tasksSlice';
import { formatMovedTitle } from '../ui/movedTitle';

// While the action sheet is open, a tap on a day of the calendar moves the item there.

const isOn = (kind: 'tasks' | 'notes', day: string, id: string) => {
  const state = getState();
  const buckets: Record<string, ReadonlyArray<{ id: string }>> = kind === 'tasks'
    ? state.tasks.tasks
    : state.notes.notes;
  return !!buckets[day]?.some((row) => row.id === id);
};

/** The same local time of day on another day. */
function atSameTime(time: string, day: string): Date {
  const moment = new Date(time);
  const [year, month, date] = day.split('-').map(Number);
  moment.setFullYear(year, month - 1, date);
  return moment;
}

/** The values that the sheet opened with are what an undo restores, emptied ones included. */
function rowBeforeMove(row: TempTask) {
  const { time, scheduleOptionId, listId, completed, completedDate } =
    getState().nonPersistent.calendarPickOriginal ?? row;
  return {
    time: time ?? null,
    scheduleOptionId: scheduleOptionId ?? null,
    listId: listId ?? null,
    completed: !!completed,
    completedDate: completedDate ?? null,
  };
}

function performMove(row: TempTask & { id: string }, from: string, day: string): void {
  const { id, text = '' } = row;
  const before = rowBeforeMove(row);
  const marksDone = day < getState().app.todayDate && !row.completed;
  const moment = row.time ? atSameTime(row.time, day) : null;
  const keepsReminder = !!moment && !marksDone && moment.getTime() > Date.now();
  const time = keepsReminder ? moment.toISOString() : null;
  const reminder = moment && (keepsReminder ? { time } : { time, scheduleOptionId: null });
  const completion = marksDone ? { completed: true, completedDate: getCurrentDateTimeString() } : null;
  const fields = {
    time: row.time ?? null,
    scheduleOptionId: row.scheduleOptionId ?? null,
    listId: row.listId ?? null,
    completed: !!row.completed,
    completedDate: row.completedDate ?? null,
    ...reminder,
    ...completion,
  };

  dispatch(updateTask({ ...fields, id, text, dateString: from, newDateString: day }));
  // A list that may only be viewed refuses the move, and says so.
  if (!isOn('tasks', day, id)) return;

  if (time) scheduleTaskNotification(id, text, time);
  else if (moment) cancelTaskNotification(id);
  dispatch(followEditedRow({ id, fields: { dateString: day, ...fields } }));
  if (moment && !keepsReminder) {
    device().alerts.show({
      title: 'Reminder removed',
      message: 'The reminder time has already passed for the selected day, so it was removed.',
    });
  }
  dispatch(setSelectedDate(day));
  pushUndo({
    icon: 'checkmark.circle.fill',
    title: formatMovedTitle(day, getState().app.todayDate, time),
    message: text,
    undo() {
      const moved = getState().tasks.tasks[day]?.find((task) => task.id === id);
      if (!moved) return;
      const current = moved.text || text;
      dispatch(updateTask({ ...before, id, text: current, dateString: day, newDateString: from }));
      dispatch(followEditedRow({ id, fields: { dateString: from, ...before } }));
      if (before.time) scheduleTaskNotification(id, current, before.time);
      else cancelTaskNotification(id);
      dispatch(setSelectedDate(from));
    },
  });
}

function moveNoteTo(row: TempTask & { id: string }, from: string, day: string): void {
  const { id } = row;
  const move = (source: string, target: string) => {
    dispatch(moveNote({ id, dateString: source, newDateString: target }));
    if (!isOn('notes', target, id)) return false;
    dispatch(followEditedRow({ id, fields: { dateString: target } }));
    dispatch(setSelectedDate(target));
    return true;
  };
  if (!move(from, day)) return;
  pushUndo({
    icon: 'checkmark.circle.fill',
    title: formatMovedTitle(day, getState().app.todayDate),
    message: row.title || 'Note',
    undo() {
      if (isOn('notes', day, id)) move(day, from);
    },
  });
}

export function onCalendarPickDate(day: string): void {
  const { tempTask, currentlyEditingTaskId, calendarPickOriginal } = getState().nonPersistent;
  if (!tempTask) return;
  const from = calendarPickOriginal?.dateString ?? tempTask.dateString;
  if (!currentlyEditingTaskId) {
    if (day !== from) dispatch(setSelectedDate(day));
    return;
  }
  if (isRowsOwnDay(day, tempTask, calendarPickOriginal)) {
    const revived = !tempTask.completed && expiredReminderOnDay(tempTask.time, day, new Date());
    if (revived)
      dispatch(
        setTempTaskProps([
          { key: 'time', value: revived.toISOString() },
          { key: 'scheduleOptionId', value: null },
        ]),
      );
    return;
  }
  if (tempTask._kind === 'bookmark' || !from || !tempTask.id) return;

  const row = tempTask as TempTask & { id: string };
  if (tempTask._kind === 'note') {
    moveNoteTo(row, from, day);
    return;
  }
  if (day >= getState().app.todayDate || tempTask.completed) {
    performMove(row, from, day);
    return;
  }
  device().alerts.show({
    title: 'Move to past date',
    message: 'The task will be marked as done because incomplete past tasks are automatically carried to today.',
    buttons: [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Move', onPress: () => performMove(row, from, day) },
    ],
  });
}
