import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { initI18n } from '../i18n/i18n';
import { NO_ANSWER } from '../lib/inTime';
import type { FilmOutput, PhotoOutput } from '../platform/camera';
import { toast } from '../ui/toast';
import { selectAttachmentsForTask } from './attachmentsSlice';
import type { CameraTarget } from './cameraHandOver';
import { finishInTurn } from './cameraShots';
import { CameraVisit } from './cameraVisit';
import { videoLimitsFor } from './videoLimits';

const limits = videoLimitsFor('standard');
const TASK: CameraTarget = { kind: 'task', id: 't' };

let app: TestApp;
let files: Map<string, string>;
let visit: CameraVisit;
let left: number;
let addedOnLeaving: string[];
const leave = () => {
  left++;
  addedOnLeaving = added();
};
const told = () => [...vi.mocked(toast.info).mock.calls, ...vi.mocked(toast.error).mock.calls].map(([title]) => title);
const tray = () => visit.state().shots.map(({ kind, pending }) => (pending ? `${kind}…` : kind));
const added = () => selectAttachmentsForTask(app.getState(), 't').map(({ kind, status }) => `${kind} ${status}`);
const takesLeft = () => [...files.keys()].filter((path) => /takes|_pending/.test(path));
const settled = () => new Promise((resolve) => setTimeout(resolve, 20));

beforeEach(async () => {
  initI18n('en');
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  for (const kind of ['info', 'error'] as const) vi.spyOn(toast, kind).mockReset().mockReturnValue('');
  app = await openTestApp();
  files = app.device.files.texts;
  app.device.utils.videoPoster = async (video, poster) => {
    if (!files.get(video)?.startsWith('film')) throw new Error('unreadable');
    files.set(poster, '144x256');
    return JSON.stringify({ width: 720, height: 1280, durationMs: 4000 });
  };
  visit = new CameraVisit(TASK);
  left = 0;
});

const allFinished = () => finishInTurn([], { finish: async () => {} });
afterEach(allFinished);

let takes = 0;
/** A camera that delivers each photo only when the test calls `answer`. */
function photos() {
  const answers: Array<(content: string | null) => void> = [];
  const output: PhotoOutput = {
    takePhoto: () =>
      new Promise((resolve, reject) =>
        answers.push((content) => {
          if (content === null) return reject(new Error('The camera was unplugged'));
          const path = `/files/takes/${++takes}.jpg`;
          files.set(path, content);
          resolve(`file://${path}`);
        }),
      ),
  };
  const press = (room = 5) => visit.takePhoto({ output, flash: 'off', room });
  const answer = async (content: string | null = '1280x720') => {
    answers.shift()!(content);
    await settled();
  };
  return { press, answer, take: async () => press() && answer() };
}

function films({ starts = async () => {} } = {}) {
  const running: Array<{ end(reason?: string, content?: string): Promise<void>; fail(path?: string): Promise<void> }> =
    [];
  const output: FilmOutput = {
    createRecorder: async () => {
      const path = `/files/takes/${++takes}.mp4`;
      let written: string | undefined;
      let film: (typeof running)[number];
      return {
        isRecording: true,
        recordedSeconds: 0,
        recordedBytes: 0,
        get filePath() {
          if (!written) throw new Error('no file');
          return written;
        },
        start: async (onEnd, onError) => {
          await starts();
          film = {
            end: (reason = 'stopped', content = 'film') => {
              files.set(path, content);
              onEnd(path, reason);
              return settled() as Promise<void>;
            },
            fail: (file) => {
              if (file) files.set(file, 'film');
              written = file;
              onError(new Error('The disk is full'));
              return settled() as Promise<void>;
            },
          };
          running.push(film);
        },
        stop: async () => void film.end(),
      };
    },
  };
  const press = async (room = 5) => {
    const began = visit.startTake({ output, limits, room });
    await settled();
    return began;
  };
  return { press, running };
}

