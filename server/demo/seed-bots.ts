/** The demo bots. What they say is defined in bots/. */
import { isUsernameFree, setAvatar } from '../core/accounts.ts';
import type { DemoTools } from './demo-actions.ts';
import type { PersonOptions } from './demo-people.ts';
import { generateAvatar } from './generate-avatar.ts';

const BOTS: PersonOptions[] = [
  { username: 'word_of_day_bot', displayName: 'Слово дня', bio: 'Одно редкое слово каждое утро', bot: {} },
  {
    username: 'door_keeper_bot',
    displayName: 'Вахтёр',
    bio: 'Напоминает правила, когда о них спрашивают',
    bot: {
      group: ['invite_users', 'pin_messages'],
      channel: ['invite_users', 'pin_messages'],
      space: ['manage_members'],
    },
  },
  { username: 'yard_weather_bot', displayName: 'Погода во дворе', bio: 'Брать ли зонт?', bot: {} },
  { username: 'echo_demo_bot', displayName: 'Эхо', bio: 'Повторяет всё и показывает кнопки', bot: {} },
  {
    username: 'secretary_demo_bot',
    displayName: 'Секретарь',
    bio: 'Отвечает в чатах, пока вы заняты',
    bot: {},
  },
];

/** Creates the missing bots. */
export async function seedBots({ core, people }: DemoTools) {
  for (const [index, bot] of BOTS.entries()) {
    if (!isUsernameFree(core, bot.username!)) continue;
    const { userId } = await people.create(bot);
    setAvatar(core, userId, generateAvatar(40 + index, 256), generateAvatar(40 + index, 400));
  }
}
