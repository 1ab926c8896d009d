export interface Subscription {
  remove(): void;
}

/** The native module of the phone app. Older builds may lack any of its methods. */
export type NativePushModule = {
  // biome-ignore lint/suspicious/noExplicitAny: the native side has no types of its own
  [operation: string]: ((...values: any[]) => any) | undefined;
  // biome-ignore lint/suspicious/noExplicitAny: each event has its own content
  addListener(event: string, listener: (event: any) => void): Subscription;
};
