/** Stickers and GIFs as the server sends them. `StickerLink` is a sticker inside a message. */

export interface Sticker {
  id: string;
  packId: string;
  width: number;
  height: number;
  /** The emoji it represents, concatenated; may be empty. */
  emojis: string;
  mime: string;
}

export interface StickerPack {
  id: string;
  title: string;
  /** Packs in the catalogue may contain only the first ones. */
  stickers: Sticker[];
  stickerCount: number;
  /** Created by the user, who can add to it and delete it for everyone. */
  isOwn: boolean;
}

export interface GifResult {
  id: string;
  title: string;
  /** An animated WebP image. */
  previewUrl: string;
  gifUrl?: string | null;
  width: number;
  height: number;
}

export interface GifPage {
  results: GifResult[];
  /** Cursor of the next page. */
  next?: string | null;
}
