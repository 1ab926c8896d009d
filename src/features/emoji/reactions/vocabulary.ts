/** What may be picked as a reaction, in the order in which every menu offers it. */
export const REACTION_EMOJIS: readonly string[] =
  '🔥 👍 🙏 👌 😳 😂 ❤️ 👏 😍 🎉 😭 😲 🤔 😎 💯 😱 🤝 🙌 👎 😃 🤗 👀 ✨ 💔 💜 🤡 😈 👻 💀 🥶 🙈 😔 💋 🖕 🤓 📌 ⚡ 🗿 👾 💩 😡 🔴 🦠 🫡 🎊 💎 🙄 🍓 🍕 🍌 🍾 🌭 🏆 🎃 🎅 🎄 ⛄ 🦄 🐨 💊 💅'.split(
    ' ',
  );

/** For who has not reacted often yet. */
export const REACTION_EMOJI: readonly string[] = ['🙂', '👍', '👎', '🔥', '❤️', '😘', '😍'];

const allowed = new Set(REACTION_EMOJIS);

export const isReactionEmoji = (emoji: string): boolean => allowed.has(emoji);

/** The frequent ones that are still offered, most used first, filled up with the defaults. */
export function quickReactionRow(
  frequent: readonly string[],
  defaults: readonly string[],
  count: number,
): string[] {
  const row = frequent.filter((emoji) => allowed.has(emoji) || defaults.includes(emoji)).slice(0, count);
  const missing = defaults.filter((emoji) => !row.includes(emoji));
  return [...row, ...missing.slice(0, count - row.length)];
}

/** Browsing offers each reaction once: in the quick row, as the cell that follows it, or in the grid. */
export function reactionsBeside(quickRow: readonly string[]): { next: string; grid: readonly string[] } {
  const [next = '🔥', ...grid] = REACTION_EMOJIS.filter((emoji) => !quickRow.includes(emoji));
  return { next, grid };
}
