import type { TabEvents } from '@/platform/other-tabs';

/** Replaces `other-tabs`: this tab receives the events that a test sends to other tabs. */
export function eventsBetweenTabs<Event>(_name: string): TabEvents<Event> {
  const listeners = new Set<(event: Event) => void>();
  return {
    tell(event) {
      for (const listener of listeners) listener(event);
    },
    listen(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
