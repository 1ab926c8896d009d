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

test('whoever keeps a device to himself is told which', async () => {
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

test('without a camera a call with pictures has sound', async () => {
  devices.cameras = 0;
  const stream = await captureLocalStream('VIDEO');
  expect(stream.getTracks().map(({ kind }) => kind)).toEqual(['audio']);
  expect(await switchCamera(stream, null)).toBeNull();
});

test('a camera that is off runs for nobody', async () => {
  const stream = await captureLocalStream('VIDEO');
  setAudioEnabled(stream, false);
  setVideoEnabled(stream, false);
  stream.addTrack((await captureCameraTrack())!);
  expect(await switchCamera(stream, null)).toBe('back');
  const running = () => devices.tracks.filter(({ readyState }) => readyState === 'live');
  expect(running().map(({ kind, lens, enabled }) => [kind, lens, enabled])).toEqual([
    ['audio', 'front', false],
    ['video', 'back', true],
  ]);
  stopStream(stream);
  expect(running()).toEqual([]);
});
