import { router } from 'expo-router';
import { Keyboard } from 'react-native';
import { perWorld } from '@/core/account-store';
import { type ForwardItem, parseForwardItems } from '@/model/forward-item';
import { randomUuid } from '@/platform/random';

/** An address stays in the history of the browser: messages and the keys of their files wait here instead. */
const waiting = perWorld(() => ({ key: '', items: [] as ForwardItem[] }));

export type ForwardRouteParams = {
  /** Names the messages that wait. */
  waiting?: string;
  /** The messages themselves, as JSON. */
  items?: string;
};

/** Asks for the chats that are to get the messages. */
export function openForward(items: ForwardItem[]) {
  if (items.length === 0) return;
  const key = randomUuid();
  Object.assign(waiting(), { key, items });
  Keyboard.dismiss();
  router.push({ pathname: '/forward', params: { waiting: key } satisfies ForwardRouteParams });
}

export function itemsToForward({ waiting: key, items }: ForwardRouteParams): ForwardItem[] {
  if (items) return parseForwardItems(items);
  return key && key === waiting().key ? waiting().items : [];
}
