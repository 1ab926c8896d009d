import { preloadScripts } from '@/platform/outdated-build';
import { setCallEventHandlers } from '@/session/call-events';
import { isCallSessionAvailable } from '@/session/native-push';
import { onChannelEvent } from '@/session/server-events';
import { useCallStore } from '@/store/call-store';
import { useCallsStore } from '@/store/calls-store';
import { createDevLogger } from '@/tools/dev-logger';
import { alertCallNotPlaced } from './call-alerts';
import { setFinishedCallListener } from './finished-call';

export { setFinishedCallListener };

const log = createDevLogger('call-service');

const QUIET_MOMENT_MS = 3000;

type Engine = typeof import('./engine/call-engine');

let engine: Promise<Engine> | null = null;

function fetchEngine(): Promise<Engine> {
  engine ??= import('./engine/call-engine').catch((error) => {
    engine = null;
    throw error;
  });
  return engine;
}

type Verb = {
  [Name in keyof Engine]: Engine[Name] extends (...values: never[]) => unknown ? Name : never;
}[keyof Engine];

/** Wraps a function of the engine, which is loaded on first use. */
const inEngine =
  <Name extends Verb>(name: Name) =>
  async (...values: Parameters<Engine[Name]>): Promise<void> => {
    const act = (await fetchEngine())[name] as (...values: unknown[]) => unknown;
    await act(...values);
  };

/** Resolves once the other side rings, the call has ended, or it could not be placed. */
export const startCall = (...call: Parameters<Engine['startCall']>) =>
  inEngine('startCall')(...call).catch(alertCallNotPlaced);

/** Calls the user with this number, or shows the number as busy. */
export const dialPhoneNumber = inEngine('dialPhoneNumber');

export const acceptCall = inEngine('acceptCall');
export const declineCall = inEngine('declineCall');
export const hangUp = inEngine('hangUp');

/** Closes the screen of a call that has ended. */
export function dismissEndedCall() {
  const { phase, reset } = useCallStore.getState();
  if (phase === 'ended') reset();
}

export const setMinimized = (minimized: boolean) => useCallStore.getState().set({ minimized });

export const toggleMicrophone = inEngine('toggleMicrophone');
export const toggleCamera = inEngine('toggleCamera');
export const flipCamera = inEngine('flipCamera');
export const switchMicrophoneDevice = inEngine('switchMicrophoneDevice');

export const applyRoute = inEngine('applyRoute');
export const applyBluetoothDevice = inEngine('applyBluetoothDevice');
export const toggleSpeaker = inEngine('toggleSpeaker');
export const setAudioMenuOpen = (audioMenuOpen: boolean) => useCallStore.getState().set({ audioMenuOpen });

setFinishedCallListener((call) => void useCallsStore.getState().recordFinishedCall(call));

// Handles events until the engine is loaded and registers its own handlers.
const passOn =
  <Name extends 'onIncoming' | 'onEnded'>(name: Name) =>
  (event: Parameters<Engine['callEvents'][Name]>[0]) => {
    fetchEngine()
      .then(({ callEvents }) => (callEvents[name] as (value: typeof event) => void)(event))
      .catch((error) => log('loading the call engine failed', { error: String(error) }));
  };
setCallEventHandlers({ onIncoming: passOn('onIncoming'), onEnded: passOn('onEnded') });

const prepare = () => void preloadScripts(fetchEngine).catch(() => {}); // the first call tries again
// On a phone, the call may have been answered on the native call screen before the app started.
if (isCallSessionAvailable) prepare();
else onChannelEvent('connected', () => void setTimeout(prepare, QUIET_MOMENT_MS));
