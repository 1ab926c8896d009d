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

const PRELOAD_DELAY_MS = 3000;

type Engine = typeof import('./engine/call-engine');

let engine: Promise<Engine> | null = null;

function fetchEngine(): Promise<Engine> {
  engine ??= import('./engine/call-engine').catch((error) => {
    engine = null;
    throw error;
  });
  return engine;
}

type EngineFunction = {
  [Name in keyof Engine]: Engine[Name] extends (...args: never[]) => unknown ? Name : never;
}[keyof Engine];

/** Wraps a function of the engine, which is loaded on first use. */
const wrapEngineFunction =
  <Name extends EngineFunction>(name: Name) =>
  async (...args: Parameters<Engine[Name]>): Promise<void> => {
    const run = (await fetchEngine())[name] as (...args: unknown[]) => unknown;
    await run(...args);
  };

/** Resolves once the other side rings, the call has ended, or it could not be placed. */
export const startCall = (...call: Parameters<Engine['startCall']>) =>
  wrapEngineFunction('startCall')(...call).catch(alertCallNotPlaced);

/** Calls the user with this number, or shows the number as busy. */
export const dialPhoneNumber = wrapEngineFunction('dialPhoneNumber');

export const acceptCall = wrapEngineFunction('acceptCall');
export const declineCall = wrapEngineFunction('declineCall');
export const hangUp = wrapEngineFunction('hangUp');

/** Closes the screen of a call that has ended. */
export function dismissEndedCall() {
  const { phase, reset } = useCallStore.getState();
  if (phase === 'ended') reset();
}

export const setMinimized = (minimized: boolean) => useCallStore.getState().set({ minimized });

export const toggleMicrophone = wrapEngineFunction('toggleMicrophone');
export const toggleCamera = wrapEngineFunction('toggleCamera');
export const flipCamera = wrapEngineFunction('flipCamera');
export const switchMicrophoneDevice = wrapEngineFunction('switchMicrophoneDevice');

export const applyRoute = wrapEngineFunction('applyRoute');
export const applyBluetoothDevice = wrapEngineFunction('applyBluetoothDevice');
export const toggleSpeaker = wrapEngineFunction('toggleSpeaker');
export const setAudioMenuOpen = (audioMenuOpen: boolean) => useCallStore.getState().set({ audioMenuOpen });

setFinishedCallListener((call) => void useCallsStore.getState().recordFinishedCall(call));

// Handles events until the engine is loaded and registers its own handlers.
const forwardToEngine =
  <Name extends 'onIncoming' | 'onEnded'>(name: Name) =>
  (event: Parameters<Engine['callEvents'][Name]>[0]) => {
    fetchEngine()
      .then(({ callEvents }) => (callEvents[name] as (value: typeof event) => void)(event))
      .catch((error) => log('loading the call engine failed', { error: String(error) }));
  };
setCallEventHandlers({ onIncoming: forwardToEngine('onIncoming'), onEnded: forwardToEngine('onEnded') });

const preloadEngine = () => void preloadScripts(fetchEngine).catch(() => {}); // the first call tries again
// On a phone, the call may have been answered on the native call screen before the app started.
if (isCallSessionAvailable) preloadEngine();
else onChannelEvent('connected', () => void setTimeout(preloadEngine, PRELOAD_DELAY_MS));
