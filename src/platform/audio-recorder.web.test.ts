import { expect, test, vi } from 'vitest';
import { startRecorder } from './audio-recorder.web';

let browserRecorder: FakeRecorder;

class FakeRecorder {
  static isTypeSupported = () => true;
  state = 'inactive';
  mimeType = 'audio/mp4';
  ondataavailable = (_event: { data: Blob }) => {};
  onstop = () => {};
  constructor() {
    browserRecorder = this;
  }
  start() {
    this.state = 'recording';
  }
  stop() {
    this.state = 'inactive';
    this.ondataavailable({ data: new Blob(['sound']) });
    this.onstop();
  }
}

const meter = { connect() {}, disconnect() {}, fftSize: 1, getFloatTimeDomainData() {} };

class FakeContext {
  createAnalyser = () => meter;
  createMediaStreamSource = () => meter;
  suspend() {}
  close() {}
}

test('the screen stays on while recording, and the recording survives a disconnected microphone', async () => {
  const release = vi.fn();
  const request = vi.fn(async () => ({ release }));
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible' });
  vi.stubGlobal('document', page);
  vi.stubGlobal('AudioContext', FakeContext);
  vi.stubGlobal('MediaRecorder', FakeRecorder);
  vi.stubGlobal('navigator', {
    mediaDevices: { getUserMedia: async () => ({ getTracks: () => [] }) },
    wakeLock: { request },
  });
  const recorder = (await startRecorder())!;
  // Back from another app: the browser has released the wake lock.
  page.dispatchEvent(new Event('visibilitychange'));
  expect(request).toHaveBeenCalledTimes(2);
  expect(recorder.getStatus().hasEnded).toBe(false);
  browserRecorder.stop(); // as browsers do when the microphone is disconnected
  await vi.waitFor(() => expect(recorder.getStatus().hasEnded).toBe(true));
  const { durationMs } = recorder.getStatus();
  recorder.pause();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(recorder.getStatus().durationMs).toBe(durationMs);
  expect(release).not.toHaveBeenCalled();
  expect(await recorder.stop()).toMatch(/^blob:/);
  await vi.waitFor(() => expect(release).toHaveBeenCalledOnce());
});
