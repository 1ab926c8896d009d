/** Made by scripts/made-files/make-panel.mjs: one picture, and the rows of emoji in it. */
export const EMOJI_SHEET: { uri: string } = require('../../../../assets/panel/emoji.webp');

export const SHEET_COLUMNS = 20;
export const SHEET_ROWS = 17;
export const SHEET_EMOJIS = `
  😀 😃 😄 😁 😆 😅 🤣 😂 🙂 🙃 😉 😊 😇 🥰 😍 🤩 😘 😗 😚 😙
  😋 😛 😜 🤪 😝 🤑 🤗 🤭 🤫 🤔 🤐 🤨 😐 😑 😶 😏 😒 🙄 😬 🤥
  😌 😔 😪 🤤 😴 😷 🤒 🤕 🤢 🤮 🥵 🥶 🥴 😵 🤯 🤠 🥳 🥸 😎 🤓
  🧐 😕 😟 🙁 ☹️ 😮 😯 😲 😳 🥺 😦 😧 😨 😰 😥 😢 😭 😱 😖 😣
  😞 😓 😩 😫 🥱 😤 😡 😠 🤬 😈 👿 💀 ☠️ 🤡 👻 👽 🤖 👍 👎 👌
  ✌️ 🤞 🤟 🤘 🤙 👈 👉 👆 👇 ☝️ ✋ 🤚 🖐️ 🖖 👋 🤏 💪 🙏 👏 🙌
  👐 🤝 ✍️ 💅 🤳 💃 🕺 🧍 🚶 🏃 👶 🧒 🧑 👨 👩 🧓 😺 🫡 🫠 🫢
  🫣 ❤️ 🧡 💛 💚 💙 💜 🖤 🤍 🤎 💔 ❤️‍🔥 ❤️‍🩹 💕 💞 💓 💗 💖 💘 💝
  💟 😻 🔥 💯 ✨ ⭐ 🌟 💫 ⚡ 💥 🎉 🎊 👀 🙈 🙉 🙊 💩 🎯 🏆 🥇
  🚀 🎁 ❗ ❓ ✅ ❌ ⚠️ 🐶 🐱 🐭 🐹 🐰 🦊 🐻 🐼 🐨 🐯 🦁 🐮 🐷
  🐸 🐵 🐔 🐧 🐦 🦆 🦉 🐺 🐗 🐴 🦄 🐝 🐛 🦋 🐢 🐍 🐙 🐳 🐬 🐟
  🦀 🐌 🌸 🌹 🌻 🌲 🌵 🍀 🌈 ☀️ ⛅ ☁️ 🌧️ ⛈️ ❄️ ⛄ 🌙 🍏 🍎 🍌
  🍉 🍇 🍓 🍒 🍑 🍍 🥝 🍅 🥑 🌶️ 🌽 🥕 🍕 🍔 🍟 🌭 🥪 🌮 🍜 🍝
  🍣 🍦 🍩 🍪 🎂 🍰 🍫 🍿 ☕ 🍵 🍺 🍷 🍾 🥂 🍹 ⚽ 🏀 🏈 ⚾ 🎾
  🏐 🏓 🏸 🥊 🎮 🎲 🎳 🎸 🎹 🎤 🎧 🎨 📚 ✈️ 🚗 🚲 🏖️ 🏔️ 💡 📱
  💻 ⌚ 📷 🔑 🔒 💰 💵 💳 📌 📎 ✂️ 🔧 🔨 ⏰ ⏳ 🎈 🎵 🔔 🔇 ♥️
  ♦️ ♠️ ♣️ 🔴 🟠 🟡 🟢 🔵 🟣 ⚫ ⚪
`;
