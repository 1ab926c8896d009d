/** Stickers and GIFs as the server sends them; `StickerLink` is a sticker as it is sent. */

export interface Sticker {
  id: string;
  packId: string;
  width: number;
  height: number;
  /** What it stands for, one after the other; may be empty. */
  emojis: string;
  mime: string;
}

export interface StickerPack {
  id: string;
  title: string;
  /** In the catalogue perhaps only the first ones. */
  stickers: Sticker[];
  stickerCount: number;
  /** Made by this person, who may add to it and delete it for everybody. */
  isOwn: boolean;
}

export interface GifResult {
  id: string;
  title: string;
  /** A moving WebP picture. */
  previewUrl: string;
  gifUrl?: string | null;
  width: number;
  height: number;
}

export interface GifPage {
  results: GifResult[];
  /** Asks for the page after this one. */
  next?: string | null;
}