test('what is taken is added in its order, also what was still on its way', async () => {
  const photo = photos();
  const film = films();
  await photo.take();
  await film.press();
  visit.stopTake();
  await settled();
  photo.press();
  const adding = visit.commitShots(leave);
  expect(visit.state().isAdding).toBe(true);
  await photo.answer();
  await adding;
  expect([addedOnLeaving, left]).toEqual([['image pending', 'video pending', 'image pending'], 1]);
  visit.close();
  await allFinished();
  expect(added()).toEqual(['image ready', 'video ready', 'image ready']);
  expect([told(), takesLeft()]).toEqual([[], []]);
});

test('a video waits for its poster even when another one was recorded after it', async () => {
  const film = films();
  const { videoPoster } = app.device.utils;
  let makePoster = () => {};
  app.device.utils.videoPoster = async (...call) => {
    await new Promise<void>((resolve) => {
      makePoster = resolve;
    });
    return videoPoster!(...call);
  };
  await film.press();
  visit.stopTake();
  await settled();
  app.device.utils.videoPoster = videoPoster;
  await film.press();
  visit.stopTake();
  await settled();
  expect(tray()).toEqual(['video…', 'video']);
  const adding = visit.commitShots(leave);
  await settled();
  makePoster();
  await adding;
  expect(addedOnLeaving).toEqual(['video pending', 'video pending']);
});

test.each([
  { photo: 'a shutter that fails', content: null, says: ["Couldn't save photo"] },
  { photo: 'a photo of a screen that has gone', content: '1x1', closes: true, says: [] },
])('$photo leaves nothing behind', async ({ content, closes, says }) => {
  const photo = photos();
  photo.press();
  expect(tray()).toEqual(['image…']);
  if (closes) visit.close();
  await photo.answer(content);
  expect([told(), takesLeft()]).toEqual([says, []]);
  if (!closes) expect(tray()).toEqual([]);
});

test('no more is taken than there is room for', async () => {
  const photo = photos();
  photo.press(1);
  // The first photo is still being taken, so this press is ignored without a notice.
  expect(photo.press(1)).toBe(false);
  expect(told()).toEqual([]);
  await photo.answer();
  expect([photo.press(1), await films().press(1)]).toEqual([false, false]);
  expect(told()).toEqual(['Max photos reached', 'Max attachments reached']);
});

test.each([
  {
    end: 'a limit',
    act: (film: any) => film.end('max-duration-reached'),
    keeps: ['video'],
    reason: 'length',
    says: [],
  },
  { end: 'a full disk', act: (film: any) => film.fail('/files/takes/part.mp4'), keeps: ['video'], says: [] },
  { end: 'a failure without a file', act: (film: any) => film.fail(), keeps: [], says: ["Couldn't record video"] },
  { end: 'a broken file', act: (film: any) => film.end('', 'dust'), keeps: [], says: ["Couldn't record video"] },
])('a video that ends by $end', async ({ act, keeps, reason = null, says }) => {
  const film = films();
  await film.press();
  expect(visit.state().take?.recorder).toBeTruthy();
  await act(film.running[0]);
  expect(visit.state()).toMatchObject({ take: null, stopReason: reason });
  expect([tray(), told()]).toEqual([keeps, says]);
  if (!keeps.length) expect(takesLeft()).toEqual([]);
  visit.close();
});

test('a video whose poster does not come in time goes without one', async () => {
  app.device.utils.videoPoster = async () => Promise.reject(Object.assign(new Error('late'), { code: NO_ANSWER }));
  const film = films();
  await film.press();
  visit.stopTake();
  await settled();
  expect([tray(), told()]).toEqual([['video'], []]);
  await visit.commitShots(leave);
  await allFinished();
  expect([added(), told(), takesLeft()]).toEqual([['video ready'], [], []]);
});

