import { expect, test, vi } from 'vitest';

const shown: (string | undefined)[] = [];
class FakeNotification {
  static permission = 'granted';
  onclose?: () => void;
  constructor(
    _title: string,
    readonly options: { tag?: string },
  ) {
    shown.push(options.tag);
  }
  close() {
    shown.splice(shown.indexOf(this.options.tag), 1);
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
  const first = await openPage({ inFront: true });
  await first.showNotification(message);
  expect(shown).toEqual(['m']);

  const second = await openPage({ inFront: false });
  await second.showNotification(message);
  expect(shown).toEqual(['m']);

  window.dispatchEvent(new Event('blur'));
  for (const page of [first, second]) await page.showNotification(message);
  expect(shown).toEqual(['m', 'm', 'm']);

  window.dispatchEvent(new Event('pagehide')); // the next page could not close them
  expect(shown).toEqual(['m']); // the browser has replaced one with the other
});

test('a page in front that displays no messages does not suppress their notifications', async () => {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('Notification', FakeNotification);
  shown.length = 0;
  (await openPage({ inFront: true })).letOtherTabsNotify();
  const page = await openPage({ inFront: false });
  await page.showNotification({ title: 'Анна', body: 'Привет', data: { messageId: 'm' } });
  expect(shown).toEqual(['m']);
});

test('a notification that replaced another one is still found when the browser reports the old one as closed', async () => {
  const created: { onclose?: () => void }[] = [];
  class RecordedNotification extends FakeNotification {
    constructor(title: string, options: { tag?: string }) {
      super(title, options);
      created.push(this);
    }
  }
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('Notification', RecordedNotification);
  const page = await openPage({ inFront: false });
  const data = { callId: 'call' };
  for (const body of ['first', 'second']) await page.showNotification({ title: 'Анна', body, data });
  created[0]!.onclose?.();
  expect(await page.listShownNotifications()).toEqual([{ id: 'call', data }]);
  created[1]!.onclose?.();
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

  const next = await openPage({ inFront: true });
  expect(await next.listShownNotifications()).toEqual([{ id: 'm', data }]);
  const interactions: unknown[] = [];
  next.onNotificationInteraction((interaction) => interactions.push(interaction));
  serviceWorker.dispatchEvent(new MessageEvent('message', { data: { pressed: { id: 'm', data } } }));
  expect(interactions).toMatchObject([{ notificationId: 'm', data }]);
  await next.dismissNotification('m');
  expect(await next.listShownNotifications()).toEqual([]);
});
