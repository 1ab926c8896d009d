/** Feed entries of the demo users, oldest first. */
import { IGOR, LENA, MARINA, PEOPLE, SONYA, TIMUR } from './demo-actions.ts';
import { poll } from './seed-cards.ts';

/** The first three are audiences of a post: contacts, a space shared with the first user, or both. */
export type FeedTarget = 'contacts' | 'space' | 'both' | 'channel' | 'group' | 'bot' | 'notice';

export interface FeedEntry {
  /** Index in PEOPLE; the bot comes after them. */
  person: number;
  target: FeedTarget;
  text: string;
  files?: string[];
  /** A vote in a poll is a reaction whose `key` names the option. */
  reactions?: [person: number, emoji: string, key?: string][];
  comments?: [person: number, text: string][];
}

export const BOT = PEOPLE.length;

const SOURDOUGH = `[b]Ржаной на закваске: что я понял за год[/b]
Закваска любит постоянство больше, чем внимание. Кормлю её раз в день, утром, и никогда не забываю про выходные.
Мука важнее рецепта. На цельнозерновой тесто подходит вдвое быстрее, зато и перестаивает незаметно.
Не режьте горячий хлеб! Мякиш доходит ещё часа три, и всё это время он вкуснее запахом, чем на вкус.
Если корка лопнула сбоку, надрез был слишком мелким. Если не лопнула нигде, вы молодец.
Рецепт пришлю каждому, кто спросит, а закваску отдам в хорошие руки.`;

const BRIDGE = `Старый мост открыли в 1911 году, а уже через неделю его пришлось закрыть: на открытие пришло столько людей, что перила погнулись.
Мастер чинил их сам, по ночам, чтобы никто не видел. Одну розетку он поставил вверх ногами, и она до сих пор там.
Третий пролёт, слева, на уровне глаз. Найдёте — пришлите снимок.`;

const CITY_BY_BIKE = `Проехал сегодня весь город по набережным: 42 километра, четыре моста и одна очень недовольная утка.
Самый хороший участок — от лодочной станции до мельницы. Асфальт новый, машин нет, вдоль воды растут липы.
Самый плохой — за вокзалом: плитка, ступени и снова плитка. Лучше объехать по Садовой.
Воду можно набрать у пожарной части, там колонка. Кофе — у паромщика, он открывает окошко в восемь.
Карту дорисую к выходным и положу сюда.`;

const TEN_IMAGES = [
  'zakat',
  'noch',
  'utro',
  'polden',
  'sosny',
  'rassvet',
  'prichal',
  'panorama',
  'noch',
  'panorama',
].map((name) => `${name}.jpg`);

const WORD_WITH_BUTTON = ` BOT1 ${JSON.stringify({
  t: '[b]Наледь[/b] — лёд, который намерзает поверх другого льда, когда вода выходит наружу.',
  ik: [[{ t: 'Все слова', u: 'https://example.com/words' }]],
})}`;

