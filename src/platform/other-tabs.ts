/** Events between the tabs of a browser. A phone runs a single instance of the app, so no one listens. */
export interface TabEvents<Event> {
  tell(event: Event): void;
  /** Does not report events from this tab. Returns a function that stops listening. */
  listen(listener: (event: Event) => void): () => void;
}

export function eventsBetweenTabs<Event>(_name: string): TabEvents<Event> {
  return { tell() {}, listen: () => () => {} };
}
