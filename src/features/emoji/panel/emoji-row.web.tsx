import { memo } from 'react';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { lazyValue, useLazyValue } from '@/ui/lazy-component';
import type { EmojiRowProps } from './emoji-row-props';
import { EMOJI_SHEET, SHEET_COLUMNS, SHEET_EMOJIS, SHEET_ROWS } from './emoji-sprite-sheet';
import './emoji-row.css';

const PICTURE_SIZE = 32;

document.body.style.setProperty('--emoji-sheet', `url(${EMOJI_SHEET.uri})`);
document.body.style.setProperty(
  '--emoji-sheet-size',
  `${SHEET_COLUMNS * PICTURE_SIZE}px ${SHEET_ROWS * PICTURE_SIZE}px`,
);
/** Emoji are text until the sprite sheet has loaded. */
const sheet = lazyValue(async () => {
  const picture = new Image();
  picture.src = EMOJI_SHEET.uri;
  await picture.decode();
  return picture;
});
// Loaded before the first emoji is rendered. On a first visit, the network has more urgent things to do.
void navigator.serviceWorker?.ready.then(() => sheet.fetch());

/** Position of each emoji in the sprite sheet. */
const places = new Map(
  SHEET_EMOJIS.trim()
    .split(/\s+/)
    .map((emoji, index): [string, string] => {
      const x = (index % SHEET_COLUMNS) * PICTURE_SIZE;
      const y = Math.floor(index / SHEET_COLUMNS) * PICTURE_SIZE;
      return [emoji, `-${x}px -${y}px`];
    }),
);

/** Plain elements, because all rows of the panel are rendered together, within a frame or two. */
export const EmojiRow = memo(function EmojiRow({ emojis, onSelect, sidePad, cellSize }: EmojiRowProps) {
  const hasSheet = useLazyValue(sheet) !== null;
  const isPicture = (emoji: string) => hasSheet && places.has(emoji);
  return (
    <div className="emoji-row" style={{ paddingLeft: sidePad, paddingRight: sidePad }}>
      {emojis.map((emoji) => (
        <button
          key={emoji}
          type="button"
          aria-label={emoji}
          className={isPicture(emoji) ? 'emoji-cell emoji-picture' : 'emoji-cell'}
          style={{
            width: cellSize,
            paddingInline: (cellSize - PICTURE_SIZE) / 2,
            backgroundPosition: places.get(emoji),
          }}
          onClick={() => onSelect(emoji)}
          {...keepFocusOnPress}
        >
          {isPicture(emoji) ? null : emoji}
        </button>
      ))}
    </div>
  );
});
