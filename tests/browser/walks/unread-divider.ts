import { ALL_TOPICS, type Device, KNOWN_MS, PAGE, SEARCHED, until } from './device.ts';
import { isCounted, type Message, type Place } from './world.ts';

/**
 * Time for the divider to appear: on a busy machine, the chat may have to load many pages of messages first.
 */
const REST_MS = 15_000;

const isGlimpsed = (devices: Device[], { number }: Message) =>
  devices.some(({ glimpsed }) => glimpsed.has(number));

/** Returns the messages that the reader cannot have seen. */
export const unreadIn = (place: Place, devices: Device[]): Message[] =>
  place.messages
    .slice(-SEARCHED)
    .filter(
      (message) =>
        message.sequence > place.mark &&
        Date.now() - message.writtenAt > KNOWN_MS &&
        !isGlimpsed(devices, message),
    );

/**
 * Checks a chat that was opened from the list with these unread messages: the divider «Непрочитанные
 * сообщения» has to be above the first of them. It may be further up if the other device has read messages
 * while this one was offline, but never above what was read when everything was last at rest.
 */
export async function checkUnreadDivider(device: Device, devices: Device[], unread: Message[]) {
  const others = devices.filter((other) => other !== device);
  const place = device.place!;
  // The first unread message of one topic is known only once those of all others have loaded.
  const areAllLoaded = place.messages.filter(({ sequence }) => sequence > place.mark).length < PAGE;
  let fault = '';
  const isRight = async () => {
    await device.blink(); // updates which topic is displayed
    const first = device.messages.find(
      (message) => isCounted(message) && unread.includes(message) && !isGlimpsed(others, message),
    );
    if (!first || !(areAllLoaded || device.topic === ALL_TOPICS)) return true;
    const marked = await device.belowRule();
    fault = `the rule of the unread stands ${marked ? `above №${marked.number}` : 'nowhere in view'} in place of №${first.number}`;
    return marked !== undefined && marked.sequence > place.mark && marked.sequence <= first.sequence;
  };
  if (!(await until(isRight, REST_MS))) throw new Error(fault);
}
