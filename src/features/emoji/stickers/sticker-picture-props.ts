/** The picture fills its parent, and is fitted into it. */
export interface StickerPictureProps {
  address: string;
  /** Until then it shows only what is at hand. */
  mayFetch: boolean;
  onLoad: () => void;
  onError?: () => void;
}
