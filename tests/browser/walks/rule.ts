import { ALL_TOPICS, type Device, KNOWN_MS, PAGE, SEARCHED, until } from './device.ts';
import { isCounted, type Message, type Place } from './world.ts';

/** On a busy machine many pages are loaded before it. */
const REST_MS = 15_000;

const isGlimpsed = (devices: Device[], { number }: Message) =>
  devices.some(({ glimpsed }) => glimpsed.has(number));

/** Those that he cannot have seen. */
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
 * He has opened a chat from the list in which these were unread: the rule «Непрочитанные сообщения» must stand above the
 * first of them. It may stand further up where the other device has read while this one had no line, but never above what was
 * read when all was last at rest.
 */
export async function holdRule(device: Device, devices: Device[], unread: Message[]) {
  const others = devices.filter((other) => other !== device);
  const place = device.place!;
  // Where the unread messages of one topic begin is known only once those of all others are loaded.
  const areAllLoaded = place.messages.filter(({ sequence }) => sequence > place.mark).length < PAGE;
  let fault = '';
  const isRight = async () => {
    await device.blink(); // tells which topic is on show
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
