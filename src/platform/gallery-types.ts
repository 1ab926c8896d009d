/** A photo or video in the device's gallery. */
export interface GalleryAsset {
  id: string;
  uri: string;
  name: string | null;
  isVideo: boolean;
  /** In pixels. */
  width: number | null;
  height: number | null;
  durationMs: number | null;
}
