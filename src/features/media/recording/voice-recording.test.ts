import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { setDecoyMode } from '@/core/current-account';
import type { AudioRecorder } from '@/platform/audio-recorder-types';
import { useAppAlertStore } from '@/store/alert-store';
import { useVideoNotePlaybackStore } from '@/store/audio-focus';
import { useCallStore } from '@/store/call-store';
import { noteHiddenChatsActivity, useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useMediaToastStore } from '@/store/media-toast-store';
import { hasUnsavedWork } from '@/store/unsaved-work';
import { createVoiceRecording } from './voice-recording';

let startedAt = 0;
const stop = vi.fn(async (): Promise<string | null> => 'blob:voice');
const recorder: AudioRecorder = {
  getStatus: () => ({ durationMs: Date.now() - startedAt, db: -20 }),
  pause: vi.fn(),
  resume() {},
  stop,
};
const receiveCall = () => useCallStore.getState().set({ phase: 'incoming' });
const startRecorder = vi.fn<() => Promise<AudioRecorder | null>>();
vi.mock('@/platform/audio-recorder', () => ({ startRecorder: () => startRecorder() }));

const onSend = vi.fn();
const onInterrupted = vi.fn();
let voice: ReturnType<typeof createVoiceRecording>;
const advance = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const release = (options = {}) => voice.finishHold({ cancelled: false, locked: false, ...options });
const isRecording = () => voice.store.getState().isRecording;

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  startRecorder.mockImplementation(async () => {
    startedAt = Date.now();
    return recorder;
  });
  voice = createVoiceRecording(onSend, onInterrupted);
  voice.show();
  useMediaToastStore.setState({ message: null });
  useAppAlertStore.setState({ queue: [] });
  useCallStore.getState().reset();
});
afterEach(() => {
  voice.cancelRecording();
  vi.useRealTimers();
});

/**
 * Holds the button until `ms` after the microphone was requested, which happens 250 ms after the press. The
 * recorder starts after `permissionMs`.
 */
async function holdFor(ms: number, permissionMs = 0) {
  startRecorder.mockImplementationOnce(async () => {
    if (permissionMs > 0) await new Promise((resolve) => setTimeout(resolve, permissionMs));
    startedAt = Date.now();
    return recorder;
  });
  voice.beginHold();
  await advance(250 + ms);
}

test.each([
  [600, {}, null],
  [700, {}, 1],
  [2600, {}, 3],
  [2600, { cancelled: true }, null],
  [2600, { cancelled: true, locked: true }, null],
])(
  'a button held for %d ms and released with %j sends a message of %j seconds (null: none)',
  async (ms, options, durationSeconds) => {
    await holdFor(ms);
    release(options);
    await advance(0);
    expect(stop).toHaveBeenCalledOnce();
    expect(isRecording()).toBe(false);
    if (durationSeconds === null) expect(onSend).not.toHaveBeenCalled();
    else expect(onSend).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ durationSeconds }));
  },
);

test.each([
  ['the same user', () => {}, 1],
  ['another user', () => setActiveAccountScope('boris'), 0],
  ['the decoy PIN', () => setDecoyMode(true), 0],
])(
  'a recording whose composer closes is kept only for the same user and mode: %s',
  async (_, change, interruptedCount) => {
    setActiveAccountScope('anna');
    await voice.startLocked();
    await advance(2000);
    change();
    voice.stageRecording();
    await advance(0);
    setDecoyMode(false);
    expect([stop, onInterrupted, onSend].map((call) => call.mock.calls.length)).toEqual([
      1,
      interruptedCount,
      0,
    ]);
  },
);

test('a voice message is not sent if another user signs in before the recorder has stopped', async () => {
  await holdFor(1000);
  release();
  setActiveAccountScope('clara');
  await advance(0);
  expect([stop, onSend].map((call) => call.mock.calls.length)).toEqual([1, 0]);
});

test('a short tap does not request the microphone', async () => {
  voice.beginHold();
  await advance(200);
  release();
  await advance(1000);
  expect(startRecorder).not.toHaveBeenCalled();
});

