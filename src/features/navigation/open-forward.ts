import { router } from 'expo-router';
import { Keyboard } from 'react-native';
import { perAccountAndMode } from '@/core/account-store';
import { type ForwardItem, parseForwardItems } from '@/model/forward-item';
import { randomUuid } from '@/platform/random';

/** URLs stay in the browser history, so messages and the keys of their files are kept here instead. */
const pendingForward = perAccountAndMode(() => ({ key: '', items: [] as ForwardItem[] }));

export type ForwardRouteParams = {
  /** Key of the waiting messages. */
  waiting?: string;
  /** The messages themselves, as JSON. */
  items?: string;
};

/** Opens the screen for selecting the chats to forward to. */
export function openForward(items: ForwardItem[]) {
  if (items.length === 0) return;
  const key = randomUuid();
  Object.assign(pendingForward(), { key, items });
  Keyboard.dismiss();
  router.push({ pathname: '/forward', params: { waiting: key } satisfies ForwardRouteParams });
}

export function getForwardItems({ waiting: key, items }: ForwardRouteParams): ForwardItem[] {
  if (items) return parseForwardItems(items);
  return key && key === pendingForward().key ? pendingForward().items : [];
}
