/** What a new sticker may stand for. */
export const QUICK_EMOJIS = '🥰 ❤️ 👍 👎 🔥 👏 😁'.split(' ');

export const FURTHER_EMOJIS = [
  '🤔 🤣 😢 ☺️ 😊 😇 🙂 🙃 😉 😌 😍 😘 😗 😙 😚 😋 😛 😝 😜 🤪 🤨 🧐 🤓 😎 🥳 😏 😒 😞 😔 😟 😕 🙁 😣 😖 😫 😩 🥺 😭 😤 😠 😡',
  '🤬 🤯 😳 😱 😨 😰 🤗 🤭 🤫 🤥 😶 😐 😑 😬 🙄 😯 😦 😧 😮 😲 🥱 😴 🤤 😵 🤐 🥴 🤢 🤮 🤧 😷 🤒 🤕 🤑 🤠 😈 👿 🤡 💩 👻 💀 👽',
  '🤖 🎃 😺 😸 😹 😻 😼 😽 🙀 😿 😾 👋 👌 ✌️ 🤞 🤟 🤘 🤙 👈 👉 👆 👇 ✋ 🙏 💪 🎉 ✨ 💯 💔 💤',
].flatMap((line) => line.split(' '));

const MOST_EMOJIS = 3;

/** Takes the emoji away or puts it last, where it may push out the one that was chosen first. */
export const toggleEmoji = (chosen: string[], emoji: string): string[] =>
  chosen.includes(emoji) ? chosen.filter((other) => other !== emoji) : [...chosen, emoji].slice(-MOST_EMOJIS);
