/** The native part of a phone's cameras: two lenses, and permission requests that are always granted. */
import type { CameraPosition, Recorder, RecorderSettings } from 'react-native-vision-camera';

const VIDEO = '/cache/video.mp4';

/** Everything requested from the phone, in order. */
export const cameraLog: string[] = [];
const grantedPermissions = new Set<string>();

async function requestPermission(permission: string) {
  if (cameraLog.at(-1)?.endsWith('?')) throw new Error('only one permission can be requested at a time');
  cameraLog.push(`${permission}?`);
  await new Promise((resolve) => setTimeout(resolve, 20));
  cameraLog.push(`${permission}: yes`);
  grantedPermissions.add(permission);
  return true;
}
const getPermissionStatus = (permission: string) =>
  grantedPermissions.has(permission) ? 'authorized' : 'not-determined';

const addListener = () => ({ remove() {} });
const createLens = (position: CameraPosition) => ({ id: position, position, hasFlash: position === 'back' });
const devices = { back: createLens('back'), front: createLens('front') };

function createRecorder({ maxDuration }: RecorderSettings): Partial<Recorder> {
  let finish: Parameters<Recorder['startRecording']>[0] | null = null;
  const finishRecording = (reason: 'stopped' | 'max-duration-reached') => {
    finish?.(VIDEO, reason);
    finish = null;
  };
  return {
    async startRecording(onFinished) {
      cameraLog.push(`record for ${maxDuration} s`);
      finish = onFinished;
    },
    async stopRecording() {
      if (!finish) throw new Error('Not currently recording!');
      finishRecording('stopped');
    },
    async cancelRecording() {
      if (!finish) throw new Error('Not currently recording!');
      cameraLog.push('cancel');
      finish = null;
    },
  };
}

const session = {
  async configure([connection]: { input: { id: string } }[]) {
    if (connection) cameraLog.push(`use ${connection.input.id} camera`);
    return connection ? [{ setTorchMode: async () => {}, dispose() {} }] : [];
  },
  async start() {},
  async stop() {},
  addOnStartedListener: addListener,
  addOnStoppedListener: addListener,
  addOnErrorListener: addListener,
  addOnInterruptionStartedListener: addListener,
  addOnInterruptionEndedListener: addListener,
};

const CameraFactory = {
  get cameraPermissionStatus() {
    return getPermissionStatus('camera');
  },
  get microphonePermissionStatus() {
    return getPermissionStatus('microphone');
  },
  requestCameraPermission: () => requestPermission('camera'),
  requestMicrophonePermission: () => requestPermission('microphone'),
  createDeviceFactory: async () => ({
    cameraDevices: Object.values(devices),
    getDefaultCamera: (position: 'back' | 'front') => devices[position],
    addOnCameraDevicesChangedListener: addListener,
  }),
  createCameraSession: async () => session,
  createPreviewOutput: () => ({}),
  createPhotoOutput: () => ({ capturePhotoToFile: async () => ({ filePath: '/cache/photo.jpg' }) }),
  createVideoOutput: () => ({
    createRecorder: async (settings: RecorderSettings) => createRecorder(settings),
  }),
  createOrientationManager: () => ({ startOrientationUpdates() {}, stopOrientationUpdates() {} }),
};

/** Replaces the package that gives access to the native camera code. */
export const nitroModules = {
  NitroModules: { createHybridObject: (name: string) => (name === 'CameraFactory' ? CameraFactory : {}) },
  getHostComponent: (name: string) => name,
  callback: <Value>(value: Value) => value,
};
