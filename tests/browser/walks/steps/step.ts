import { ALL_TOPICS, type Device } from '../device.ts';
import type { Random } from '../random.ts';
import { type Chat, NO_TOPIC, type World } from '../world.ts';

export interface StepContext {
  world: World;
  /** The device that the reader is using. */
  device: Device;
  devices: Device[];
  random: Random;
  /** Logs what is about to happen, for the report of the walk. */
  log(text: string): void;
}

/**
 * One action of a user. Whether it is possible, and how it is done, depends only on the seed and on earlier
 * steps, never on timing.
 */
export interface Step {
  /** How often it is chosen compared to the others. */
  weight: number;
  isPossible?(context: StepContext): boolean;
  run(context: StepContext): Promise<void>;
}

export const isInChat = ({ device }: StepContext) => device.chat !== null;

export const isInList = ({ device }: StepContext) => device.chat === null;

/** Picks one of the chat's topics, or none. */
export const pickTopic = ({ random }: StepContext, { topicIds }: Chat) =>
  random.pick([NO_TOPIC, ...Object.keys(topicIds)]);

export const MESSAGE_REQUESTS = /\/(messages\?|inbox\/)/;

export const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Returns the topic to write in so that the device displays the message. */
export const getWritableTopic = ({ device }: StepContext) =>
  device.topic === ALL_TOPICS ? NO_TOPIC : device.topic;

/**
 * Sends messages that the reader would see if nothing were in the way: to the open chat, or to any chat if
 * none is open.
 */
export async function writeToOpenChat(context: StepContext) {
  const { world, device, random } = context;
  await world.write(device.chat ?? random.pick(world.chats), 3, { topic: getWritableTopic(context), random });
  await pause(500);
}
