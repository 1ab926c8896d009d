import { useSyncExternalStore } from 'react';
import { onAppStateChange } from '@/platform/app-state';
import { getDeviceTimezone } from '@/platform/device-info';

/** Server time minus local time, from the last response; null before the first one. */
let serverClockOffsetMs: number | null = null;

export const recordServerTime = (time: number) => {
  serverClockOffsetMs = time - Date.now();
};

/**
 * Returns the server's time, to the second. Use it for every time that is received from the server or sent to
 * it, such as the end of a mute: device clocks may be hours off.
 */
export const serverNow = () => Date.now() + (serverClockOffsetMs ?? 0);

/** Returns false before the first response; until then `serverNow` returns the device's own time. */
export const isServerTimeKnown = () => serverClockOffsetMs !== null;

/*
 * Hooks for texts that depend on the current time: they re-render when the minute, the day or the time zone
 * changes. Pass their value to the function that formats the text: React Compiler caches its result until an
 * argument changes.
 */

const MINUTE_MS = 60_000;

const listeners = new Set<() => void>();
let timer: ReturnType<typeof setInterval> | undefined;

let timezone = getDeviceTimezone(); // slow to read

const notifyListeners = () => {
  timezone = getDeviceTimezone();
  for (const listener of [...listeners]) listener();
};

onAppStateChange(notifyListeners); // a laptop may wake up in another time zone

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  timer ??= setInterval(notifyListeners, MINUTE_MS);
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    clearInterval(timer);
    timer = undefined;
  };
}

/**
 * Returns the start of the current minute. To display the age of a time, pass it as `since`: minutes are then
 * counted from there.
 */
export function useMinute(since: string | null = null): number {
  const origin = since ? Date.parse(since) : 0;
  const getMinute = () => origin + Math.floor((serverNow() - origin) / MINUTE_MS) * MINUTE_MS;
  return useSyncExternalStore(subscribe, getMinute);
}

/** Returns the start of the current day in the device's time zone. */
export const useToday = (): number =>
  useSyncExternalStore(subscribe, () => new Date(serverNow()).setHours(0, 0, 0, 0));

/**
 * Returns the time zone. Use it as the `key` of components that display many times, to remount them when it
 * changes.
 */
export const useTimezone = (): string => useSyncExternalStore(subscribe, () => timezone);
