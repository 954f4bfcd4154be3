// Runs the benchmarks, which print their figures and fail when one is worse than its limit.
import './packages.mjs';
import { spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { findChromium } from './browsers.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const chromium = findChromium();
const env = { ...process.env, BENCH: '1', ...(chromium && { TOLVO_CHROMIUM: chromium }) };
const run = (...args) =>
  spawnSync(`${root}node_modules/.bin/vitest`, ['run', ...args], { cwd: root, env, stdio: 'inherit' }).status;

const inNode = run('--no-file-parallelism');
const inPage = chromium ? run('--config', 'vitest.flows.config.ts') : 1;
process.exitCode = inNode || inPage;
