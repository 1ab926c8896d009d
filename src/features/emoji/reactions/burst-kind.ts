/** The look of a reaction's burst. */
export interface BurstKind {
  /** Reactions that have this burst. */
  emojis: readonly string[];
  /** Particles of the burst, used alternately. */
  glyphs: readonly [string, string];
  colors: readonly [string, string];
  size: number;
}

const DEFAULT_KIND: BurstKind = { emojis: [], glyphs: ['✦', '✧'], colors: ['#ffc44e', '#fff1a3'], size: 16 };

const KINDS: readonly BurstKind[] = [
  { emojis: ['😢', '😭', '😔', '💔', '🥶'], glyphs: ['●', '●'], colors: ['#60baff', '#a5deff'], size: 11 },
  {
    emojis: ['❤️', '😍', '💋', '💜', '😘', '🥰'],
    glyphs: ['♥', '❤'],
    colors: ['#ff5e8a', '#ff9ab5'],
    size: 16,
  },
  {
    emojis: ['🎉', '🎊', '👏', '🙌', '🏆', '🍾', '💯'],
    glyphs: ['✦', '✳'],
    colors: ['#ffcb48', '#fc86cf'],
    size: 16,
  },
  {
    emojis: ['😂', '😃', '🤗', '😎', '😁', '🤩'],
    glyphs: ['✦', '✧'],
    colors: ['#ffcf55', '#fff0a6'],
    size: 16,
  },
];

export const findBurstKind = (emoji: string): BurstKind =>
  KINDS.find(({ emojis }) => emojis.includes(emoji)) ?? DEFAULT_KIND;
