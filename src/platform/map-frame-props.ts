import type { Ref } from 'react';

export interface MapFrameHandle {
  /** Commands are lost while the page is not ready. */
  send(command: string): void;
}

export interface MapFrameProps {
  ref?: Ref<MapFrameHandle>;
  url: string;
  /** The content of the page, which phones display as if it came from `url`. */
  html?: string;
  background: string;
  onMessage?(text: string): void;
  onError?(): void;
  /** On phones, `onLeave` receives URLs that do not start with `homeUrl`, and the page stays where it is. */
  homeUrl: string;
  onLeave(url: string): void;
}
