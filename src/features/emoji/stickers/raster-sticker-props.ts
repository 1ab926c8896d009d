/** The image fills its parent, and is fitted into it. */
export interface RasterStickerProps {
  url: string;
  /** While false, only cached images are shown. */
  canFetch: boolean;
  onLoad: () => void;
  onError?: () => void;
}
