import type { TabEvents } from './other-tabs';

export function eventsBetweenTabs<Event>(name: string): TabEvents<Event> {
  if (typeof BroadcastChannel === 'undefined') return { tell() {}, listen() {} };
  const channel = new BroadcastChannel(`kestrup-${name}`);
  return {
    tell: (event) => channel.postMessage(event),
    listen: (listener) =>
      channel.addEventListener('message', ({ data }: MessageEvent<Event>) => listener(data)),
  };
}
