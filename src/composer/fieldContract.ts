import { device } from '../platform/device';

/** The version of the native field's commands and events that this code needs. */
const FIELD_CONTRACT = 2;

/** The version that the installed app provides; 0 if it has no native field. */
const binaryFieldContract = () => device().composerField?.contract ?? 0;

export const composerFieldAvailable = () => binaryFieldContract() >= FIELD_CONTRACT;
