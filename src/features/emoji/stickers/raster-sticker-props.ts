/** The image fills its parent, and is fitted into it. */
export interface RasterStickerProps {
  address: string;
  /** While false, only cached images are shown. */
  canFetch: boolean;
  onLoad: () => void;
  onError?: () => void;
}
