import { buildIfStale } from '../../scripts/build.mjs';

export const setup = () => buildIfStale();