test('a stop pressed before the recording runs ends it as soon as it does', async () => {
  let begin = () => {};
  const film = films({ starts: () => new Promise((resolve) => void (begin = resolve)) });
  await film.press();
  visit.stopTake();
  expect([tray(), visit.state().take]).toEqual([['video…'], null]);
  begin();
  await settled();
  expect([tray(), visit.state().take]).toEqual([['video'], null]);
});

test('a video stopped at once does not keep the shutter from the next ones', async () => {
  let begin = () => {};
  const film = films({ starts: () => new Promise((resolve) => void (begin = resolve)) });
  await film.press();
  visit.stopTake();
  const beginFirst = begin;
  expect(await film.press()).toBe(true);
  begin();
  await settled();
  beginFirst();
  await settled();
  expect([tray(), !!visit.state().take?.recorder]).toEqual([['video'], true]);
  visit.stopTake();
  await photos().take();
  expect([tray(), told()]).toEqual([['video', 'video', 'image'], []]);
});

test('the limit that has ended a video is not shown for the next one', async () => {
  const film = films();
  await film.press();
  const [first] = film.running;
  const { end } = first;
  // The recorder has reached its limit and is still saving the file when the user stops it.
  first.end = async () => {};
  visit.stopTake();
  await film.press();
  await end('max-duration-reached');
  expect(visit.state()).toMatchObject({ take: { recorder: expect.anything() }, stopReason: null });
  expect(tray()).toEqual(['video']);
  visit.close();
});

test('a recording that cannot start says so once', async () => {
  const film = films({ starts: () => Promise.reject(new Error('No encoder')) });
  await film.press();
  expect([visit.state().take, tray(), told()]).toEqual([null, [], ["Couldn't record video"]]);
  await visit.confirmDiscard(leave);
  expect(left).toBe(1);
});

test('leaving asks once, and after the running video was kept', async () => {
  const photo = photos();
  const film = films();
  await photo.take();
  await film.press();
  void visit.confirmDiscard(leave);
  void visit.confirmDiscard(leave);
  await settled();
  expect(app.device.seen.alerts).toMatchObject([
    { title: 'Discard photos and videos?', message: '2 captured items will be deleted.' },
  ]);
  app.device.act.answerAlert('Cancel');
  expect([tray(), left]).toEqual([['image', 'video'], 0]);

  void visit.confirmDiscard(leave);
  app.device.act.answerAlert('Discard');
  await settled();
  expect([left, takesLeft()]).toEqual([1, []]);
});

test('a shot that cannot be staged does not keep the others back', async () => {
  const photo = photos();
  for (let i = 0; i < 3; i++) await photo.take();
  files.delete(visit.state().shots[1].path!);
  await visit.commitShots(leave);
  expect([addedOnLeaving, told(), left]).toEqual([['image pending', 'image pending'], ["Couldn't save photo"], 1]);
});

test('a photo that cannot be read disappears from its task', async () => {
  const photo = photos();
  photo.press();
  await photo.answer('no picture');
  await visit.commitShots(leave);
  await allFinished();
  expect([added(), told()]).toEqual([[], ["Couldn't save photo"]]);
});

test('a note gets the files as they are', async () => {
  const onCaptured = vi.fn(() => {
    throw new Error('The editor has gone');
  });
  visit = new CameraVisit({ kind: 'note', noteId: 'n', onCaptured });
  const photo = photos();
  const film = films();
  await photo.take();
  visit.setPhotoSize('shot-1', 1280, 720);
  await film.press();
  visit.stopTake();
  await settled();
  await visit.commitShots(leave);
  visit.close();
  expect(onCaptured).toHaveBeenCalledWith([
    expect.objectContaining({ kind: 'image', path: expect.stringContaining('_pending'), width: 1280, height: 720 }),
    expect.objectContaining({ kind: 'video', posterPath: expect.stringContaining('_pending'), durationMs: 4000 }),
  ]);
  expect([told(), left, takesLeft().length]).toEqual([["Couldn't save photo"], 1, 3]);
});
