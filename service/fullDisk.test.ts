import { randomUUID } from 'node:crypto';
import * as fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type RunningService, startService } from './startService';
import { changeOf, PASSWORD, request, TestDevice, taskPayload } from './testDevice';

const disk = vi.hoisted(() => ({ isFull: false, holdsLongFiles: false }));

vi.mock('node:fs', async (importOriginal) => {
  const real = await importOriginal<typeof import('node:fs')>();
  const noRoom = () => Object.assign(new Error('no space left on device'), { code: 'ENOSPC' });
  let isCut = false;
  /** A full disk takes in what fits, and refuses the rest. */
  const writeSync = (file: number, bytes: Buffer, from = 0) => {
    isCut = disk.isFull && !isCut;
    if (isCut) return real.writeSync(file, bytes, from, Math.ceil((bytes.length - from) / 2));
    if (disk.isFull) throw noRoom();
    return real.writeSync(file, bytes, from);
  };
  const readFileSync = (...file: Parameters<typeof real.readFileSync>) => {
    if (disk.holdsLongFiles)
      throw Object.assign(new RangeError('greater than 2 GiB'), { code: 'ERR_FS_FILE_TOO_LARGE' });
    return real.readFileSync(...file);
  };
  return { ...real, writeSync, readFileSync };
});

const APP_PAGE = '<title>The app</title>';
let dataDir: string;
let appDir: string;
let service: RunningService;

const start = async () => {
  service = await startService({ port: 0, dataDir, appDir, test: true });
};
const restart = async () => {
  await service.close().catch(() => {});
  await start();
};

beforeEach(async () => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  [dataDir, appDir] = ['service-', 'app-'].map((name) => fs.mkdtempSync(join(tmpdir(), name)));
  fs.writeFileSync(join(appDir, 'index.html'), APP_PAGE);
  await start();
});
afterEach(async () => {
  Object.assign(disk, { isFull: false, holdsLongFiles: false });
  await service.close();
  for (const folder of [dataDir, appDir]) fs.rmSync(folder, { recursive: true });
});

const newTask = () => changeOf('task', randomUUID(), 'insert', taskPayload());
const signIn = () => TestDevice.signIn(service.port, 'anna');
const push = async (phone: TestDevice, task = newTask()) => ({ task, data: await phone.push(task) });
const tasksOf = async (phone: TestDevice) =>
  (await phone.pull()).filter(({ entityType }) => entityType === 'task').map(({ entityId }) => entityId);

test('what was answered for is there after every start, however often the disk was full', async () => {
  const answered: string[] = [];
  for (let round = 0; round < 3; round++) {
    const phone = await signIn();
    for (const isFull of [false, true, false]) {
      disk.isFull = isFull;
      const { task, data } = await push(phone);
      expect(!!data).toBe(!isFull);
      if (data) answered.push(task.entityId);
    }
    await restart();
    expect(await tasksOf(await signIn())).toEqual(expect.arrayContaining(answered));
  }
});

/** Connects the phone to the restarted service and lets it pull from the start. */
const onRestarted = (phone: TestDevice) => Object.assign(phone, { port: service.port, cursor: null });

test('a full disk keeps nobody from reading, and tells nobody what it does not hold', async () => {
  const [phone, tablet, newPhone] = [await signIn(), await signIn(), await signIn()];
  const { task: read } = await push(phone);
  await tablet.pull();
  const { task: stored } = await push(phone);
  disk.isFull = true;
  const { task: refused, data } = await push(phone);
  expect(data).toBeUndefined();
  expect((await phone.call('GET', '/account')).data).toMatchObject({ email: 'anna@example.com' });
  expect(await (await fetch(`http://localhost:${service.port}`)).text()).toBe(APP_PAGE);
  expect(await tasksOf(tablet)).toEqual([stored.entityId]);
  expect(await tasksOf(newPhone)).toEqual([read.entityId, stored.entityId]);

  await restart();
  expect(await tasksOf(onRestarted(newPhone))).toEqual([read.entityId, stored.entityId]);
  expect((await push(newPhone)).data).toBeUndefined();
  disk.isFull = false;
  await push(newPhone, refused);
  // Positions lost in the restart are given out again, so the tablet's cursor must not have passed them.
  tablet.port = service.port;
  expect(await tasksOf(tablet)).toContain(refused.entityId);
});

