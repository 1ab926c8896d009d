/** The image fills its parent, and is fitted into it. */
export interface StickerPictureProps {
  address: string;
  /** While false, only cached images are shown. */
  mayFetch: boolean;
  onLoad: () => void;
  onError?: () => void;
}
