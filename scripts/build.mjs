import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const stamp = `${root}dist/.sources`;
const SOURCES = ['src', 'browser', 'service', 'vite.config.ts', 'packageRewrites.ts', 'package-lock.json'];

function hashSources() {
  const hash = createHash('sha256');
  for (const source of SOURCES) {
    const files = statSync(root + source).isFile() ? [''] : readdirSync(root + source, { recursive: true }).sort();
    for (const file of files) {
      const path = file ? `${root}${source}/${file}` : root + source;
      if (/\.test\.tsx?$/.test(file) || !statSync(path).isFile()) continue;
      hash.update(path).update(readFileSync(path));
    }
  }
  return hash.digest('hex');
}

function vite(...args) {
  const { NODE_ENV, VITEST, ...env } = process.env;
  const run = spawn(
    process.execPath,
    [`${root}node_modules/vite/bin/vite.js`, 'build', '--logLevel', 'warn', ...args],
    {
      cwd: root,
      env,
      stdio: 'inherit',
    },
  );
  return new Promise((resolve, reject) => {
    run.on('exit', (code) => (code === 0 ? resolve() : reject(new Error('The build failed'))));
  });
}

export const buildService = () => vite('--ssr');

/** Builds the app and the service into dist, unless dist already holds a build of the same sources. */
export async function buildIfStale() {
  const sources = hashSources();
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === sources) return;

  console.log('Building');
  rmSync(stamp, { force: true });
  // One after the other: Vite allows one build of a project at a time.
  await vite();
  await buildService();
  writeFileSync(stamp, sources);
}
