let isAvailable = () => false;

/** The year view joins itself on. Until then the month's name is no button. */
export function provideYearView(available: () => boolean): void {
  isAvailable = available;
}

export function yearViewAvailable(): boolean {
  return isAvailable();
}
