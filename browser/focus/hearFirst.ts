/** Listens in the capture phase, and so before the app. Listeners on the window hear of an event before the document's. */
export function hearFirst<Type extends keyof DocumentEventMap>(
  place: Window | Document,
  type: Type,
  run: (event: DocumentEventMap[Type]) => void,
): void {
  place.addEventListener(type, run as EventListener, true);
}
