import { device } from '../platform/device';

/** The version of the commands and events that the app's logic counts on. */
const FIELD_CONTRACT = 2;

/** The version that the installed app brings; 0 where it has no such field. */
const binaryFieldContract = () => device().composerField?.contract ?? 0;

export const composerFieldAvailable = () => binaryFieldContract() >= FIELD_CONTRACT;
