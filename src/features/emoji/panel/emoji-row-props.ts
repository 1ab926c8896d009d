export interface EmojiRowProps {
  emojis: string[];
  onSelect(emoji: string): void;
  /** Left and right padding of the row. */
  sidePad?: number;
  /** The width of a cell. */
  cellSize: number;
}
