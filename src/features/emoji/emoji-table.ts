export interface TaggedEmoji {
  emoji: string;
  /** Words that find it: English ones first, then Russian ones with their "ё". */
  tags: readonly string[];
}

export interface EmojiCategory {
  id: string;
  label: string;
  emojis: readonly TaggedEmoji[];
}

/** In the order in which the panel shows them. */
export const EMOJI_CATEGORIES: readonly EmojiCategory[] = [
  category(
    'smileys',
    'Смайлы и эмоции',
    `
  😀
  😃
  😄
  😁
  😆 laugh, lol, смех, ржу
  😅
  🤣 rofl, lol, ржу, смех, угар
  😂 joy, lol, cry laugh, смех, слёзы, ору
  🙂
  🙃 upside down, irony, наоборот, ирония
  😉
  😊
  😇
  🥰
  😍 heart eyes, love, обожаю, влюблён
  🤩
  😘
  😗
  😚
  😙
  😋
  😛
  😜
  🤪
  😝
  🤑
  🤗
  🤭
  🤫
  🤔
  🤐 zipper mouth, silence, молчу, рот на замке
  🤨
  😐
  😑
  😶
  😏
  😒
  🙄
  😬
  🤥
  😌
  😔
  😪
  🤤
  😴
  😷
  🤒
  🤕
  🤢
  🤮
  🥵
  🥶
  🥴
  😵
  🤯
  🤠
  🥳
  🥸
  😎
  🤓
  🧐
  😕
  😟
  🙁
  ☹️
  😮
  😯
  😲
  😳
  🥺 pleading, puppy eyes, умоляю, жалобно
  😦
  😧
  😨
  😰
  😥
  😢 cry, sad, плачу, слёзы
  😭 sob, crying, рыдаю, слёзы
  😱
  😖
  😣
  😞
  😓
  😩
  😫
  🥱
  😤
  😡
  😠
  🤬
  😈
  👿
  💀
  ☠️
  🤡
  👻
  👽
  🤖
`,
  ),
  category(
    'gestures',
    'Жесты и люди',
    `
  👍 thumbs up, like, ok, класс, лайк, да
  👎
  👌 ok, perfect, окей, отлично
  ✌️
  🤞
  🤟
  🤘
  🤙
  👈
  👉
  👆
  👇
  ☝️
  ✋
  🤚
  🖐️
  🖖
  👋
  🤏
  💪
  🙏 pray, please, thanks, молюсь, пожалуйста, спасибо
  👏
  🙌
  👐
  🤝
  ✍️
  💅
  🤳
  💃
  🕺
  🧍
  🚶
  🏃
  👶
  🧒
  🧑
  👨
  👩
  🧓
  😺
  🫡
  🫠
  🫢
  🫣
`,
  ),
  category(
    'hearts',
    'Сердца',
    `
  ❤️ heart, love, сердце, любовь
  🧡
  💛
  💚
  💙
  💜
  🖤
  🤍
  🤎
  💔 broken heart, разбитое сердце
  ❤️‍🔥
  ❤️‍🩹
  💕
  💞
  💓
  💗
  💖
  💘
  💝
  💟
  😻 heart eyes cat, кот
`,
  ),
  category(
    'fire',
    'Реакции',
    `
  🔥 fire, lit, огонь, жара, круто
  💯
  ✨
  ⭐
  🌟
  💫
  ⚡
  💥
  🎉
  🎊
  👀 eyes, looking, глаза, смотрю
  🙈
  🙉
  🙊
  💩
  🎯 target, bullseye, точно, цель
  🏆
  🥇
  🚀
  🎁
  ❗
  ❓
  ✅
  ❌
  ⚠️
`,
  ),
  category(
    'animals',
    'Животные и природа',
    `
  🐶
  🐱
  🐭
  🐹
  🐰
  🦊
  🐻
  🐼
  🐨
  🐯
  🦁
  🐮
  🐷
  🐸
  🐵
  🐔
  🐧
  🐦
  🦆
  🦉
  🐺
  🐗
  🐴
  🦄
  🐝
  🐛
  🦋
  🐢
  🐍
  🐙
  🐳
  🐬
  🐟
  🦀
  🐌
  🌸
  🌹
  🌻
  🌲
  🌵
  🍀
  🌈
  ☀️
  ⛅
  ☁️
  🌧️
  ⛈️
  ❄️
  ⛄
  🌙
`,
  ),
  category(
    'food',
    'Еда и напитки',
    `
  🍏
  🍎
  🍌
  🍉
  🍇
  🍓
  🍒
  🍑
  🍍
  🥝
  🍅
  🥑
  🌶️
  🌽
  🥕
  🍕
  🍔
  🍟
  🌭 hot dog, хот-дог
  🥪
  🌮
  🍜
  🍝
  🍣
  🍦
  🍩
  🍪 cookie, печенье
  🎂
  🍰
  🍫
  🍿
  ☕
  🍵
  🍺
  🍷
  🍾
  🥂
  🍹
`,
  ),
  category(
    'activities',
    'Активности',
    `
  ⚽
  🏀
  🏈 american football
  ⚾
  🎾
  🏐
  🏓
  🏸
  🥊
  🎮
  🎲
  🎳
  🎯 dart, target, цель
  🎸
  🎹
  🎤
  🎧
  🎨
  📚 books, книги
  ✈️
  🚗
  🚲
  🏖️
  🏔️
`,
  ),
  category(
    'objects',
    'Объекты и символы',
    `
  💡
  📱
  💻
  ⌚
  📷
  🔑
  🔒
  💰
  💵
  💳
  📌
  📎
  ✂️
  🔧
  🔨
  ⏰
  ⏳
  🎈
  🎵
  🔔
  🔇
  ♥️
  ♦️
  ♠️
  ♣️
  🔴
  🟠
  🟡
  🟢
  🔵
  🟣
  ⚫
  ⚪
`,
  ),
];

export const ALL_EMOJIS: readonly TaggedEmoji[] = EMOJI_CATEGORIES.flatMap(({ emojis }) => emojis);

/** A line for each emoji: itself, a space, its words between commas. */
function category(id: string, label: string, lines: string): EmojiCategory {
  const emojis = lines
    .trim()
    .split('\n')
    .map((line) => {
      const [emoji = '', ...words] = line.trim().split(' ');
      return { emoji, tags: words.join(' ').split(', ').filter(Boolean) };
    });
  return { id, label, emojis };
}
