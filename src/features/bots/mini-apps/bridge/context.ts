import type { MiniAppSession, MiniAppSharedUser, MiniAppUsersRequest } from '@/model/types/bots';
import type { FeedShare } from '@/store/publish-to-feed';

/** Who speaks. A link may have led to a stranger's page in the same view, so rights belong to the page. */
export interface SpeakingPage {
  origin: string;
  /** The launch itself has led there, and not a link. */
  isLaunched: boolean;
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

/** What the pages of one mini app can reach of the client. */
export interface MiniAppBridgeContext {
  session: MiniAppSession;
  /** Answers go to the origin that has asked; without one it is for whatever page is there. */
  send(eventType: string, eventData?: object, origin?: string): void;
  close(skipConfirm: boolean): void;
  openExternalLink(url: string): void;
  openInternalLink(path: string): void;
  /** The id of the pressed button, or null. */
  showPopup(title: string, message: string, buttons: PopupButton[]): Promise<string | null>;
  viewport: { height: number; isExpanded: boolean };
  safeArea: Edges;
  contentSafeArea: Edges;
  setScrolledToTop(atTop: boolean): void;
  /** Null when nobody was picked. */
  requestUsers(request: MiniAppUsersRequest): Promise<MiniAppSharedUser[] | null>;
  shareToFeed(text: string): Promise<FeedShare>;
  answerMediaRequest(id: number, isAllowed: boolean, origin: string): void;
}
