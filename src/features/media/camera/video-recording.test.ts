import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RecordedVideo, VideoRecorder } from '@/platform/camera-types';
import { useAppAlertStore } from '@/store/alert-store';
import { useCallStore } from '@/store/call-store';
import { hasUnsavedWork } from '@/store/unsaved-work';
import { createVideoRecording } from './video-recording';

const VIDEO = { uri: 'file:///note.mp4', mime: 'video/mp4' };

let recording: ReturnType<typeof createVideoRecording>;
const onRecorded = vi.fn();
const onInterrupted = vi.fn();
/** Returns how many videos `onRecorded` and `onInterrupted` have received. */
const countVideos = () => ({
  recorded: onRecorded.mock.calls.length,
  interrupted: onInterrupted.mock.calls.length,
});
const advance = (ms: number) => vi.advanceTimersByTimeAsync(ms);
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
  recording.dispose();
  vi.useRealTimers();
});

/** Creates a recorder that becomes ready after `readyMs` and stops on its own after `limitMs`. */
function createRecorder({ readyMs = 0, limitMs = 30_000 } = {}) {
  const { promise: video, resolve: finish, reject: fail } = Promise.withResolvers<RecordedVideo>();
  const recorder = {
    video,
    stop: vi.fn(async () => finish(VIDEO)),
    cancel: vi.fn(async () => {
      finish(VIDEO); // some also report a cancelled video
      throw new Error('not recording');
    }),
  } satisfies VideoRecorder;
  const open = vi.fn(async () => {
    await new Promise((resolve) => setTimeout(resolve, readyMs));
    setTimeout(() => finish(VIDEO), limitMs);
    return recorder;
  });
  return { recorder, open, fail };
}

test.each([
  [4600, 5],
  [40_000, 30],
])('a recording stopped after %d ms yields one video of %d s', async (ms, seconds) => {
  const { open } = createRecorder({ readyMs: 500 });
  void recording.start(open, onRecorded);
  await advance(500 + ms);
  recording.stop();
  await advance(100);
  expect(onRecorded).toHaveBeenCalledExactlyOnceWith(VIDEO, seconds);
  expect([isRecording(), hasUnsavedWork()]).toEqual([false, false]);
});

test('only the first of several taps starts a recording', async () => {
  const { open } = createRecorder({ readyMs: 500 });
  for (const _ of [1, 2, 3]) {
    void recording.start(open, onRecorded);
    await advance(300);
  }
  expect(open).toHaveBeenCalledOnce();
  expect([isRecording(), hasUnsavedWork()]).toEqual([true, true]);
});

test.each([
  ['before the recorder is ready', 100],
  ['while it records', 2000],
])('leaving %s yields no video and no alert', async (_when, ms) => {
  const { open, recorder } = createRecorder({ readyMs: 500 });
  void recording.start(open, onRecorded);
  await advance(ms);
  recording.dispose();
  await advance(60_000);
  expect(recorder.cancel).toHaveBeenCalledOnce();
  expect(isRecording()).toBe(false);
  expect(onRecorded).not.toHaveBeenCalled();
  expect(alerts()).toEqual([]);
});

test.each([
  ['a video note', onInterrupted, 2000, { recorded: 0, interrupted: 1 }],
  ['a video', undefined, 2000, { recorded: 1, interrupted: 0 }],
  ['a video that is about to start', undefined, 100, { recorded: 0, interrupted: 0 }],
])(
  'a call ends %s, but not what is recorded deliberately during the call',
  async (_what, interruptedHandler, ms, expectedCounts) => {
    recording = createVideoRecording(interruptedHandler);
    const { open } = createRecorder({ readyMs: 500 });
    void recording.start(open, onRecorded);
    await advance(ms);
    useCallStore.getState().set({ phase: 'incoming' });
    await advance(1000);
    expect(isRecording()).toBe(false);
    expect(countVideos()).toEqual(expectedCounts);

    await advance(60_000);
    void recording.start(createRecorder().open, onRecorded); // deliberately, during the call
    useCallStore.getState().set({ phase: 'active' });
    await advance(2000);
    expect(isRecording()).toBe(true);
    expect(countVideos()).toEqual(expectedCounts);
  },
);

test.each([
  ['delivered', undefined, { recorded: 1, interrupted: 0 }],
  ['not sent without being reviewed', onInterrupted, { recorded: 0, interrupted: 1 }],
])('hiding a recording ends it, and the video is %s', async (_how, interruptedHandler, expectedCounts) => {
  recording = createVideoRecording(interruptedHandler);
  void recording.start(createRecorder().open, onRecorded);
  const hide = recording.show();
  await advance(3000);
  hide();
  await advance(0);
  expect(isRecording()).toBe(false);
  expect(countVideos()).toEqual(expectedCounts);
});

test.each([
  ['a video is delivered', undefined, { recorded: 1, interrupted: 0 }],
  ['a video note is not sent without being reviewed', onInterrupted, { recorded: 0, interrupted: 1 }],
])('when the microphone is lost, %s', async (_what, interruptedHandler, expectedCounts) => {
  recording = createVideoRecording(interruptedHandler);
  const { open, recorder } = createRecorder();
  recorder.video = Promise.resolve({ ...VIDEO, isCutOff: true });
  void recording.start(open, onRecorded);
  await advance(0);
  expect(isRecording()).toBe(false);
  expect(countVideos()).toEqual(expectedCounts);
});

test('each failure is reported, and the next attempt starts from scratch', async () => {
  await recording.start(async () => null, onRecorded);
  await recording.start(() => Promise.reject(new Error('камера занята')), onRecorded);
  const { open, fail } = createRecorder();
  void recording.start(open, onRecorded);
  await advance(1000);
  fail(new Error('нет места'));
  await advance(0);
  expect(isRecording()).toBe(false);
  expect(onRecorded).not.toHaveBeenCalled();
  expect(alerts()).toEqual(['Нет доступа', 'Не удалось начать запись', 'Не удалось записать']);
});
