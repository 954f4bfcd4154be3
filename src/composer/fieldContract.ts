import { device } from '../platform/device';

/** The version of the native field's commands and events that this code needs. */
const FIELD_CONTRACT = 2;

/** The version in the installed app; 0 if that has no such field. */
const binaryFieldContract = () => device().composerField?.contract ?? 0;

export const composerFieldAvailable = () => binaryFieldContract() >= FIELD_CONTRACT;
