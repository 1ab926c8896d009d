import type { Chance } from '../chance.ts';
import { ALL_TOPICS, type Device } from '../device.ts';
import { NO_TOPIC, type Place, type World } from '../world.ts';

export interface Moment {
  world: World;
  /** The one that the reader takes in hand. */
  device: Device;
  devices: Device[];
  chance: Chance;
  /** What is about to be done, for whoever reads how a walk went. */
  tell(words: string): void;
}

/**
 * One thing that somebody does. Whether it can be done, and how, comes from the seed and what was done before: never from
 * how fast something came.
 */
export interface Step {
  /** How often it is taken beside the others. */
  weight: number;
  isPossible?(moment: Moment): boolean;
  take(moment: Moment): Promise<void>;
}

export const isInChat = ({ device }: Moment) => device.place !== null;

export const isInList = ({ device }: Moment) => device.place === null;

/** One of its topics, or none of them. */
export const pickTopic = ({ chance }: Moment, { topicIds }: Place) =>
  chance.pick([NO_TOPIC, ...Object.keys(topicIds)]);

/** Requests of messages. */
export const MESSAGES = /\/(messages\?|inbox\/)/;

export const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Where one writes to be read by him there. */
export const topicHere = ({ device }: Moment) => (device.topic === ALL_TOPICS ? NO_TOPIC : device.topic);

/** Something is said where he would see it if nothing were in the way. */
export async function writeHere(moment: Moment) {
  const { world, device, chance } = moment;
  await world.write(device.place ?? chance.pick(world.places), 3, { topic: topicHere(moment), chance });
  await pause(500);
}
