import type { StickerLink } from '../contents/sticker';
import type { GifPage, GifResult, Sticker, StickerPack } from '../types/stickers';
import {
  ifToldOrNull,
  isFilled,
  isFlag,
  isInteger,
  isText,
  listOr,
  or,
  orNull,
  type ReadRecord,
  recordReader,
} from './reader';

const isSide = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0;

/** A sticker without a size can be neither displayed nor sent. */
const SIZE = { width: orNull(isSide), height: orNull(isSide) };

export const readSticker: ReadRecord<Sticker> = recordReader(
  { id: orNull(isFilled), ...SIZE },
  { packId: or('', isText), emojis: or('', isText), mime: or('', isText) },
);

export const readStickerPack: ReadRecord<StickerPack> = recordReader(
  { id: orNull(isFilled) },
  {
    title: or('', isText),
    stickers: listOr([], readSticker),
    stickerCount: or(0, isInteger),
    isOwn: or(false, isFlag),
  },
);

export const readStickerLink: ReadRecord<StickerLink> = recordReader(
  { id: orNull(isFilled), url: orNull(isFilled), ...SIZE },
  { emojis: ifToldOrNull(isText), packId: ifToldOrNull(isText), mime: ifToldOrNull(isText) },
);

export const readGif: ReadRecord<GifResult> = recordReader(
  { id: orNull(isFilled), previewUrl: orNull(isFilled), ...SIZE },
  { title: or('', isText), gifUrl: ifToldOrNull(isText) },
);

export const readGifPage: ReadRecord<GifPage> = recordReader(
  { results: listOr(null, readGif) },
  { next: ifToldOrNull(isText) },
);
