import type { Ref } from 'react';
import type { SpeakingPage } from './context';

export interface MiniAppWebViewHandle {
  /** Without an origin it is for whatever page is there. Lost when the page does not listen yet. */
  send(eventType: string, eventData?: object, origin?: string): void;
  answerMediaRequest(id: number, isAllowed: boolean, origin: string): void;
}

export interface MiniAppWebViewProps {
  ref?: Ref<MiniAppWebViewHandle>;
  /** The first one counts: a page never loads anew under its user's hands. Another page needs another key. */
  uri: string;
  botUserId: string;
  botName: string;
  backgroundColor: string;
  /** The page runs on out of view. */
  isHidden: boolean;
  onEvent(eventType: string, eventData: unknown, page: SpeakingPage): void;
  onLoadEnd(): void;
}
