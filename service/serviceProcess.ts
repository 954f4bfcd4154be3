import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';

const root = fileURLToPath(new URL('..', import.meta.url));

/** For tests: the service as a process of its own, which they can kill in the middle of its work. */
export class ServiceProcess {
  readonly dataDir = mkdtempSync(join(tmpdir(), 'service-'));
  port = 0;
  #running: ChildProcess | null = null;

  private constructor(private readonly outDir: string) {}

  static async build(): Promise<ServiceProcess> {
    // Built inside the project, as the service would not find its packages from another folder.
    const builds = `${root}.cache`;
    mkdirSync(builds, { recursive: true });
    const outDir = mkdtempSync(`${builds}/service-`);
    await build({
      configFile: `${root}vite.config.ts`,
      logLevel: 'error',
      build: { ssr: true, outDir, emptyOutDir: true },
    });
    return new ServiceProcess(outDir);
  }

  async start(): Promise<number> {
    const running = spawn(process.execPath, [`${this.outDir}/main.js`], {
      env: { ...process.env, PORT: '0', TOLVO_DATA: this.dataDir },
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    this.#running = running;
    const [line] = await Promise.race([once(running.stdout, 'data'), once(running, 'exit')]);
    this.port = Number(/port (\d+)/.exec(String(line))?.[1]);
    if (!this.port) throw new Error('The service did not start');
    return this.port;
  }

  /** Ends the process as abruptly as a power cut would. */
  async kill(): Promise<void> {
    const running = this.#running;
    if (!running || running.exitCode !== null || running.signalCode !== null) return;
    const exited = once(running, 'exit');
    running.kill('SIGKILL');
    await exited;
  }

  async remove(): Promise<void> {
    await this.kill();
    rmSync(this.outDir, { recursive: true, force: true });
    rmSync(this.dataDir, { recursive: true, force: true });
  }
}
