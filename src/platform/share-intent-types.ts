/** A file shared by another app. */
export interface SharedMediaItem {
  uri: string;
  mimeType: string;
  name: string;
}

/** A chat that the system's share sheet suggests. */
export interface ShareTarget {
  /** The id of the chat. */
  id: string;
  label: string;
  /** "#" and six hexadecimal digits. */
  color: string;
}

export interface ShareSubscription {
  remove(): void;
}

/** Optional methods were added in later builds. */
export type ShareIntentModule = {
  getInitialSharedText(): Promise<string | null>;
  getInitialSharedMedia(): Promise<SharedMediaItem[]>;
  addListener(event: 'onShareText', listener: (event: { text: string }) => void): ShareSubscription;
  addListener(
    event: 'onShareMedia',
    listener: (event: { items: SharedMediaItem[] }) => void,
  ): ShareSubscription;
  moveToBack?(): unknown;
  setShareTargets?(targets: ShareTarget[]): unknown;
  clearShareTargets?(): unknown;
  consumeShareTarget?(): Promise<string | null>;
};
