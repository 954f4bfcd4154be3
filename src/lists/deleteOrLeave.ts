import { createElement, type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { isListSharedWithMe } from '../db/listOrder';
import type { List } from '../db/records';
import { getState } from '../store/access';
import { confirmDeleteList, confirmLeaveList, type DeleteListHost, runListDelete } from './listRemoval';
import { MoveTasksSheet } from './MoveTasksSheet';

/** How users remove a list anywhere in the app: they delete a list of their own, and leave somebody else's. */
export function useDeleteListFlow(options: DeleteListHost = {}): {
  startDelete(list: List): void;
  /** The host must render this once. */
  sheetElement: ReactNode;
} {
  const [request, setRequest] = useState<{ list: List; destinations: List[] } | null>(null);
  const host = useRef(options);
  useLayoutEffect(() => {
    host.current = options;
  });

  const startDelete = useCallback((list: List) => {
    if (isListSharedWithMe(list, getState().sharing.roleByResourceId)) {
      confirmLeaveList(list, host.current);
      return;
    }
    confirmDeleteList(list, host.current, (destinations) => setRequest({ list, destinations })).catch((error) =>
      console.warn('[DeleteListFlow] the list could not be read', error),
    );
  }, []);

  const sheetElement = createElement(MoveTasksSheet, {
    destinations: request?.destinations ?? null,
    onChoose: (destination) => {
      if (request) void runListDelete(request.list, 'move', destination, host.current);
    },
    onDismiss: () => setRequest(null),
  });
  return { startDelete, sheetElement };
}
