// Finds exports that no other file uses, or only tests do.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
/** `@offered` in the comment right above an export marks it as meant for future callers. It may then be unused. */
const EXPORT = /(@offered\b(?:[^*]|\*(?!\/))*\*\/\n)?^export (?:async )?(?:const|let|function|class) (\w+)/gm;
const IMPORT = /^(?:import|export)\s+([^;'"]*?)\s*from\s*['"](\.[^'"]+)['"]|\bimport\s*\(\s*['"](\.[^'"]+)['"]\s*\)/gm;

const files = new Map();
for (const folder of ['src', 'browser', 'service', 'tests'])
  for (const name of readdirSync(join(root, folder), { recursive: true }))
    if (/\.tsx?$/.test(name)) files.set(join(root, folder, name), readFileSync(join(root, folder, name), 'utf8'));
let build = '';
for (const name of ['vite.config.ts', 'packageRewrites.ts']) {
  const source = readFileSync(join(root, name), 'utf8');
  files.set(join(root, name), source);
  build += source;
}

const isTest = (path) => /^tests\/|\.test\.tsx?$|\/test[A-Z]\w+\.ts$/.test(relative(root, path));
/** Files named in the build's settings are not checked: npm packages import from them, which this script cannot see. */
const isPackage = (path) => build.includes(`('${relative(root, path)}')`);

/** The names in the braces of an import. Returns no set for an import without braces, which may use any export. */
function namesIn(clause) {
  const named = clause?.match(/\{([^}]*)\}/);
  return named && new Set([...named[1].matchAll(/(\w+)(?:\s+as\s+\w+)?\s*(?:,|$)/g)].map(([, name]) => name));
}

/** The importers of each file, by its path without the extension. A `.web` variant is imported by the same path. */
const importers = new Map();
for (const [path, source] of files)
  for (const [, clause, from, loaded] of source.matchAll(IMPORT)) {
    const target = join(dirname(path), from ?? loaded).replace(/\.tsx?$/, '');
    importers.set(target, [...(importers.get(target) ?? []), { path, names: namesIn(clause) }]);
  }

const faults = [];
for (const [path, source] of files) {
  if (path.startsWith(join(root, 'tests/')) || isPackage(path)) continue;
  const users = importers.get(path.replace(/(\.web)?\.tsx?$/, '')) ?? [];
  for (const [, offered, name] of source.matchAll(EXPORT)) {
    const word = new RegExp(`\\b${name}\\b`, 'g');
    const using = users
      .filter((user) => user.names?.has(name) ?? files.get(user.path).match(word))
      .map((user) => user.path);
    const fault = `${relative(root, path)}: ${name}`;
    if (offered) {
      if (!using.every(isTest)) faults.push(`${fault} is used and no longer just offered`);
    } else if (!using.length) faults.push(`${fault} is exported for nobody`);
    else if (!isTest(path) && using.every(isTest) && source.match(word).length === 1)
      faults.push(`${fault} is used by tests alone`);
  }
}

if (faults.length) {
  console.error(faults.join('\n'));
  process.exitCode = 1;
}
