/** Bots that can be found, added and led, and say nothing yet. */
import { setAvatar } from '../core/accounts.ts';
import type { DemoTools } from './cast.ts';
import type { PersonWishes } from './demo-people.ts';
import { drawPicture } from './pictures.ts';

const BOTS: PersonWishes[] = [
  { username: 'word_of_day_bot', displayName: 'Слово дня', bio: 'Одно редкое слово каждое утро', bot: {} },
  {
    username: 'door_keeper_bot',
    displayName: 'Вахтёр',
    bio: 'Встречает новых участников и закрепляет правила',
    bot: {
      group: ['invite_users', 'pin_messages'],
      channel: ['invite_users', 'pin_messages'],
      space: ['manage_members'],
    },
  },
  { username: 'yard_weather_bot', displayName: 'Погода во дворе', bio: 'Брать ли зонт?', bot: {} },
];

export async function fillBots({ core, people }: DemoTools) {
  for (const [index, bot] of BOTS.entries()) {
    if (people.find(bot.username!)) continue;
    const { userId } = await people.create(bot);
    setAvatar(core, userId, drawPicture(40 + index, 96), drawPicture(40 + index, 400));
  }
}
