import type { AlertButton, AlertRequest, Alerts } from '../../src/platform/system';

/** Draws one dialog. `answer` takes the button pressed, or null when the dialog was left without one. */
export type ShowDialog = (dialog: Required<Pick<AlertRequest, 'buttons'>> & AlertRequest, answer: Answer) => void;
type Answer = (button: AlertButton | null) => void;

const DEFAULT_BUTTONS: AlertButton[] = [{ text: 'OK' }];

/** Shows one dialog at a time, in the order of the requests. */
export function queueAlerts(showDialog: ShowDialog): Alerts {
  const waiting: AlertRequest[] = [];
  let busy = false;

  const showNext = () => {
    const request = waiting.shift();
    busy = Boolean(request);
    if (!request) return;
    let answered = false;
    showDialog({ ...request, buttons: request.buttons?.length ? request.buttons : DEFAULT_BUTTONS }, (button) => {
      if (answered) return;
      answered = true;
      try {
        // `busy` is still true, so a dialog requested in these callbacks goes to the end of the queue.
        if (button) button.onPress?.();
        else request.onDismiss?.();
      } finally {
        showNext();
      }
    });
  };

  return {
    show: (request) => {
      waiting.push(request);
      if (!busy) showNext();
    },
  };
}
