// Installs everything that the other commands need. They also do so by themselves, as far as they need it.
import './packages.mjs';
import { browserSettings } from './chromium.mjs';

if (!browserSettings()) process.exitCode = 1;
