/** Whether the setting that hides completed rows applies to a day; past days always show theirs. */
export function hidesCompletedOn(day: string, todayDate: string): boolean {
  return day >= todayDate;
}
