/** Whether completed rows are hidden on a day if the user has chosen to hide them. Past days always show them. */
export function hidesCompletedOn(day: string, todayDate: string): boolean {
  return day >= todayDate;
}
