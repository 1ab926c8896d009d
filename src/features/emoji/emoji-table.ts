export interface TaggedEmoji {
  emoji: string;
  /** Search keywords: English first, then Russian, spelled with "ё". */
  tags: readonly string[];
}

export interface EmojiCategory {
  id: string;
  label: string;
  emojis: readonly TaggedEmoji[];
}

/** In the order of the emoji panel. */
export const EMOJI_CATEGORIES: readonly EmojiCategory[] = [
  parseCategory(
    'smileys',
    'Смайлы и эмоции',
    `
  😀 grin, улыбка, радость
  😃 smile, happy, улыбка
  😄 smile, cheerful, весело
  😁 beaming, довольный
  😆 laugh, lol, смех, ржу
  😅 sweat smile, фух, неловко
  🤣 rofl, lol, ржу, смех, угар
  😂 joy, lol, cry laugh, смех, слёзы, ору
  🙂 slight smile, улыбка
  🙃 upside down, irony, наоборот, ирония
  😉 wink, подмигиваю, намёк
  😊 blush, приятно, мило
  😇 angel, ангел, невинный
  🥰 adore, люблю, нежность
  😍 heart eyes, love, обожаю, влюблён
  🤩 star struck, wow, восторг, вау
  😘 kiss, целую, чмок
  😗 kissing, поцелуй
  😚 shy kiss, поцелуй
  😙 smiling kiss, поцелуй
  😋 yum, вкусно, ням
  😛 tongue, дразню, язык
  😜 silly, шучу
  🤪 crazy, безумие
  😝 bleh, бе, язык
  🤑 rich, богатый, деньги
  🤗 hug, обнимаю, обнимашки
  🤭 giggle, хихикаю, ой
  🤫 quiet, тише, секрет
  🤔 thinking, hmm, думаю, хм
  🤐 zipper mouth, silence, молчу, рот на замке
  🤨 doubt, сомневаюсь
  😐 neutral, meh, нейтрально
  😑 expressionless, без эмоций
  😶 speechless, без слов
  😏 smirk, ухмылка, хитро
  😒 unamused, недоволен
  🙄 eye roll, закатываю глаза, ой всё
  😬 grimace, awkward, неловко
  🤥 liar, вру, ложь
  😌 relieved, calm, спокойно
  😔 sad, грустно, печаль
  😪 sleepy, сонный
  🤤 drool, слюнки, хочу
  😴 sleep, zzz, сплю, спокойной ночи
  😷 mask, sick, маска, болею
  🤒 fever, температура, болею
  🤕 hurt, больно
  🤢 nausea, тошнит
  🤮 vomit, тошнит, фу
  🥵 hot, heat, жарко
  🥶 cold, холодно, мороз
  🥴 tipsy, пьяный
  😵 dizzy, голова кругом
  🤯 mind blown, взрыв мозга, в шоке
  🤠 cowboy, ковбой
  🥳 party, celebrate, праздник, ура
  🥸 disguise, маскировка
  😎 cool, круто, очки
  🤓 nerd, ботаник, умник
  🧐 inspect, изучаю, любопытно
  😕 confused, озадачен
  😟 worried, волнуюсь
  🙁 frown, грустно
  ☹️ frowning, грусть, расстроен
  😮 wow, ого
  😯 hushed, удивлён
  😲 astonished, ничего себе
  😳 embarrassed, смущён, стыдно
  🥺 pleading, puppy eyes, умоляю, жалобно
  😦 dismayed, растерян
  😧 anguished, тревога
  😨 scared, страшно, испуг
  😰 anxious, тревожно
  😥 disappointed, расстроен
  😢 cry, sad, плачу, слёзы
  😭 sob, crying, рыдаю, слёзы
  😱 scream, ужас, кричу
  😖 confounded, мучаюсь
  😣 struggling, терплю
  😞 let down, разочарован, жаль
  😓 cold sweat, тяжело, пот
  😩 weary, измучен
  😫 tired, устал
  🥱 yawn, зеваю, скучно
  😤 huff, возмущён
  😡 rage, ярость
  😠 angry, злюсь
  🤬 swearing, ругаюсь, мат
  😈 devil, дьявол, коварно
  👿 angry devil, злой
  💀 skull, dead, череп, умер
  ☠️ poison, яд, пираты
  🤡 clown, клоун, цирк
  👻 ghost, boo, призрак, привидение
  👽 alien, ufo, инопланетянин, нло
  🤖 robot, bot, робот, бот
`,
  ),
  parseCategory(
    'gestures',
    'Жесты и люди',
    `
  👍 thumbs up, like, ok, класс, лайк, да
  👎 thumbs down, dislike, дизлайк, нет, плохо
  👌 ok, perfect, окей, отлично
  ✌️ peace, victory, мир, победа
  🤞 good luck, удачи
  🤟 love you, люблю тебя
  🤘 rock, metal, рок, жги
  🤙 call me, позвони
  👈 left, влево, налево
  👉 right, вправо, направо
  👆 up, вверх
  👇 down, вниз
  ☝️ index finger, внимание
  ✋ stop, стоп, рука
  🤚 back of hand, рука
  🖐️ high five, пять, ладонь
  🖖 live long, долгих лет
  👋 wave, hello, bye, привет, пока
  🤏 pinch, чуть-чуть
  💪 strong, muscle, сила, мышцы
  🙏 pray, please, thanks, молюсь, пожалуйста, спасибо
  👏 clap, bravo, хлопаю, браво, аплодисменты
  🙌 hooray, ура, слава
  👐 open hands, ладони
  🤝 handshake, deal, договорились, по рукам
  ✍️ writing, пишу, записываю
  💅 nails, manicure, ногти, маникюр
  🤳 selfie, селфи
  💃 dance, танцую, танец
  🕺 disco, дискотека
  🧍 standing, стою
  🚶 walk, иду, прогулка
  🏃 run, бегу, спешу
  👶 baby, малыш
  🧒 child, ребёнок
  🧑 person, человек
  👨 man, мужчина
  👩 woman, женщина
  🧓 elderly, пожилой
  😺 smiling cat, кот, кошка
  🫡 salute, есть
  🫠 melting, таю
  🫢 gasp, ой
  🫣 peeking, стесняюсь
`,
  ),
  parseCategory(
    'hearts',
    'Сердца',
    `
  ❤️ heart, love, сердце, любовь
  🧡 orange heart, оранжевое сердце
  💛 yellow heart, жёлтое сердце
  💚 green heart, зелёное сердце
  💙 blue heart, синее сердце
  💜 purple heart, фиолетовое сердце
  🖤 black heart, чёрное сердце
  🤍 white heart, белое сердце
  🤎 brown heart, коричневое сердце
  💔 broken heart, разбитое сердце
  ❤️‍🔥 burning heart, passion, страсть
  ❤️‍🩹 healing, исцеление
  💕 two hearts, love, любовь
  💞 revolving hearts, сердечки
  💓 heartbeat, сердцебиение
  💗 growing heart, растущее сердце
  💖 sparkling heart, сияющее сердце
  💘 cupid, амур
  💝 heart ribbon, от всего сердца
  💟 heart sign, сердечко
  😻 heart eyes cat, кот
`,
  ),
  parseCategory(
    'fire',
    'Реакции',
    `
  🔥 fire, lit, огонь, жара, круто
  💯 hundred, сто, сто процентов
  ✨ sparkles, magic, блеск, магия
  ⭐ star, звезда
  🌟 glowing star, shine, звезда
  💫 shooting star, звёздочка
  ⚡ lightning, молния
  💥 boom, explosion, взрыв, бум
  🎉 party, congrats, поздравляю, праздник
  🎊 confetti, конфетти, праздник
  👀 eyes, looking, глаза, смотрю
  🙈 see no evil, не вижу, стыдно
  🙉 hear no evil, не слышу
  🙊 speak no evil, не скажу, секрет
  💩 poop, какашка
  🎯 target, bullseye, точно, цель
  🏆 trophy, winner, кубок, победа
  🥇 gold medal, first, золото, первое место
  🚀 rocket, ракета, поехали
  🎁 gift, present, подарок, сюрприз
  ❗ important, важно, внимание
  ❓ question, what, вопрос, что
  ✅ done, check, готово, сделано
  ❌ no, нет, отмена
  ⚠️ warning, danger, осторожно, опасно
`,
  ),
  parseCategory(
    'animals',
    'Животные и природа',
    `
  🐶 dog, puppy, собака, щенок
  🐱 cat, кот, кошка
  🐭 mouse, мышь
  🐹 hamster, хомяк
  🐰 rabbit, bunny, кролик, заяц
  🦊 fox, лиса
  🐻 bear, медведь
  🐼 panda, панда
  🐨 koala, коала
  🐯 tiger, тигр
  🦁 lion, лев
  🐮 cow, корова
  🐷 pig, свинья
  🐸 frog, лягушка
  🐵 monkey, обезьяна
  🐔 chicken, курица
  🐧 penguin, пингвин
  🐦 bird, птица
  🦆 duck, утка
  🦉 owl, сова
  🐺 wolf, волк
  🐗 boar, кабан
  🐴 horse, лошадь, конь
  🦄 unicorn, единорог
  🐝 bee, пчела
  🐛 bug, баг
  🦋 butterfly, бабочка
  🐢 turtle, черепаха
  🐍 snake, змея
  🐙 octopus, осьминог
  🐳 whale, кит
  🐬 dolphin, дельфин
  🐟 fish, рыба
  🦀 crab, краб
  🐌 snail, улитка
  🌸 blossom, spring, сакура, весна
  🌹 rose, роза
  🌻 sunflower, подсолнух
  🌲 tree, ёлка
  🌵 cactus, кактус
  🍀 lucky, клевер, удача
  🌈 rainbow, радуга
  ☀️ sun, солнце
  ⛅ partly cloudy, облачно
  ☁️ cloud, облако
  🌧️ rain, дождь
  ⛈️ thunderstorm, гроза
  ❄️ snow, снег, снежинка
  ⛄ snowman, winter, снеговик, зима
  🌙 moon, night, луна, ночь
`,
  ),
  parseCategory(
    'food',
    'Еда и напитки',
    `
  🍏 green apple, зелёное яблоко
  🍎 apple, яблоко
  🍌 banana, банан
  🍉 watermelon, арбуз
  🍇 grapes, виноград
  🍓 strawberry, клубника
  🍒 cherry, вишня
  🍑 peach, персик
  🍍 pineapple, ананас
  🥝 kiwi, киви
  🍅 tomato, помидор
  🥑 avocado, авокадо
  🌶️ spicy, перец, остро
  🌽 corn, кукуруза
  🥕 carrot, морковь
  🍕 pizza, пицца
  🍔 burger, бургер
  🍟 fries, картошка фри
  🌭 hot dog, хот-дог
  🥪 sandwich, бутерброд
  🌮 taco, тако
  🍜 noodles, суп
  🍝 pasta, паста
  🍣 sushi, суши
  🍦 ice cream, мороженое
  🍩 donut, пончик
  🍪 cookie, печенье
  🎂 birthday, cake, торт, день рождения
  🍰 cake, пирожное, десерт
  🍫 chocolate, шоколад
  🍿 popcorn, попкорн, кино
  ☕ coffee, кофе
  🍵 tea, чай
  🍺 beer, пиво
  🍷 wine, вино
  🍾 champagne, шампанское
  🥂 cheers, за нас
  🍹 cocktail, коктейль
`,
  ),
  parseCategory(
    'activities',
    'Активности',
    `
  ⚽ soccer, football, футбол, мяч
  🏀 basketball, баскетбол
  🏈 american football
  ⚾ baseball, бейсбол
  🎾 tennis, теннис
  🏐 volleyball, волейбол
  🏓 ping pong, настольный теннис
  🏸 badminton, бадминтон
  🥊 boxing, fight, бокс, драка
  🎮 game, игра, играю
  🎲 dice, кубик
  🎳 bowling, боулинг
  🎯 dart, target, цель
  🎸 guitar, гитара
  🎹 piano, пианино
  🎤 microphone, sing, микрофон, пою
  🎧 headphones, наушники
  🎨 art, рисую
  📚 books, книги
  ✈️ plane, flight, самолёт, лечу
  🚗 car, drive, машина, еду
  🚲 bike, велосипед
  🏖️ beach, vacation, пляж, отпуск
  🏔️ mountain, горы
`,
  ),
  parseCategory(
    'objects',
    'Объекты и символы',
    `
  💡 idea, идея, лампочка
  📱 phone, телефон
  💻 laptop, computer, ноутбук, работаю
  ⌚ watch, часы
  📷 camera, photo, камера, фото
  🔑 key, ключ
  🔒 lock, замок
  💰 money, деньги
  💵 dollar, cash, доллар
  💳 card, карта
  📌 pin, закрепить
  📎 paperclip, скрепка
  ✂️ scissors, cut, ножницы
  🔧 wrench, repair, ремонт
  🔨 hammer, молоток
  ⏰ alarm, time, будильник
  ⏳ hourglass, wait, песочные часы, жду
  🎈 balloon, шарик
  🎵 music, музыка, песня
  🔔 bell, колокольчик
  🔇 mute, без звука
  ♥️ hearts suit, червы
  ♦️ diamonds, бубны
  ♠️ spades, пики
  ♣️ clubs, трефы
  🔴 red, красный
  🟠 orange, оранжевый
  🟡 yellow, жёлтый
  🟢 green, зелёный
  🔵 blue, синий
  🟣 purple, фиолетовый
  ⚫ black, чёрный
  ⚪ white, белый
`,
  ),
];

export const ALL_EMOJIS: readonly TaggedEmoji[] = EMOJI_CATEGORIES.flatMap(({ emojis }) => emojis);

/** Parses one emoji per line: the emoji, a space, and its keywords separated by commas. */
function parseCategory(id: string, label: string, lines: string): EmojiCategory {
  const emojis = lines
    .trim()
    .split('\n')
    .map((line) => {
      const [emoji = '', ...words] = line.trim().split(' ');
      return { emoji, tags: words.join(' ').split(', ').filter(Boolean) };
    });
  return { id, label, emojis };
}