test('the hidden chats stay open while the user is speaking, and close during a pause', async () => {
  noteHiddenChatsActivity();
  useHiddenChatsStore.setState({ revealed: true });
  await voice.startLocked();
  await advance(12 * 60_000);
  expect(useHiddenChatsStore.getState().revealed).toBe(true);
  voice.pauseRecording();
  await advance(12 * 60_000);
  expect(useHiddenChatsStore.getState().revealed).toBe(false);
});

test('a locked recording continues until it is sent', async () => {
  await holdFor(1000);
  release({ locked: true });
  await advance(1000);
  expect([isRecording(), hasUnsavedWork()]).toEqual([true, true]);
  await voice.stopRecording(true);
  expect(hasUnsavedWork()).toBe(false);
  expect(onSend).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ durationSeconds: 2 }));
});

test.each([
  [{}, false],
  [{ cancelled: true }, false],
  [{ locked: true }, true],
])('after a release with %j, a recorder that starts late continues: %s', async (options, continues) => {
  await holdFor(100, 1000);
  release(options);
  await advance(2000);
  expect(isRecording()).toBe(continues);
  expect(stop).toHaveBeenCalledTimes(continues ? 0 : 1);
  expect(onSend).not.toHaveBeenCalled();
});

test.each([
  ['starts after the release', 1000, 100, true],
  ['starts right before the release', 1000, 1200, true],
  ['has missed half of a short message', 400, 1000, true],
  ['starts quickly, but the tap was a slip', 100, 50, false],
])(
  'a lost voice message is reported, unless the tap was a slip: the microphone %s',
  async (_, permissionMs, heldMs, isReported) => {
    await holdFor(heldMs, permissionMs);
    release();
    await advance(2000);
    expect(onSend).not.toHaveBeenCalled();
    const { message } = useMediaToastStore.getState();
    expect(message).toBe(isReported ? 'Микрофон включился не сразу. Запишите ещё раз' : null);
  },
);

test('a voice message lost because the device was too busy to start is reported', () => {
  voice.beginHold();
  vi.setSystemTime(Date.now() + 2000);
  release();
  expect(useMediaToastStore.getState().message).toMatch('Микрофон включился не сразу');
});

test('holding the button again before the microphone starts reports that the first message is lost', async () => {
  await holdFor(1000, 2000);
  release();
  voice.beginHold();
  await advance(3000);
  release();
  await advance(0);
  expect(onSend).toHaveBeenCalledOnce();
  expect(useMediaToastStore.getState().message).toMatch('Микрофон включился не сразу');
});

test('a recording can start while one that started too late is still stopping', async () => {
  await holdFor(100, 300);
  release();
  stop.mockImplementationOnce(() => new Promise(() => {}));
  await holdFor(2000);
  release();
  await advance(0);
  expect(onSend).toHaveBeenCalledOnce();
});

test('a microphone that has recorded nothing is reported', async () => {
  stop.mockResolvedValueOnce(null);
  await holdFor(2000);
  release();
  await advance(0);
  expect(useAppAlertStore.getState().queue).toMatchObject([
    { title: 'Не удалось отправить голосовое сообщение' },
  ]);
});

test.each([
  ['its view is covered', true],
  ['it was never displayed', false],
])('a recording is paused when %s', async (_, isDisplayed) => {
  const hiddenVoice = createVoiceRecording(onSend, onInterrupted);
  const hide = isDisplayed ? hiddenVoice.show() : undefined;
  await Promise.all([hiddenVoice.startLocked(), advance(3000)]);
  expect(hiddenVoice.store.getState().isPaused).toBe(!isDisplayed);
  hide?.();
  expect(hiddenVoice.store.getState()).toMatchObject({ isRecording: true, isPaused: true });
  await hiddenVoice.stopRecording(true);
  expect(onSend).toHaveBeenCalledOnce();
});

test('the microphone is released if the composer closes while the recorder is starting', async () => {
  await holdFor(100, 1000);
  voice.cancelRecording();
  await advance(2000);
  expect(isRecording()).toBe(false);
  expect(stop).toHaveBeenCalledOnce();
});

