// Everything that the other commands need; they also run it by themselves as far as they need it.
import './packages.mjs';
import { browserSettings } from './chromium.mjs';

if (!browserSettings()) process.exitCode = 1;
