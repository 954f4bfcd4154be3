import { device } from '../platform/device';

const inputs = () => device().keyboard?.inputs;

/** Tells the keyboard about the composer's text fields, on devices whose keyboard does not find fields by itself. */
export const focusedInputs = {
  register(field: object | null): void {
    if (field) inputs()?.register(field);
  },
  unregister(field: object | null): void {
    if (!field) return;
    inputs()?.blurred(field);
    inputs()?.unregister(field);
  },
  focused(field: object | null): void {
    if (field) inputs()?.focused(field);
  },
  blurred(field: object | null): void {
    if (field) inputs()?.blurred(field);
  },
};
