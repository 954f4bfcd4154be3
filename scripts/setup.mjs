// Everything that the other commands need; they also run it by themselves as far as they need it.
import './packages.mjs';
import { findChromium } from './chromium.mjs';

if (!findChromium()) process.exitCode = 1;
