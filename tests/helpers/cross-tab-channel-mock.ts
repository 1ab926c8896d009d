import type { CrossTabChannel } from '@/platform/cross-tab-channel';

/** Replaces `@/platform/cross-tab-channel`: this tab also receives the events that it sends to other tabs. */
export function createCrossTabChannel<Event>(_name: string): CrossTabChannel<Event> {
  const listeners = new Set<(event: Event) => void>();
  return {
    send(event) {
      for (const listener of listeners) listener(event);
    },
    listen(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
