import type { StickerLink } from '../contents/sticker';
import type { GifPage, GifResult, Sticker, StickerPack } from '../types/stickers';
import {
  isFilled,
  isFlag,
  isInteger,
  isText,
  listOr,
  optionalOrNull,
  or,
  orNull,
  type RecordParser,
  recordParser,
} from './parser';

const isSide = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0;

/** A sticker without a size can be neither displayed nor sent. */
const SIZE = { width: orNull(isSide), height: orNull(isSide) };

export const parseSticker: RecordParser<Sticker> = recordParser(
  { id: orNull(isFilled), ...SIZE },
  { packId: or('', isText), emojis: or('', isText), mime: or('', isText) },
);

export const parseStickerPack: RecordParser<StickerPack> = recordParser(
  { id: orNull(isFilled) },
  {
    title: or('', isText),
    stickers: listOr([], parseSticker),
    stickerCount: or(0, isInteger),
    isOwn: or(false, isFlag),
  },
);

export const parseStickerLink: RecordParser<StickerLink> = recordParser(
  { id: orNull(isFilled), url: orNull(isFilled), ...SIZE },
  { emojis: optionalOrNull(isText), packId: optionalOrNull(isText), mime: optionalOrNull(isText) },
);

export const parseGif: RecordParser<GifResult> = recordParser(
  { id: orNull(isFilled), previewUrl: orNull(isFilled), ...SIZE },
  { title: or('', isText), gifUrl: optionalOrNull(isText) },
);

export const parseGifPage: RecordParser<GifPage> = recordParser(
  { results: listOr(null, parseGif) },
  { next: optionalOrNull(isText) },
);
