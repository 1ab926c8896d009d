/** What the tabs of one browser tell each other. A phone runs one instance of the app: nobody listens. */
export interface TabEvents<Event> {
  tell(event: Event): void;
  /** Never called with what this tab tells. The answer ends it. */
  listen(listener: (event: Event) => void): () => void;
}

export function eventsBetweenTabs<Event>(_name: string): TabEvents<Event> {
  return { tell() {}, listen: () => () => {} };
}
