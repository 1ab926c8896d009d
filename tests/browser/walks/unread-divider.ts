import {
  ALL_TOPICS,
  DELIVERY_MS,
  type Device,
  PAGE_SIZE,
  SEARCHED_MESSAGES,
  waitUntil,
  wasInView,
} from './device.ts';
import { type Chat, canBeUnread, type Message } from './world.ts';

/** On a busy machine, the chat may have to load many pages of messages before the divider appears. */
const DIVIDER_TIMEOUT_MS = 15_000;

/** Returns the messages that the reader cannot have seen. */
export const findUnread = (chat: Chat, devices: Device[]): Message[] =>
  chat.messages
    .slice(-SEARCHED_MESSAGES)
    .filter(
      (message) =>
        message.sequence > chat.lastReadSequence &&
        Date.now() - message.sentAt > DELIVERY_MS &&
        !wasInView(devices, message),
    );

/**
 * Checks a chat that was opened from the list with these unread messages: the divider «Непрочитанные
 * сообщения» has to be above the first of them. It may be further up if the other device has read messages
 * while this one was offline, but never above those that were read at the last check of the server.
 */
export async function checkUnreadDivider(device: Device, devices: Device[], unread: Message[]) {
  const otherDevices = devices.filter((other) => other !== device);
  const chat = device.chat!;
  // The first unread message of one topic is known only once those of all others have loaded.
  const areAllLoaded =
    chat.messages.filter(({ sequence }) => sequence > chat.lastReadSequence).length < PAGE_SIZE;
  let fault = '';
  const isDividerCorrect = async () => {
    await device.waitForRender(); // updates which topic is displayed
    const firstUnread = device.messages.find(
      (message) => canBeUnread(message) && unread.includes(message) && !wasInView(otherDevices, message),
    );
    const isFirstUnreadKnown = areAllLoaded || device.topic === ALL_TOPICS;
    if (!firstUnread || !isFirstUnreadKnown) return true;
    const belowDivider = await device.findMessageBelowDivider();
    fault = `the unread divider is ${belowDivider ? `above №${belowDivider.number}` : 'not in view'} instead of above №${firstUnread.number}`;
    return (
      belowDivider !== undefined &&
      belowDivider.sequence > chat.lastReadSequence &&
      belowDivider.sequence <= firstUnread.sequence
    );
  };
  if (!(await waitUntil(isDividerCorrect, DIVIDER_TIMEOUT_MS))) throw new Error(fault);
}
