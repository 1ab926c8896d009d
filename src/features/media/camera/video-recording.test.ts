import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RecordedVideo, VideoRecorder } from '@/platform/camera-types';
import { useAppAlertStore } from '@/store/alert-store';
import { useCallStore } from '@/store/call-store';
import { hasUnsavedWork } from '@/store/unsaved-work';
import { createVideoRecording } from './video-recording';

const VIDEO = { uri: 'file:///note.mp4', mime: 'video/mp4' };

let recording: ReturnType<typeof createVideoRecording>;
const onRecorded = vi.fn();
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const isRecording = () => recording.store.getState().isRecording;
const alerts = () => useAppAlertStore.getState().queue.map(({ title }) => title);

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  useAppAlertStore.setState({ queue: [] });
  useCallStore.getState().reset();
  recording = createVideoRecording();
});
afterEach(() => {
  recording.leave();
  vi.useRealTimers();
});

/** One that is ready after so long, and may end by itself. */
function makeRecorder({ readyMs = 0, limitMs = 30_000 } = {}) {
  const { promise: video, resolve: end, reject: fail } = Promise.withResolvers<RecordedVideo>();
  const recorder = {
    video,
    stop: vi.fn(async () => end(VIDEO)),
    cancel: vi.fn(async () => {
      end(VIDEO); // some tell of a cancelled one, too
      throw new Error('not recording');
    }),
  } satisfies VideoRecorder;
  const open = vi.fn(async () => {
    await new Promise((resolve) => setTimeout(resolve, readyMs));
    setTimeout(() => end(VIDEO), limitMs);
    return recorder;
  });
  return { recorder, open, fail };
}

test.each([
  [4600, 5],
  [40_000, 30],
])('stopped after %d ms, a video of %d s is handed over once', async (ms, seconds) => {
  const { open } = makeRecorder({ readyMs: 500 });
  void recording.start(open, onRecorded);
  await pass(500 + ms);
  recording.stop();
  await pass(100);
  expect(onRecorded).toHaveBeenCalledExactlyOnceWith(VIDEO, seconds);
  expect([isRecording(), hasUnsavedWork()]).toEqual([false, false]);
});

test('presses that follow the first start nothing', async () => {
  const { open } = makeRecorder({ readyMs: 500 });
  for (const _ of [1, 2, 3]) {
    void recording.start(open, onRecorded);
    await pass(300);
  }
  expect(open).toHaveBeenCalledOnce();
  expect([isRecording(), hasUnsavedWork()]).toEqual([true, true]);
});

test.each([
  ['before the recorder is ready', 100],
  ['while it records', 2000],
])('who leaves %s gets no video and no alert', async (_when, ms) => {
  const { open, recorder } = makeRecorder({ readyMs: 500 });
  void recording.start(open, onRecorded);
  await pass(ms);
  recording.leave();
  await pass(60_000);
  expect(recorder.cancel).toHaveBeenCalledOnce();
  expect(isRecording()).toBe(false);
  expect(onRecorded).not.toHaveBeenCalled();
  expect(alerts()).toEqual([]);
});

test.each([
  ['a video note', { sendsAtOnce: true }, 2000, 0],
  ['a video', {}, 2000, 1],
  ['a video that is about to begin', {}, 100, 0],
])('a call ends %s', async (_what, how, ms, handedOver) => {
  recording = createVideoRecording(how);
  const { open } = makeRecorder({ readyMs: 500 });
  void recording.start(open, onRecorded);
  await pass(ms);
  useCallStore.getState().set({ phase: 'incoming' });
  await pass(1000);
  expect(isRecording()).toBe(false);
  expect(onRecorded).toHaveBeenCalledTimes(handedOver);

  await pass(60_000);
  void recording.start(makeRecorder().open, onRecorded); // on purpose, during the call
  useCallStore.getState().set({ phase: 'active' });
  await pass(2000);
  expect(isRecording()).toBe(true);
  expect(onRecorded).toHaveBeenCalledTimes(handedOver);
});

test.each([
  [false, 1],
  [true, 0],
])(
  'a video that is hidden ends (sent at once: %s) and is handed over %d times',
  async (sendsAtOnce, times) => {
    recording = createVideoRecording({ sendsAtOnce });
    void recording.start(makeRecorder().open, onRecorded);
    const hide = recording.show();
    await pass(3000);
    hide();
    await pass(0);
    expect(isRecording()).toBe(false);
    expect(onRecorded).toHaveBeenCalledTimes(times);
  },
);

test.each([
  ['a video is kept', {}, 1, []],
  ['a video note is not sent unasked, but told of', { sendsAtOnce: true }, 0, ['Не удалось записать']],
])('where the microphone goes, %s', async (_what, how, times, told) => {
  recording = createVideoRecording(how);
  const { open, recorder } = makeRecorder();
  recorder.video = Promise.resolve({ ...VIDEO, isCutOff: true });
  void recording.start(open, onRecorded);
  await pass(0);
  expect(isRecording()).toBe(false);
  expect(onRecorded).toHaveBeenCalledTimes(times);
  expect(alerts()).toEqual(told);
});

test('each failure is told of, and another try begins anew', async () => {
  await recording.start(async () => null, onRecorded);
  await recording.start(() => Promise.reject(new Error('камера занята')), onRecorded);
  const { open, fail } = makeRecorder();
  void recording.start(open, onRecorded);
  await pass(1000);
  fail(new Error('нет места'));
  await pass(0);
  expect(isRecording()).toBe(false);
  expect(onRecorded).not.toHaveBeenCalled();
  expect(alerts()).toEqual(['Нет доступа', 'Не удалось начать запись', 'Не удалось записать']);
});