export const FEED_ENTRIES: FeedEntry[] = [
  { person: IGOR, target: 'contacts', text: 'Всю ночь дул ветер. Палатка выдержала, я почти' },
  {
    person: SONYA,
    target: 'channel',
    text: '[b]Читаем вместе[/b]\nВ этом месяце выбираем что-нибудь короткое: впереди длинные вечера, но и дел много.',
  },
  { person: TIMUR, target: 'contacts', text: CITY_BY_BIKE, reactions: [[MARINA, '🔥']] },
  {
    person: MARINA,
    target: 'both',
    text: BRIDGE,
    files: ['utro.jpg'],
    reactions: [
      [IGOR, '❤️'],
      [SONYA, '❤️'],
      [TIMUR, '👍'],
    ],
  },
  {
    person: SONYA,
    target: 'contacts',
    text: 'Кто-нибудь умеет чинить часы с кукушкой? Кукушка поёт, часы нет',
  },
  { person: BOT, target: 'bot', text: '[b]Полынья[/b] — незамёрзшее место на льду реки или озера.' },
  {
    person: IGOR,
    target: 'contacts',
    text: 'Нашёл штатив под скамейкой у реки. Чей?',
    files: ['prichal.jpg'],
  },
  { person: SONYA, target: 'notice', text: 'В субботу клуб собирается на час раньше: в шесть' },
  { person: TIMUR, target: 'contacts', text: 'Бумагу для акварели привезли, хватит всем на год' },
  {
    person: MARINA,
    target: 'contacts',
    text: '',
    files: ['noch.jpg'],
    reactions: [
      [IGOR, '😍'],
      [LENA, '😍'],
    ],
  },
  {
    person: IGOR,
    target: 'contacts',
    text: SOURDOUGH,
    files: ['polden.jpg', 'sosny.jpg', 'zakat.jpg'],
    reactions: [[MARINA, '👏']],
  },
  {
    person: SONYA,
    target: 'channel',
    text: 'Пять книг, которые помещаются в карман пальто. Проверяла на своём пальто, карманы обычные.',
    reactions: [[MARINA, '👍']],
    comments: [
      [MARINA, 'А если карман уже занят яблоком?'],
      [SONYA, 'Тогда сначала яблоко, потом книга'],
    ],
  },
  { person: SONYA, target: 'both', text: 'Чай с чабрецом закончился. Это не просьба, это хроника' },
  { person: TIMUR, target: 'contacts', text: 'На велосипеде новый звонок. Город стал громче' },
  {
    person: MARINA,
    target: 'space',
    text: 'Кадры с четверга разобрала. Лучшие три — ваши, не спорьте',
    files: ['zakat.jpg', 'polden.jpg', 'utro.jpg'],
  },
  {
    person: BOT,
    target: 'bot',
    text: '[b]Околица[/b] — край селения и изгородь вокруг него. «Выйти за околицу» значит уйти из деревни в поле.',
  },
  { person: IGOR, target: 'contacts', text: '', files: ['sosny.jpg', 'polden.jpg', 'prichal.jpg'] },
  { person: SONYA, target: 'group', text: 'Обменяю два детектива на один словарь' },
  {
    person: MARINA,
    target: 'contacts',
    text: 'Если увидите меня на мосту с большой чёрной коробкой, я не шпион, это широкоугольный объектив',
    reactions: [
      [SONYA, '😂'],
      [IGOR, '😂'],
      [TIMUR, '🕵️'],
    ],
  },
  {
    person: TIMUR,
    target: 'contacts',
    text: poll('Что рисуем в воскресенье?', ['Мельницу', 'Лодки', 'Что увидим']),
    reactions: [
      [MARINA, '✅', 'poll:1'],
      [TIMUR, '✅', 'poll:2'],
    ],
  },
  {
    person: IGOR,
    target: 'contacts',
    text: 'Ищу попутчика до базы в пятницу вечером. Место одно, термос мой, музыка ваша',
  },
  {
    person: SONYA,
    target: 'channel',
    text: 'Список книг на месяц готов: [url=https://example.com/books]посмотреть[/url]',
  },
  {
    person: SONYA,
    target: 'contacts',
    text: 'Соседский кот теперь приходит по расписанию. В 7:40, как электричка',
    reactions: [[MARINA, '❤️']],
  },
  {
    person: MARINA,
    target: 'contacts',
    text: 'Панорама с крыши, сшила из девяти кадров',
    files: ['panorama.jpg'],
  },
  {
    person: TIMUR,
    target: 'contacts',
    text: 'Сделал список того, что помещается в велосумку: 14 пунктов, включая вторую велосумку',
    files: ['veshchi.pdf'],
  },
  {
    person: IGOR,
    target: 'contacts',
    text: 'Хлеб удался. Фото нет, хлеба тоже',
    reactions: [[MARINA, '😂']],
  },
  {
    person: SONYA,
    target: 'space',
    text: 'Кто брал у меня «Маленькие мосты», пусть хотя бы расскажет, чем кончилось',
  },
  {
    person: MARINA,
    target: 'group',
    text: 'Словарь есть! Толковый, два тома, весит как велосипед',
    reactions: [[SONYA, '🔥']],
  },
  {
    person: IGOR,
    target: 'contacts',
    text: 'Три закладки на карте, которые я никому не показывал. Теперь показываю',
    files: ['zakat.jpg', 'sosny.jpg', 'noch.jpg'],
    reactions: [[MARINA, '👍']],
  },
  {
    person: TIMUR,
    target: 'contacts',
    text: 'Десять кадров, с которых буду писать этюды. Два самых трудных — дважды',
    files: TEN_IMAGES,
    reactions: [[MARINA, '😍']],
  },
  {
    person: SONYA,
    target: 'both',
    text: poll('Берём на съёмку собаку?', ['Да', 'Конечно'], { isMultipleChoice: true }),
    reactions: [
      [MARINA, '✅', 'poll:0'],
      [MARINA, '✅', 'poll:1'],
      [IGOR, '✅', 'poll:1'],
    ],
  },
  {
    person: MARINA,
    target: 'both',
    text: 'Завтра снимаю туман над рекой, если он не передумает',
    reactions: [
      [SONYA, '👍'],
      [IGOR, '👍'],
      [LENA, '🔥'],
    ],
  },
  { person: BOT, target: 'bot', text: WORD_WITH_BUTTON },
];
