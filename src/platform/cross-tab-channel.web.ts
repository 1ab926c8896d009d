import type { CrossTabChannel } from './cross-tab-channel';

export function createCrossTabChannel<Event>(name: string): CrossTabChannel<Event> {
  if (typeof BroadcastChannel === 'undefined') return { send() {}, listen: () => () => {} };
  const channel = new BroadcastChannel(`kestrup-${name}`);
  return {
    send: (event) => channel.postMessage(event),
    listen(listener) {
      const hear = ({ data }: MessageEvent<Event>) => listener(data);
      channel.addEventListener('message', hear);
      return () => channel.removeEventListener('message', hear);
    },
  };
}
