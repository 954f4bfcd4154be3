// Installs everything that the other commands need. Running it is optional: each command also installs what it needs.
import './packages.mjs';
import { browserSettings } from './browsers.mjs';

if (!browserSettings()) process.exitCode = 1;
