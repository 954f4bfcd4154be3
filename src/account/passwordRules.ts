/** Password lengths are in UTF-16 code units, as a text field counts. */
export const PASSWORD_MIN_LENGTH = 8;
export const PASSWORD_MAX_LENGTH = 128;

/** "typing" means that the confirmation so far is the beginning of the password, and so is not wrong yet. */
export type ConfirmStatus = 'empty' | 'match' | 'typing' | 'mismatch';

export function confirmStatus(password: string, confirmation: string): ConfirmStatus {
  if (!confirmation) return 'empty';
  if (confirmation === password) return 'match';
  return password.startsWith(confirmation) ? 'typing' : 'mismatch';
}

export interface PasswordEntry {
  newPassword: string;
  confirmPassword: string;
  currentPassword?: string;
}

export function newPasswordChecks({ newPassword, confirmPassword, currentPassword = '' }: PasswordEntry) {
  const longEnough = newPassword.length >= PASSWORD_MIN_LENGTH;
  const withinMax = newPassword.length <= PASSWORD_MAX_LENGTH;
  const differsFromCurrent = newPassword !== '' && newPassword !== currentPassword;
  const confirm = confirmStatus(newPassword, confirmPassword);
  const ok = longEnough && withinMax && differsFromCurrent && confirm === 'match';
  return { longEnough, withinMax, differsFromCurrent, confirm, ok };
}
