import { useSyncExternalStore } from 'react';
import { onAppStateChange } from '@/platform/app-state';
import { deviceTimezone } from '@/platform/device-info';

/** Server time minus local time, as the last answer told it; null before the first one. */
let serverClockOffsetMs: number | null = null;

export const learnServerTime = (time: number) => {
  serverClockOffsetMs = time - Date.now();
};

/**
 * For every moment that comes from the server or goes there, like the end of a mute: devices may be hours off. To the
 * second.
 */
export const serverNow = () => Date.now() + (serverClockOffsetMs ?? 0);

/** Until then `serverNow` is the device's own time. */
export const isServerTimeKnown = () => serverClockOffsetMs !== null;

/*
 * Hooks for what shows how long ago something was: they draw it again when the time has come. Hand their value on to what
 * makes the text: React's compiler keeps a text as long as all that goes into it is the same.
 */

const STEP_MS = 60_000;

const listeners = new Set<() => void>();
let timer: ReturnType<typeof setInterval> | undefined;

let timezone = deviceTimezone(); // slow to ask for

const tellAll = () => {
  timezone = deviceTimezone();
  for (const tell of [...listeners]) tell();
};

onAppStateChange(tellAll); // a laptop may wake in another place

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  timer ??= setInterval(tellAll, STEP_MS);
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    clearInterval(timer);
    timer = undefined;
  };
}

/** When the present minute began. */
export const useMinute = (): number =>
  useSyncExternalStore(subscribe, () => Math.floor(serverNow() / STEP_MS) * STEP_MS);

/** When the present day began where the device is: at another moment in each time zone. */
export const useToday = (): number =>
  useSyncExternalStore(subscribe, () => new Date(serverNow()).setHours(0, 0, 0, 0));

/** As the `key` of parts that are full of times, it has them drawn anew in another time zone. */
export const useTimezone = (): string => useSyncExternalStore(subscribe, () => timezone);
