import { requestBluetoothPermission } from '@/platform/in-call-audio';
import { hasAppSettings, openAppSettings } from '@/platform/links';
import { canCall } from '@/platform/webrtc';
import type { CaptureDevice } from '@/platform/webrtc-types';
import { appAlert } from '@/store/alert-store';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { useCallStore } from '@/store/call-store';
import { createDevLogger } from '@/tools/dev-logger';
import { startCallAudioSession } from '../call-audio';
import { watchAudioRoutes } from './audio-routes';
import {
  CallPermissionDeniedError,
  captureLocalStream,
  setAudioEnabled,
  setVideoEnabled,
  stopStream,
} from './call-media';
import { type CallSession, isLive } from './call-session';

const log = createDevLogger('call-service');

/**
 * Alerts the user if this browser cannot make calls. An incoming call is not declined: another device may
 * answer it.
 */
export function ensureCallsSupported(): boolean {
  if (canCall()) return true;
  appAlert('Этот браузер не поддерживает звонки');
  return false;
}

/** Captures microphone and camera. Returns false if that fails, or if the call has ended meanwhile. */
export async function captureCallMedia(session: CallSession): Promise<boolean> {
  useAudioPlaybackStore.getState().dismiss();
  await requestBluetoothPermission();
  if (!isLive(session)) return false;
  startCallAudioSession(session.media);
  watchAudioRoutes();
  let stream: MediaStream;
  try {
    stream = await captureLocalStream(session.media);
  } catch (error) {
    log('opening the microphone or camera failed', { error: String(error) });
    if (isLive(session)) reportCaptureFailure(error);
    return false;
  }
  if (!isLive(session)) {
    stopStream(stream);
    return false;
  }
  // The user may have used the buttons while the permission prompt was open.
  const { micEnabled, videoEnabled, set } = useCallStore.getState();
  setAudioEnabled(stream, micEnabled);
  if (!videoEnabled) setVideoEnabled(stream, false);
  session.localStream = stream;
  set({ localStream: stream, videoEnabled: videoEnabled && stream.getVideoTracks().length > 0 });
  return true;
}

const APP_OR_BROWSER = hasAppSettings ? 'приложения' : 'браузера';
const PERMISSION_ALERTS: Record<CaptureDevice, [title: string, message: string]> = {
  microphone: [
    'Нет доступа к микрофону',
    `Без микрофона собеседник вас не услышит. Разрешите доступ в настройках ${APP_OR_BROWSER}.`,
  ],
  camera: [
    'Нет доступа к камере',
    `Без камеры видеозвонок не получится. Разрешите доступ в настройках ${APP_OR_BROWSER}.`,
  ],
};

/** Alerts only about what the user can fix; the call screen shows the rest. */
function reportCaptureFailure(error: unknown) {
  // A missing camera does not end a call.
  if ((error as Error).name === 'NotFoundError') appAlert('Микрофон не найден');
  if (!(error instanceof CallPermissionDeniedError)) return;
  const buttons = hasAppSettings
    ? [
        { text: 'Отмена', style: 'cancel' as const },
        { text: 'Открыть настройки', onPress: () => void openAppSettings() },
      ]
    : undefined;
  appAlert(...PERMISSION_ALERTS[error.kind], buttons);
}
