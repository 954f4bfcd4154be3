import { device } from '../platform/device';

const inputs = () => device().keyboard?.inputs;

/** Registers the app's own text fields with the keyboard, on devices where it does not find them by itself. */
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
