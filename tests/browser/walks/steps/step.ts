import { ALL_TOPICS, type Device } from '../device.ts';
import type { Random } from '../random.ts';
import { NO_TOPIC, type Place, type World } from '../world.ts';

export interface Moment {
  world: World;
  /** The device that the reader is using. */
  device: Device;
  devices: Device[];
  chance: Random;
  /** Logs what is about to happen, for the report of the walk. */
  tell(words: string): void;
}

/**
 * One action of a user. Whether it is possible, and how it is done, depends only on the seed and on earlier
 * steps, never on timing.
 */
export interface Step {
  /** How often it is chosen compared to the others. */
  weight: number;
  isPossible?(moment: Moment): boolean;
  take(moment: Moment): Promise<void>;
}

export const isInChat = ({ device }: Moment) => device.place !== null;

export const isInList = ({ device }: Moment) => device.place === null;

/** Picks one of its topics, or none. */
export const pickTopic = ({ chance }: Moment, { topicIds }: Place) =>
  chance.pick([NO_TOPIC, ...Object.keys(topicIds)]);

/** Requests for messages. */
export const MESSAGES = /\/(messages\?|inbox\/)/;

export const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** The topic to write in if the reader should see it on this device. */
export const topicHere = ({ device }: Moment) => (device.topic === ALL_TOPICS ? NO_TOPIC : device.topic);

/** Sends messages that the reader would see if nothing were in the way. */
export async function writeHere(moment: Moment) {
  const { world, device, chance } = moment;
  await world.write(device.place ?? chance.pick(world.places), 3, { topic: topicHere(moment), chance });
  await pause(500);
}
