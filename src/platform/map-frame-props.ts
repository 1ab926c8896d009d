import type { Ref } from 'react';

export interface MapFrameHandle {
  /** Lost when the page is not ready. */
  send(command: string): void;
}

export interface MapFrameProps {
  ref?: Ref<MapFrameHandle>;
  url: string;
  /** The page itself, which phones show as if it had come from the address. */
  html?: string;
  background: string;
  onMessage?(text: string): void;
  onError?(): void;
  /** On phones, of addresses that begin otherwise: the page stays where it is. */
  home: string;
  onLeave(url: string): void;
}