test.each([
  ['held', () => holdFor(2000)],
  ['locked', () => Promise.all([voice.startLocked(), advance(2000)])],
])('a call pauses a %s recording until the user resumes it', async (_how, startRecording) => {
  await startRecording();
  receiveCall();
  expect(recorder.pause).toHaveBeenCalledOnce();
  release(); // the button may still be held
  await advance(60_000);
  expect(voice.store.getState()).toMatchObject({ isRecording: true, isLocked: true, isPaused: true });
  expect([stop.mock.calls, onSend.mock.calls]).toEqual([[], []]);

  voice.resumeRecording();
  useCallStore.getState().set({ phase: 'active' });
  expect(voice.store.getState().isPaused).toBe(false);
  await voice.stopRecording(true);
  receiveCall();
  expect(onSend).toHaveBeenCalledOnce();
});

test('playing something else pauses the recording, and resuming it stops the playback', async () => {
  const getPlayback = useVideoNotePlaybackStore.getState;
  await Promise.all([voice.startLocked(), advance(2000)]);
  getPlayback().play('song');
  expect(voice.store.getState().isPaused).toBe(true);
  voice.resumeRecording();
  expect([voice.store.getState().isPaused, getPlayback().playingAttachmentId]).toEqual([false, 'recording']);
});

test('a recording that loses its microphone is paused, and can still be sent', async () => {
  await Promise.all([voice.startLocked(), advance(2000)]);
  const getStatus = vi
    .spyOn(recorder, 'getStatus')
    .mockReturnValue({ durationMs: 2000, db: null, hasEnded: true });
  await advance(200);
  expect(voice.store.getState().isPaused).toBe(true);
  voice.resumeRecording();
  expect(voice.store.getState().isPaused).toBe(true);
  expect(useMediaToastStore.getState().message).toMatch('Микрофон отключился');
  await voice.stopRecording(true);
  getStatus.mockRestore();
  expect(onSend).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ durationSeconds: 2 }));
});

test.each([100, 500])(
  'a call that comes in %d ms after the button is pressed prevents the recording',
  async (ms) => {
    startRecorder.mockImplementation(async () => {
      await new Promise((resolve) => setTimeout(resolve, 1000));
      return recorder;
    });
    voice.beginHold();
    await advance(ms);
    receiveCall();
    await advance(5000);
    release({ locked: true });
    expect(isRecording()).toBe(false);
    expect(stop).toHaveBeenCalledTimes(startRecorder.mock.calls.length);

    await holdFor(2000); // deliberately, during the call
    expect(isRecording()).toBe(true);
  },
);

test('a denied or missing microphone is reported, and the next attempt starts from scratch', async () => {
  startRecorder
    .mockResolvedValueOnce(null)
    .mockRejectedValueOnce(new DOMException('Requested device not found', 'NotFoundError'))
    .mockRejectedValueOnce(new Error('занят'));
  for (const _ of [1, 2, 3, 4]) {
    voice.beginHold();
    await advance(1000);
    expect(isRecording()).toBe(startRecorder.mock.calls.length === 4);
    release();
  }
  const titles = useAppAlertStore.getState().queue.map(({ title }) => title);
  expect(titles).toEqual(['Нет доступа к микрофону', 'Микрофон не найден', 'Не удалось начать запись']);
});

test.each([
  [true, 2000, true],
  [true, 300, false],
  [false, 2000, false],
])(
  'a recorder that cannot be stopped (message to be sent: %s, after %d ms) causes an alert: %s',
  async (send, ms, isReported) => {
    stop.mockRejectedValueOnce(new Error('занят'));
    voice.startLocked();
    await advance(ms);
    await voice.stopRecording(send);
    const titles = useAppAlertStore.getState().queue.map(({ title }) => title);
    expect(titles).toEqual(isReported ? ['Не удалось отправить голосовое сообщение'] : []);
    expect([isRecording(), onSend.mock.calls.length]).toEqual([false, 0]);
  },
);
