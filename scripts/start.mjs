import './packages.mjs';
import { resolve } from 'node:path';
import { buildIfStale } from './build.mjs';
import { startService } from './service.mjs';

await buildIfStale();
const { address, exited } = await startService({
  port: process.env.PORT ?? 3420,
  dataFolder: resolve(process.env.TOLVO_DATA ?? '.data'),
});
console.log(`Tolvo runs at ${address}`);
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit());
process.exitCode = await exited;
