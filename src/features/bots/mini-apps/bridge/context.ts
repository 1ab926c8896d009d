import type { MiniAppSession, MiniAppSharedUser, MiniAppUsersRequest } from '@/model/types/bots';
import type { FeedShare } from '@/store/publish-to-feed';

/** The page that sent an event. Permissions belong to the page, because links may lead to other sites. */
export interface SourcePage {
  origin: string;
  /** Opened by the launch itself, redirects included, not through a link. */
  isLaunchPage: boolean;
}

export interface PopupButton {
  id: string;
  type: string;
  text: string;
}

interface Edges {
  top: number;
  bottom: number;
  left: number;
  right: number;
}

/** The parts of the client that the pages of one mini app can access. */
export interface MiniAppBridgeContext {
  session: MiniAppSession;
  /** Without an origin, any page in the view receives the event. Responses only go to the requesting page. */
  send(eventType: string, eventData?: object, origin?: string): void;
  close(options?: { skipConfirm: boolean }): void;
  openExternalLink(url: string): void;
  openInternalLink(path: string): void;
  /** Resolves to the id of the tapped button, or null. */
  showPopup(title: string, message: string, buttons: PopupButton[]): Promise<string | null>;
  viewport: { height: number; isExpanded: boolean };
  safeArea: Edges;
  contentSafeArea: Edges;
  setScrolledToTop(atTop: boolean): void;
  /** Resolves to null when no one was picked. */
  requestUsers(request: MiniAppUsersRequest): Promise<MiniAppSharedUser[] | null>;
  shareToFeed(text: string): Promise<FeedShare>;
  answerMediaRequest(id: number, isAllowed: boolean, origin: string): void;
}
