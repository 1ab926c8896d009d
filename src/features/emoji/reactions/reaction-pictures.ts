/** Made by scripts/made-files/make-reactions.mjs. */
export type AnimatedReactionImages = { menu: number; pill: number; durationMs: number };

export type ReactionEffectSpec = {
  emoji: number;
  menuEmoji: number;
  emojiDurationMs: number;
  /** Plays over the pill. */
  effect: number;
  effectDurationMs: number;
  effectSize?: number;
};

export const REACTION_EFFECTS: Readonly<Record<string, ReactionEffectSpec>> = {
  '🔥': {
    emoji: require('../../../../assets/reactions/fire-emoji-once.webp'),
    menuEmoji: require('../../../../assets/reactions/fire-emoji.webp'),
    emojiDurationMs: 2970,
    effect: require('../../../../assets/reactions/fire-reaction.webp'),
    effectDurationMs: 1440,
    effectSize: 140,
  },
};

export const REACTION_ANIMATED_EMOJI: Readonly<Record<string, AnimatedReactionImages>> = {
  '🔥': {
    menu: require('../../../../assets/reactions/animated/1f525-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f525-pill.webp'),
    durationMs: 2060,
  },
  '👍': {
    menu: require('../../../../assets/reactions/animated/1f44d-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f44d-pill.webp'),
    durationMs: 1520,
  },
  '🙏': {
    menu: require('../../../../assets/reactions/animated/1f64f-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f64f-pill.webp'),
    durationMs: 2600,
  },
  '👌': {
    menu: require('../../../../assets/reactions/animated/1f44c-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f44c-pill.webp'),
    durationMs: 1900,
  },
  '😳': {
    menu: require('../../../../assets/reactions/animated/1f633-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f633-pill.webp'),
    durationMs: 2600,
  },
  '😂': {
    menu: require('../../../../assets/reactions/animated/1f602-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f602-pill.webp'),
    durationMs: 3620,
  },
  '❤️': {
    menu: require('../../../../assets/reactions/animated/2764_fe0f-menu.webp'),
    pill: require('../../../../assets/reactions/animated/2764_fe0f-pill.webp'),
    durationMs: 3680,
  },
  '👏': {
    menu: require('../../../../assets/reactions/animated/1f44f-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f44f-pill.webp'),
    durationMs: 1400,
  },
  '😍': {
    menu: require('../../../../assets/reactions/animated/1f60d-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f60d-pill.webp'),
    durationMs: 2880,
  },
  '🎉': {
    menu: require('../../../../assets/reactions/animated/1f389-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f389-pill.webp'),
    durationMs: 2400,
  },
  '😭': {
    menu: require('../../../../assets/reactions/animated/1f62d-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f62d-pill.webp'),
    durationMs: 3000,
  },
  '😲': {
    menu: require('../../../../assets/reactions/animated/1f632-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f632-pill.webp'),
    durationMs: 2080,
  },
  '🤔': {
    menu: require('../../../../assets/reactions/animated/1f914-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f914-pill.webp'),
    durationMs: 3400,
  },
  '😎': {
    menu: require('../../../../assets/reactions/animated/1f60e-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f60e-pill.webp'),
    durationMs: 2700,
  },
  '💯': {
    menu: require('../../../../assets/reactions/animated/1f4af-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f4af-pill.webp'),
    durationMs: 1800,
  },
  '😱': {
    menu: require('../../../../assets/reactions/animated/1f631-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f631-pill.webp'),
    durationMs: 2300,
  },
  '🤝': {
    menu: require('../../../../assets/reactions/animated/1f91d-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f91d-pill.webp'),
    durationMs: 2080,
  },
  '🙌': {
    menu: require('../../../../assets/reactions/animated/1f64c-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f64c-pill.webp'),
    durationMs: 2080,
  },
  '👎': {
    menu: require('../../../../assets/reactions/animated/1f44e-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f44e-pill.webp'),
    durationMs: 1600,
  },
  '😃': {
    menu: require('../../../../assets/reactions/animated/1f603-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f603-pill.webp'),
    durationMs: 2080,
  },
  '🤗': {
    menu: require('../../../../assets/reactions/animated/1f917-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f917-pill.webp'),
    durationMs: 2500,
  },
  '👀': {
    menu: require('../../../../assets/reactions/animated/1f440-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f440-pill.webp'),
    durationMs: 2900,
  },
  '✨': {
    menu: require('../../../../assets/reactions/animated/2728-menu.webp'),
    pill: require('../../../../assets/reactions/animated/2728-pill.webp'),
    durationMs: 2080,
  },
  '💔': {
    menu: require('../../../../assets/reactions/animated/1f494-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f494-pill.webp'),
    durationMs: 2700,
  },
  '💜': {
    menu: require('../../../../assets/reactions/animated/1f49c-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f49c-pill.webp'),
    durationMs: 2600,
  },
  '🤡': {
    menu: require('../../../../assets/reactions/animated/1f921-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f921-pill.webp'),
    durationMs: 2600,
  },
  '😈': {
    menu: require('../../../../assets/reactions/animated/1f608-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f608-pill.webp'),
    durationMs: 2700,
  },
  '👻': {
    menu: require('../../../../assets/reactions/animated/1f47b-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f47b-pill.webp'),
    durationMs: 3200,
  },
  '💀': {
    menu: require('../../../../assets/reactions/animated/1f480-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f480-pill.webp'),
    durationMs: 4320,
  },
  '🥶': {
    menu: require('../../../../assets/reactions/animated/1f976-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f976-pill.webp'),
    durationMs: 2400,
  },
  '🙈': {
    menu: require('../../../../assets/reactions/animated/1f648-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f648-pill.webp'),
    durationMs: 2900,
  },
  '😔': {
    menu: require('../../../../assets/reactions/animated/1f614-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f614-pill.webp'),
    durationMs: 3300,
  },
  '💋': {
    menu: require('../../../../assets/reactions/animated/1f48b-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f48b-pill.webp'),
    durationMs: 2080,
  },
  '🖕': {
    menu: require('../../../../assets/reactions/animated/1f595-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f595-pill.webp'),
    durationMs: 1800,
  },
  '🤓': {
    menu: require('../../../../assets/reactions/animated/1f913-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f913-pill.webp'),
    durationMs: 2500,
  },
  '📌': {
    menu: require('../../../../assets/reactions/animated/1f4cc-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f4cc-pill.webp'),
    durationMs: 1700,
  },
  '⚡': {
    menu: require('../../../../assets/reactions/animated/26a1-menu.webp'),
    pill: require('../../../../assets/reactions/animated/26a1-pill.webp'),
    durationMs: 1700,
  },
  '🗿': {
    menu: require('../../../../assets/reactions/animated/1f5ff-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f5ff-pill.webp'),
    durationMs: 4062,
  },
  '👾': {
    menu: require('../../../../assets/reactions/animated/1f47e-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f47e-pill.webp'),
    durationMs: 2400,
  },
  '💩': {
    menu: require('../../../../assets/reactions/animated/1f4a9-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f4a9-pill.webp'),
    durationMs: 2400,
  },
  '😡': {
    menu: require('../../../../assets/reactions/animated/1f621-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f621-pill.webp'),
    durationMs: 2200,
  },
  '🔴': {
    menu: require('../../../../assets/reactions/animated/1f534-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f534-pill.webp'),
    durationMs: 2080,
  },
  '🦠': {
    menu: require('../../../../assets/reactions/animated/1f9a0-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f9a0-pill.webp'),
    durationMs: 2700,
  },
  '🫡': {
    menu: require('../../../../assets/reactions/animated/1fae1-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1fae1-pill.webp'),
    durationMs: 2080,
  },
  '🎊': {
    menu: require('../../../../assets/reactions/animated/1f38a-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f38a-pill.webp'),
    durationMs: 2500,
  },
  '💎': {
    menu: require('../../../../assets/reactions/animated/1f48e-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f48e-pill.webp'),
    durationMs: 2300,
  },
  '🙄': {
    menu: require('../../../../assets/reactions/animated/1f644-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f644-pill.webp'),
    durationMs: 2800,
  },
  '🍓': {
    menu: require('../../../../assets/reactions/animated/1f353-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f353-pill.webp'),
    durationMs: 2080,
  },
  '🍕': {
    menu: require('../../../../assets/reactions/animated/1f355-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f355-pill.webp'),
    durationMs: 2900,
  },
  '🍌': {
    menu: require('../../../../assets/reactions/animated/1f34c-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f34c-pill.webp'),
    durationMs: 2300,
  },
  '🍾': {
    menu: require('../../../../assets/reactions/animated/1f37e-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f37e-pill.webp'),
    durationMs: 2500,
  },
  '🌭': {
    menu: require('../../../../assets/reactions/animated/1f32d-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f32d-pill.webp'),
    durationMs: 2200,
  },
  '🏆': {
    menu: require('../../../../assets/reactions/animated/1f3c6-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f3c6-pill.webp'),
    durationMs: 2600,
  },
  '🎃': {
    menu: require('../../../../assets/reactions/animated/1f383-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f383-pill.webp'),
    durationMs: 2600,
  },
  '🎅': {
    menu: require('../../../../assets/reactions/animated/1f385-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f385-pill.webp'),
    durationMs: 2900,
  },
  '🎄': {
    menu: require('../../../../assets/reactions/animated/1f384-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f384-pill.webp'),
    durationMs: 3000,
  },
  '⛄': {
    menu: require('../../../../assets/reactions/animated/26c4-menu.webp'),
    pill: require('../../../../assets/reactions/animated/26c4-pill.webp'),
    durationMs: 2700,
  },
  '🦄': {
    menu: require('../../../../assets/reactions/animated/1f984-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f984-pill.webp'),
    durationMs: 2800,
  },
  '🐨': {
    menu: require('../../../../assets/reactions/animated/1f428-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f428-pill.webp'),
    durationMs: 2600,
  },
  '💊': {
    menu: require('../../../../assets/reactions/animated/1f48a-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f48a-pill.webp'),
    durationMs: 2200,
  },
  '💅': {
    menu: require('../../../../assets/reactions/animated/1f485-menu.webp'),
    pill: require('../../../../assets/reactions/animated/1f485-pill.webp'),
    durationMs: 3000,
  },
};
