import { formatNumber } from '../visibility-tracker.ts';
import { isExpired } from '../world.ts';
import { pickTopic, type Step } from './step.ts';

/** What other users do in the meantime. */
export const OTHER_USERS: Step[] = [
  {
    weight: 5,
    async run(context) {
      const { world, random, log } = context;
      const chat = random.pick(world.chats);
      const count = random.pick([1, 1, 2, 5, 30]);
      const topic = pickTopic(context, chat);
      log(`${count} messages arrive in the ${chat.name}${chat.name === 'group' ? `, topic «${topic}»` : ''}`);
      await world.write(chat, count, { topic, random });
    },
  },
  {
    weight: 2,
    async run({ world, random, log }) {
      const chat = random.pick(world.chats);
      const newestMessages = chat.messages
        .filter((message) => !isExpired(message) && !message.isOwn)
        .slice(-20);
      const message = random.pick(newestMessages);
      const isDeleted = random.next() < 0.6;
      log(`${formatNumber(message.number)} in the ${chat.name} is ${isDeleted ? 'deleted' : 'edited'}`);
      await (isDeleted ? world.delete(message) : world.edit(message));
    },
  },
  {
    weight: 1,
    async run({ world, random, log }) {
      const chat = random.pick(world.chats.filter(({ name }) => !['channel', 'comments'].includes(name)));
      const count = random.between(1, 5);
      const seconds = random.between(1, 4);
      log(`${count} messages arrive in the ${chat.name} that are deleted after ${seconds} s`);
      await world.writeExpiring(chat, count, seconds);
    },
  },
];
