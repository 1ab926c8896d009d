import { numbered } from '../visibility-tracker.ts';
import { isGone } from '../world.ts';
import { pickTopic, type Step } from './step.ts';

/** What other users do in the meantime. */
export const OTHERS: Step[] = [
  {
    weight: 5,
    async take(moment) {
      const { world, chance, tell } = moment;
      const place = chance.pick(world.places);
      const count = chance.pick([1, 1, 2, 5, 30]);
      const topic = pickTopic(moment, place);
      tell(`${count} come in the ${place.name}${place.name === 'group' ? `, topic «${topic}»` : ''}`);
      await world.write(place, count, { topic, chance });
    },
  },
  {
    weight: 2,
    async take({ world, chance, tell }) {
      const place = chance.pick(world.places);
      const newest = place.messages.filter((message) => !isGone(message) && !message.isOwn).slice(-20);
      const [message, isDeleted] = [chance.pick(newest), chance.next() < 0.6];
      tell(`${numbered(message.number)} in the ${place.name} is ${isDeleted ? 'deleted' : 'edited'}`);
      await (isDeleted ? world.delete(message) : world.edit(message));
    },
  },
  {
    weight: 1,
    async take({ world, chance, tell }) {
      const place = chance.pick(world.places.filter(({ name }) => !['channel', 'comments'].includes(name)));
      const [count, seconds] = [chance.between(1, 5), chance.between(1, 4)];
      tell(`${count} come in the ${place.name} that are gone after ${seconds} s`);
      await world.writeForSeconds(place, count, seconds);
    },
  },
];
