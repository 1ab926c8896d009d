import type { CrossTabChannel } from './cross-tab-channel';

export function createCrossTabChannel<Event>(name: string): CrossTabChannel<Event> {
  if (typeof BroadcastChannel === 'undefined') return { send() {}, listen: () => () => {} };
  const channel = new BroadcastChannel(`kestrup-${name}`);
  return {
    send: (event) => channel.postMessage(event),
    listen(listener) {
      const handleMessage = ({ data }: MessageEvent<Event>) => listener(data);
      channel.addEventListener('message', handleMessage);
      return () => channel.removeEventListener('message', handleMessage);
    },
  };
}
