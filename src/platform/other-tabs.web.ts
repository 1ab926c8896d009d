import type { TabEvents } from './other-tabs';

export function eventsBetweenTabs<Event>(name: string): TabEvents<Event> {
  if (typeof BroadcastChannel === 'undefined') return { tell() {}, listen: () => () => {} };
  const channel = new BroadcastChannel(`kestrup-${name}`);
  return {
    tell: (event) => channel.postMessage(event),
    listen(listener) {
      const hear = ({ data }: MessageEvent<Event>) => listener(data);
      channel.addEventListener('message', hear);
      return () => channel.removeEventListener('message', hear);
    },
  };
}
