import { device } from '../platform/device';

const inputs = () => device().keyboard?.inputs;

/** Tells the keyboard of the app's own text fields, on a device whose keyboard knows only those that it is told of. */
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
