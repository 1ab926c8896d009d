/** Events between the tabs of a browser. A phone runs a single instance of the app, so no one listens. */
export interface CrossTabChannel<Event> {
  send(event: Event): void;
  /** Does not report events from this tab. Returns a function that stops listening. */
  listen(listener: (event: Event) => void): () => void;
}

export function createCrossTabChannel<Event>(_name: string): CrossTabChannel<Event> {
  return { send() {}, listen: () => () => {} };
}
