import { beforeEach, expect, test } from 'vitest';
import { devices } from '@/platform/webrtc.node';
import {
  captureCameraTrack,
  captureLocalStream,
  setAudioEnabled,
  setVideoEnabled,
  stopStream,
  switchCamera,
} from './call-media';

beforeEach(devices.reset);

test('a permission error names the denied device', async () => {
  devices.refused = 'camera';
  await captureLocalStream('AUDIO');
  await expect(captureLocalStream('VIDEO')).rejects.toMatchObject({
    name: 'CallPermissionDeniedError',
    kind: 'camera',
    message: 'Нет доступа к камере',
  });
  devices.refused = 'microphone';
  await expect(captureLocalStream('AUDIO')).rejects.toMatchObject({ kind: 'microphone' });
});

test('a video call without a camera has only audio', async () => {
  devices.cameras = 0;
  const stream = await captureLocalStream('VIDEO');
  expect(stream.getTracks().map(({ kind }) => kind)).toEqual(['audio']);
  expect(await switchCamera(stream, null)).toBeNull();
});

test('cameras that are off or replaced are released', async () => {
  const stream = await captureLocalStream('VIDEO');
  setAudioEnabled(stream, false);
  setVideoEnabled(stream, false);
  stream.addTrack((await captureCameraTrack())!);
  expect(await switchCamera(stream, null)).toBe('back');
  const getLiveTracks = () => devices.tracks.filter(({ readyState }) => readyState === 'live');
  expect(getLiveTracks().map(({ kind, lens, enabled }) => [kind, lens, enabled])).toEqual([
    ['audio', 'front', false],
    ['video', 'back', true],
  ]);
  stopStream(stream);
  expect(getLiveTracks()).toEqual([]);
});