test('a phone stays signed in that renews its tokens while the disk is full, also when the service starts anew', async () => {
  const phone = await signIn();
  const renew = async () => {
    const { refreshToken } = phone.tokens;
    const { status, data } = await request(service.port, 'POST', '/auth/refresh', { refreshToken });
    if (data) phone.tokens = data;
    return status;
  };
  disk.isFull = true;
  for (const isStartedAnew of [false, false, true, true]) {
    if (isStartedAnew) await restart();
    expect(await renew()).toBe(200);
    phone.port = service.port;
    expect((await phone.call('GET', '/account')).data).toMatchObject({ email: 'anna@example.com' });
  }
  disk.isFull = false;
  for (let times = 0; times < 2; times++) expect(await renew()).toBe(200);
  await restart();
  expect(await renew()).toBe(200);
});

test('nobody is signed in with a session that the service would not know after its next start', async () => {
  const login = { email: 'anna@example.com', password: PASSWORD };
  const logIn = () => request(service.port, 'POST', '/auth/login', login);
  await signIn();
  disk.isFull = true;
  for (let times = 0; times < 2; times++) expect(await logIn()).toMatchObject({ success: false, status: 507 });
  disk.isFull = false;
  const { data: tokens } = await logIn();
  await restart();
  expect((await request(service.port, 'GET', '/account', undefined, tokens.accessToken)).data).toMatchObject({
    email: login.email,
  });
});

test('who cannot sign up while the disk is full can do so afterwards', async () => {
  const signUp = async () => {
    const login = { email: 'ona@example.com', username: 'ona', password: PASSWORD };
    return (await request(service.port, 'POST', '/auth/register', login)).status;
  };
  const phone = await signIn();
  disk.isFull = true;
  await push(phone);
  expect(await signUp()).toBe(507);
  disk.isFull = false;
  expect(await signUp()).toBe(200);
});

test('who sends a file is told that the disk is full', async () => {
  const phone = await signIn();
  const { task } = await push(phone);
  const file = { taskId: task.entityId, fileName: 'a', mimeType: 'text/plain', sizeBytes: 5 };
  const announce = () => phone.call('POST', '/attachments/upload-url', file);
  const { data } = await announce();
  disk.isFull = true;
  const refused = { success: false, code: 'STORAGE_FULL' };
  expect(await (await fetch(data.uploadUrl, { method: 'PUT', body: 'Bread' })).json()).toMatchObject(refused);
  expect(await announce()).toMatchObject(refused);
});

test('a log is read that is too long to be read at one go', async () => {
  const { task } = await push(await signIn());
  disk.holdsLongFiles = true;
  await restart();
  disk.holdsLongFiles = false;
  expect(await tasksOf(await signIn())).toEqual([task.entityId]);
});

test('a log with gaps from before is read around them', async () => {
  const phone = await signIn();
  const { task } = await push(phone);
  await service.close();
  const log = join(dataDir, 'service.jsonl');
  const [whole, half] = [fs.readFileSync(log, 'utf8'), '[["records","x","task:y",{"own'];
  const row = JSON.stringify([['feedback', '', 'late', { text: 'Later' }]]);
  fs.writeFileSync(log, `${whole}${half}${'\0'.repeat(40)}${row}\n${'\0'.repeat(7)}${row}\n`);
  await start();
  expect(fs.readFileSync(log, 'utf8')).toContain('Later');
  expect(await tasksOf(await signIn())).toEqual([task.entityId]);
});
