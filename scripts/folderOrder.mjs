// Checks that the folders of src and browser import only from those listed above them in docs/architecture.md. Type
// imports are exempt.
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const page = readFileSync(`${root}docs/architecture.md`, 'utf8');
const namesIn = (heading) =>
  [
    ...page
      .split(`## ${heading}\n`)[1]
      .split('\n## ')[0]
      .matchAll(/^\| `([^`]+)`/gm),
  ].map((row) => row[1]);

const leaves = new Set(namesIn('Leaves that every folder may import'));

const IMPORT =
  /^(?:import|export)\s+(type\s)?([^;'"]*?)\s*(?:from\s+)?['"]([^'"]+)['"]|\bimport\(\s*['"]([^'"]+)['"]\s*\)/gm;
const onlyTypes = (names) =>
  /^\{[^}]*\}$/.test(names) &&
  names
    .slice(1, -1)
    .split(',')
    .every((name) => !name.trim() || name.trim().startsWith('type '));

const faults = [];
for (const side of ['src', 'browser']) {
  const order = namesIn(`Order of the folders in ${side}`);
  const rankOf = (folder) => order.indexOf(folder);
  for (const { name: folder } of readdirSync(root + side, { withFileTypes: true }).filter((part) =>
    part.isDirectory(),
  )) {
    if (rankOf(folder) < 0) {
      faults.push(`${side}/${folder} has no place in docs/architecture.md`);
      continue;
    }
    for (const file of readdirSync(`${root}${side}/${folder}`, { recursive: true })) {
      if (!/\.tsx?$/.test(file) || /\.test\.tsx?$/.test(file)) continue;
      const source = readFileSync(`${root}${side}/${folder}/${file}`, 'utf8');
      for (const [, type, names, from, loaded] of source.matchAll(IMPORT)) {
        const target = (from ?? loaded).match(/^(?:\.\.\/)+([a-zA-Z]+)\/(.+)$/);
        if (!target || type || (names && onlyTypes(names)) || leaves.has(`${target[1]}/${target[2]}`)) continue;
        if (rankOf(target[1]) > rankOf(folder))
          faults.push(`${side}/${folder}/${file} imports ${target[0]} from below`);
      }
    }
  }
}

if (faults.length) {
  console.error(faults.join('\n'));
  process.exitCode = 1;
}
