import { memo } from 'react';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { lazyValue, useLazyValue } from '@/ui/lazy-component';
import type { EmojiRowProps } from './emoji-row-props';
import { EMOJI_SHEET, SHEET_COLUMNS, SHEET_EMOJIS, SHEET_ROWS } from './emoji-sprite-sheet';
import './emoji-row.css';

const IMAGE_SIZE = 32;

document.body.style.setProperty('--emoji-sheet', `url(${EMOJI_SHEET.uri})`);
document.body.style.setProperty(
  '--emoji-sheet-size',
  `${SHEET_COLUMNS * IMAGE_SIZE}px ${SHEET_ROWS * IMAGE_SIZE}px`,
);
/** Emoji are text until the sprite sheet has loaded. */
const sheet = lazyValue(async () => {
  const image = new Image();
  image.src = EMOJI_SHEET.uri;
  await image.decode();
  return image;
});
// Preloads the sheet. On a first visit it waits for the service worker, because the network is busy.
void navigator.serviceWorker?.ready.then(() => sheet.fetch());

/** Position of each emoji in the sprite sheet. */
const positions = new Map(
  SHEET_EMOJIS.trim()
    .split(/\s+/)
    .map((emoji, index): [string, string] => {
      const x = (index % SHEET_COLUMNS) * IMAGE_SIZE;
      const y = Math.floor(index / SHEET_COLUMNS) * IMAGE_SIZE;
      return [emoji, `-${x}px -${y}px`];
    }),
);

/** Plain elements, because all rows of the panel are rendered together, within a frame or two. */
export const EmojiRow = memo(function EmojiRow({ emojis, onSelect, sidePad, cellSize }: EmojiRowProps) {
  const hasSheet = useLazyValue(sheet) !== null;
  const hasImage = (emoji: string) => hasSheet && positions.has(emoji);
  return (
    <div className="emoji-row" style={{ paddingLeft: sidePad, paddingRight: sidePad }}>
      {emojis.map((emoji) => (
        <button
          key={emoji}
          type="button"
          aria-label={emoji}
          className={hasImage(emoji) ? 'emoji-cell emoji-picture' : 'emoji-cell'}
          style={{
            width: cellSize,
            paddingInline: (cellSize - IMAGE_SIZE) / 2,
            backgroundPosition: positions.get(emoji),
          }}
          onClick={() => onSelect(emoji)}
          {...keepFocusOnPress}
        >
          {hasImage(emoji) ? null : emoji}
        </button>
      ))}
    </div>
  );
});
