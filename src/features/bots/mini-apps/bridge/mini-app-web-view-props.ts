import type { Ref } from 'react';
import type { SourcePage } from './context';

export interface MiniAppWebViewHandle {
  /** Without an origin, any page in the view receives the event. Lost if the page is not listening yet. */
  send(eventType: string, eventData?: object, origin?: string): void;
  answerMediaRequest(id: number, isAllowed: boolean, origin: string): void;
}

export interface MiniAppWebViewProps {
  ref?: Ref<MiniAppWebViewHandle>;
  /** Only the first value is used, so that a page never reloads in use. Change the `key` to load another. */
  uri: string;
  botUserId: string;
  botName: string;
  backgroundColor: string;
  /** The page keeps running while hidden. */
  isHidden: boolean;
  onEvent(eventType: string, eventData: unknown, page: SourcePage): void;
  onLoadEnd(): void;
}
