export interface PictureWish {
  /** In pixels. The other side follows; without both the picture keeps its size. */
  width?: number;
  height?: number;
  /** Of the JPEG, from 0 to 1. */
  quality: number;
}

export interface PictureSize {
  width: number;
  height: number;
}

export interface Picture extends PictureSize {
  uri: string;
}
