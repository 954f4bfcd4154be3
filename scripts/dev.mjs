import './packages.mjs';
import { resolve } from 'node:path';
import { buildService } from './build.mjs';
import { startService } from './service.mjs';

await buildService();
await startService({
  port: process.env.PORT ?? 3420,
  dataFolder: resolve(process.env.TOLVO_DATA ?? '.data'),
  nodeOptions: ['--watch-path=dist/service'],
});

const { build, createServer } = await import('vite');
// Rebuilds the service whenever its files change. The running service then restarts by itself (`--watch-path`).
await build({ build: { ssr: true, watch: {} }, logLevel: 'warn', mode: 'production' });
// The build above has set this to "production", which would turn off hot reloading in the page.
process.env.NODE_ENV = 'development';
const server = await createServer({ mode: 'development' });
await server.listen();
server.printUrls();
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit());
