import type { TabEvents } from '@/platform/other-tabs';

/** In place of `other-tabs`: what a test tells for another tab is heard in this one. */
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
