export interface ImageViewProps {
  uri: string;
  /** Fits the whole image into its box instead of covering it. */
  isContained?: boolean;
  /** For images viewed closely: phones render others at the resolution of their box. */
  isFullResolution?: boolean;
  /** Identifies the image if the same view may display another one later. */
  recyclingKey?: string;
  blurRadius?: number;
  fadeMs?: number;
  /** Appears in the same frame as its surroundings, which may delay them. Browsers only. */
  syncDecoding?: boolean;
  onLoad?(): void;
  onError?(): void;
}
