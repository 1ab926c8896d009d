import type { BotProgram, Buttons } from './program.ts';

const EVERY_BUTTON: Buttons = {
  ik: [
    [
      { t: 'Подсказка', d: 'toast' },
      { t: 'Окно', d: 'alert' },
    ],
    [
      { t: 'Приложение', w: 'main' },
      { t: 'Чужая страница', w: 'foreign' },
    ],
    [
      { t: 'В чат', c: 1, x: 'Это мне сказало «Эхо»' },
      { t: 'В ленту', f: 1, x: 'Это мне сказало «Эхо»', m: 1 },
    ],
    [{ t: 'Ссылка', u: 'https://example.com/' }],
  ],
};

const KEYBOARD: Buttons = {
  rk: {
    k: [
      ['Ау!', '/draft'],
      [
        { t: 'Мой контакт', rc: 1 },
        { t: 'Выбрать контакт', pc: 1 },
      ],
      [{ t: 'Приложение', w: 'main' }, '/hide'],
    ],
    r: true,
    p: 'Крикните что-нибудь',
  },
};

const STORY =
  'Однажды в горах жило эхо. Оно повторяло всё, что слышало: песни, споры, имена потерявшихся собак. ' +
  'Со временем эхо научилось ждать, пока человек договорит, а потом начало отвечать своими словами. ' +
  'Так появились первые боты.';

/** Replies to every message and shows every kind of button. */
export const echo: BotProgram = {
  info: {
    commands: [
      { command: 'start', description: 'Показать клавиатуру', scopes: ['private'] },
      { command: 'draft', description: 'Написать рассказ на глазах' },
      { command: 'once', description: 'Клавиатура на одно нажатие', scopes: ['private'] },
      { command: 'hide', description: 'Убрать клавиатуру', scopes: ['private'] },
    ],
    menuButton: { type: 'web_app', text: 'Меню' },
    mainApp: {},
    inline: { placeholder: 'Что повторить?' },
    threadsEnabled: true,
    privacyPolicyUrl: 'https://example.com/privacy',
  },
  apps: {
    main: { origin: 'api', mode: 'expanded' },
    menu: { origin: 'api', mode: 'compact' },
    foreign: { origin: 'third-party', mode: 'expanded' },
  },

  onMessage(text, replies) {
    if (text.startsWith('/start')) return replies.send('Ау! Я повторяю всё, что слышу.', KEYBOARD);
    if (text.startsWith('/draft')) return replies.stream(STORY);
    if (text.startsWith('/once')) return replies.send('Да или нет?', { rk: { k: [['Да', 'Нет']], o: true } });
    if (text.startsWith('/hide')) return replies.send('Клавиатура убрана. Вернуть: /start', { rm: true });
    // Messages with files or cards start with a space.
    return replies.send(text.startsWith(' ') ? 'Получено, но такое я не повторю' : text, EVERY_BUTTON);
  },

  onButtonTap: (data) =>
    data === 'alert' ? { text: 'Окно закрывается кнопкой', show_alert: true } : { text: 'Нажатие дошло' },

  getInlineResults(query) {
    const text = query.trim() || 'Ау!';
    return [
      { id: 'same', title: text, description: 'Как есть', text },
      { id: 'loud', title: text.toUpperCase(), description: 'Громко', text: text.toUpperCase() },
      { id: 'far', title: `${text}… ${text}…`, description: 'В горах', text: `${text}… ${text}… ${text}…` },
    ];
  },

  onAppData: (data, replies) => replies.send(`Приложение прислало: ${data}`),
};
