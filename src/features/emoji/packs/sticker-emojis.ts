/** Emoji offered as keywords for a new sticker. */
export const QUICK_EMOJIS = '🥰 ❤️ 👍 👎 🔥 👏 😁'.split(' ');

export const MORE_EMOJIS = [
  '🤔 🤣 😢 ☺️ 😊 😇 🙂 🙃 😉 😌 😍 😘 😗 😙 😚 😋 😛 😝 😜 🤪 🤨 🧐 🤓 😎 🥳 😏 😒 😞 😔 😟 😕 🙁 😣 😖 😫 😩 🥺 😭 😤 😠 😡',
  '🤬 🤯 😳 😱 😨 😰 🤗 🤭 🤫 🤥 😶 😐 😑 😬 🙄 😯 😦 😧 😮 😲 🥱 😴 🤤 😵 🤐 🥴 🤢 🤮 🤧 😷 🤒 🤕 🤑 🤠 😈 👿 🤡 💩 👻 💀 👽',
  '🤖 🎃 😺 😸 😹 😻 😼 😽 🙀 😿 😾 👋 👌 ✌️ 🤞 🤟 🤘 🤙 👈 👉 👆 👇 ✋ 🙏 💪 🎉 ✨ 💯 💔 💤',
].flatMap((line) => line.split(' '));

const MAX_EMOJIS = 3;

/** Removes the emoji, or adds it at the end, where it may push out the one chosen first. */
export const toggleEmoji = (selected: string[], emoji: string): string[] =>
  selected.includes(emoji)
    ? selected.filter((other) => other !== emoji)
    : [...selected, emoji].slice(-MAX_EMOJIS);
