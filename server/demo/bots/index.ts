/** The demo bots by username. */
import { echo } from './echo.ts';
import type { BotProgram } from './program.ts';

const WORDS = [
  '[b]Зга[/b] — тропа, дорога. Поэтому в темноте её и не видно.',
  '[b]Окоём[/b] — всё, что можно окинуть взглядом; горизонт.',
  '[b]Морока[/b] — мрак, туман, а потом уже и путаница.',
  '[b]Лепота[/b] — красота, какой не нужны украшения.',
];

let wordCount = 0;

/** Can be mentioned in chats it is not a member of. */
const wordOfDay: BotProgram = {
  info: {
    guestEnabled: true,
    mainApp: {},
    menuButton: { type: 'web_app', text: 'Словарь' },
    commands: [{ command: 'word', description: 'Ещё одно слово' }],
  },
  apps: { main: { origin: 'api', mode: 'compact' }, menu: { origin: 'api', mode: 'expanded' } },
  onMessage: (_text, replies) => replies.send(WORDS[wordCount++ % WORDS.length]!),
};

const SKY = {
  light: { header: '#BFE3F5', bg: '#EAF6FC', icon: 'M256 96a160 160 0 1 0 0 320a160 160 0 1 0 0-320z' },
  dark: { header: '#12303F', bg: '#0B1F2A', icon: 'M320 96a160 160 0 1 0 96 256a176 176 0 0 1-96-256z' },
  navBarAlways: false,
};

const weather: BotProgram = {
  info: {
    mainApp: {},
    menuButton: { type: 'web_app', text: 'Карта' },
    threadsEnabled: true,
    threadsSidebarMode: true,
  },
  apps: {
    main: { origin: 'api', mode: 'expanded', launchScreen: SKY, offlineCache: true },
    menu: { origin: 'third-party', mode: 'fullscreen', launchScreen: SKY },
  },
  onMessage: (text, replies) => {
    replies.send(
      text.length % 2 === 0 ? 'Во дворе сухо, зонт не нужен ☀️' : 'Набегают тучи, возьмите зонт ☔',
    );
  },
};

/** Reads every message in its groups, and replies when someone starts it or asks for the rules. */
const doorKeeper: BotProgram = {
  info: { readsAllGroupMessages: true },
  onMessage: (text, replies) => {
    if (/^\/start|правил/i.test(text))
      replies.send('Правила просты: здороваемся, не шумим после десяти, закрываем дверь.');
  },
};

const secretary: BotProgram = {
  info: { mainApp: {} },
  apps: { main: { origin: 'third-party', mode: 'expanded' } },
  onMessage: (_text, replies) => {
    replies.send(
      'Я отвечаю вместо вас, когда вы заняты. Выберите чаты в настройках, в разделе «Ассистенты».',
    );
  },
  replyForUser: (text) =>
    text.trim().endsWith('?')
      ? 'Хороший вопрос! Отвечу, как только освобожусь.'
      : 'Сообщение вижу, но сейчас не у телефона. Напишу позже!',
};

export const BOT_PROGRAMS = new Map<string, BotProgram>([
  ['door_keeper_bot', doorKeeper],
  ['echo_demo_bot', echo],
  ['secretary_demo_bot', secretary],
  ['word_of_day_bot', wordOfDay],
  ['yard_weather_bot', weather],
]);
