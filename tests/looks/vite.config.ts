import { fileURLToPath } from 'node:url';
import { defineConfig, mergeConfig } from 'vite';
import appConfig from '../../vite.config';

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));

// One sheet with everything that the app is drawn from, to look at while changing any of it:
//   npx vite --config tests/looks/vite.config.ts
export default defineConfig((env) => {
  const { test: _, ...app } = appConfig(env) as Record<string, unknown>;
  return {
    ...mergeConfig(app, { server: { port: 3466, fs: { allow: [at('../..')] } } }),
    root: at('.'),
    publicDir: at('../../browser/public'),
    cacheDir: at('../../node_modules/.vite-looks'),
  };
});
