export interface Subscription {
  remove(): void;
}

/** The module as the phone offers it; every operation may be missing in an older build. */
export type NativePushModule = {
  // biome-ignore lint/suspicious/noExplicitAny: the phone's side has no types of its own
  [operation: string]: ((...values: any[]) => any) | undefined;
  // biome-ignore lint/suspicious/noExplicitAny: each event has its own content
  addListener(event: string, listener: (event: any) => void): Subscription;
};
