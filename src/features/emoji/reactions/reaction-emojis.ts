/** Emoji offered as reactions, in the order of every menu. */
export const REACTION_EMOJIS: readonly string[] =
  '🔥 👍 🙏 👌 😳 😂 ❤️ 👏 😍 🎉 😭 😲 🤔 😎 💯 😱 🤝 🙌 👎 😃 🤗 👀 ✨ 💔 💜 🤡 😈 👻 💀 🥶 🙈 😔 💋 🖕 🤓 📌 ⚡ 🗿 👾 💩 😡 🔴 🦠 🫡 🎊 💎 🙄 🍓 🍕 🍌 🍾 🌭 🏆 🎃 🎅 🎄 ⛄ 🦄 🐨 💊 💅'.split(
    ' ',
  );

/** Defaults for users who have not reacted often yet. */
export const REACTION_EMOJI: readonly string[] = ['🙂', '👍', '👎', '🔥', '❤️', '😘', '😍'];

const allowed = new Set(REACTION_EMOJIS);

export const isReactionEmoji = (emoji: string): boolean => allowed.has(emoji);

/** Returns the frequent reactions that are still offered, most used first, filled up with the defaults. */
export function quickReactionRow(
  frequent: readonly string[],
  defaults: readonly string[],
  count: number,
): string[] {
  const row = frequent.filter((emoji) => allowed.has(emoji) || defaults.includes(emoji)).slice(0, count);
  const missing = defaults.filter((emoji) => !row.includes(emoji));
  return [...row, ...missing.slice(0, count - row.length)];
}

/** Offers each reaction once: in the quick row, in the cell after it, or in the grid. */
export function getRemainingReactions(quickRow: readonly string[]): {
  next: string;
  grid: readonly string[];
} {
  const [next = '🔥', ...grid] = REACTION_EMOJIS.filter((emoji) => !quickRow.includes(emoji));
  return { next, grid };
}
