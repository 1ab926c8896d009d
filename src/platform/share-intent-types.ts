/** A file that another app shares. */
export interface SharedMediaItem {
  uri: string;
  mimeType: string;
  name: string;
}

/** A chat that the system's share sheet offers by itself. */
export interface ShareTarget {
  /** Of the chat. */
  id: string;
  label: string;
  /** "#" and six hexadecimal digits. */
  color: string;
}

export interface ShareSubscription {
  remove(): void;
}

/** The operations that may be missing came with later builds. */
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
