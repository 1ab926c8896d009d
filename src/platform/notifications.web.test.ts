import { expect, test, vi } from 'vitest';

const shownTags: (string | undefined)[] = [];
class FakeNotification {
  static permission = 'granted';
  onclose?: () => void;
  constructor(
    _title: string,
    readonly options: { tag?: string },
  ) {
    shownTags.push(options.tag);
  }
  close() {
    shownTags.splice(shownTags.indexOf(this.options.tag), 1);
    this.onclose?.();
  }
}

async function openPage({ inFront }: { inFront: boolean }) {
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible', hasFocus: () => inFront });
  vi.stubGlobal('document', page);
  vi.resetModules();
  return import('./notifications.web');
}

test('only the page in front notifies of a message, and hidden pages share one notification', async () => {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('Notification', FakeNotification);
  const message = { title: 'Анна', body: 'Привет', data: { conversationId: 'c', messageId: 'm' } };
  const firstPage = await openPage({ inFront: true });
  await firstPage.showNotification(message);
  expect(shownTags).toEqual(['m']);

  const secondPage = await openPage({ inFront: false });
  await secondPage.showNotification(message);
  expect(shownTags).toEqual(['m']);

  window.dispatchEvent(new Event('blur'));
  for (const page of [firstPage, secondPage]) await page.showNotification(message);
  expect(shownTags).toEqual(['m', 'm', 'm']); // browsers display only the last notification with the same tag

  window.dispatchEvent(new Event('pagehide')); // the next page could not close them
  expect(shownTags).toEqual(['m']); // the first one, which the browser has already replaced
});

test('a page in front that displays no messages does not suppress their notifications', async () => {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('Notification', FakeNotification);
  shownTags.length = 0;
  (await openPage({ inFront: true })).letOtherTabsNotify();
  const page = await openPage({ inFront: false });
  await page.showNotification({ title: 'Анна', body: 'Привет', data: { messageId: 'm' } });
  expect(shownTags).toEqual(['m']);
});

test('a notification that replaced another one is still found when the browser reports the old one as closed', async () => {
  const createdNotifications: { onclose?: () => void }[] = [];
  class RecordedNotification extends FakeNotification {
    constructor(title: string, options: { tag?: string }) {
      super(title, options);
      createdNotifications.push(this);
    }
  }
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('Notification', RecordedNotification);
  const page = await openPage({ inFront: false });
  const data = { callId: 'call' };
  for (const body of ['first', 'second']) await page.showNotification({ title: 'Анна', body, data });
  createdNotifications[0]!.onclose?.();
  expect(await page.listShownNotifications()).toEqual([{ id: 'call', data }]);
  createdNotifications[1]!.onclose?.();
  expect(await page.listShownNotifications()).toEqual([]);
});

test('notifications that only a service worker may show are found and closed by the next page', async () => {
  const workerNotifications = new Map<string, object>();
  const registration = {
    showNotification: async (_title: string, { tag, data }: { tag: string; data: object }) =>
      void workerNotifications.set(tag, data),
    getNotifications: async ({ tag: requestedTag }: { tag?: string } = {}) =>
      [...workerNotifications]
        .filter(([tag]) => !requestedTag || tag === requestedTag)
        .map(([tag, data]) => ({ tag, data, close: () => workerNotifications.delete(tag) })),
  };
  const serviceWorker = Object.assign(new EventTarget(), { getRegistration: async () => registration });
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('navigator', { serviceWorker });
  class RefusedNotification {
    static permission = 'granted';
    constructor() {
      throw new TypeError('Illegal constructor');
    }
  }
  vi.stubGlobal('Notification', RefusedNotification);
  const data = { conversationId: 'c', messageId: 'm' };
  await (await openPage({ inFront: false })).showNotification({ title: 'Анна', body: 'Привет', data });

  const nextPage = await openPage({ inFront: true });
  expect(await nextPage.listShownNotifications()).toEqual([{ id: 'm', data }]);
  const interactions: unknown[] = [];
  nextPage.onNotificationInteraction((interaction) => interactions.push(interaction));
  serviceWorker.dispatchEvent(new MessageEvent('message', { data: { pressed: { id: 'm', data } } }));
  expect(interactions).toMatchObject([{ notificationId: 'm', data }]);
  await nextPage.dismissNotification('m');
  expect(await nextPage.listShownNotifications()).toEqual([]);
});
