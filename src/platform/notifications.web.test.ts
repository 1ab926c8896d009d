import { expect, test, vi } from 'vitest';

const shown: (string | undefined)[] = [];
const Notification = class {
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
};

async function openPage({ inFront }: { inFront: boolean }) {
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible', hasFocus: () => inFront });
  vi.stubGlobal('document', page);
  vi.resetModules();
  return import('./notifications.web');
}

test('only the page in front tells of a message, and hidden pages tell of it in one notification', async () => {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('Notification', Notification);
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

  window.dispatchEvent(new Event('pagehide')); // the next page could not take them away
  expect(shown).toEqual(['m']); // the browser has put one in the place of the other
});
