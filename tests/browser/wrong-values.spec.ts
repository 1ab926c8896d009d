import { expect, type Page } from '@playwright/test';
import { newPerson, say, sendEvent } from './control.ts';
import { chatRow, composer, countUnread, newFriends, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

/**
 * Invalid values by field name, for every response of the server except where the field belongs to the
 * signed-in user.
 */
const INVALID_RESPONSES: Record<string, unknown> = {
  displayName: 7,
  lastReadSeq: 'abc',
  systemNoticePayload: { type: 'SPACE_ANNOUNCEMENT', message: {}, authorDisplayName: {} },
  pinnedMessages: [{ messageId: 'm', previewText: {} }],
  memberCount: 'many',
  mutedUntil: {},
  reactions: [{ userId: 'u', emoji: {} }],
};

async function mockInvalidResponses(page: Page, baseURL: string | undefined) {
  const apiPort = String(Number(new URL(baseURL ?? '').port) + 1);
  const isAnswer = ({ port, pathname }: URL) => port === apiPort && !/^\/(auth|ws)\//.test(pathname);
  await page.route(isAnswer, async (route) => {
    const response = await route.fetch();
    const text = await response.text();
    const body = text && JSON.stringify(JSON.parse(text, (name, value) => INVALID_RESPONSES[name] ?? value));
    await route.fulfill({ response, body });
  });
}

const failures = (page: Page) => page.getByText(/^Не удалось показать/);

test('invalid values from the server only hide names: the page and its next start still work', async ({
  page,
  baseURL,
}) => {
  const { igor, marina } = await newFriends(baseURL);
  await mockInvalidResponses(page, baseURL);
  await signIn(page, igor.email, igor.password);
  const readChat = async () => {
    await page.getByRole('button', { name: new RegExp(marina.username) }).click();
    await expect(page.getByRole('log').getByText('Привет!')).toBeVisible();
    await expect(composer(page)).toBeVisible();
    await expect(failures(page)).toHaveCount(0);
  };
  await readChat();
  await page.goto('/chats');
  await readChat();
  await page.unrouteAll({ behavior: 'ignoreErrors' });
});

test('events with invalid values change nothing', async ({ page, baseURL }) => {
  const { igor, marina } = await newFriends(baseURL);
  await signIn(page, igor.email, igor.password);
  await page.getByRole('button', { name: /Марина Ветрова/ }).click();
  await expect(composer(page)).toBeVisible();
  const conversationId = new URL(page.url()).pathname.split('/').at(-1);
  const message = { id: 'm', conversationId, clientMessageId: 'c', createdAt: '2030-01-01T00:00:00Z' };
  const events: [string, object][] = [
    ['message.ack', { conversationId, userId: 'u', state: 'READ', sequence: 'abc', readAt: {} }],
    ['message.new', { conversationId, message: { ...message, sequence: 'abc' } }],
    ['message.new', { conversationId, message: 'Привет' }],
    ['conversation.pin_changed', { conversationId, pinnedMessages: [{ messageId: {}, previewText: {} }] }],
    ['presence.snapshot', { onlineUserIds: {} }],
    ['presence.offline', { userId: 'u', lastSeenAt: {} }],
    ['typing.update', { conversationId, userId: {}, isTyping: {} }],
  ];
  for (const [name, payload] of events) await sendEvent(baseURL, igor.username, name, payload);
  await say(baseURL, marina.username, igor.username, ['Всё на месте']);
  await expect(page.getByRole('log').getByText('Всё на месте')).toBeVisible();
  await expect(failures(page)).toHaveCount(0);
  await page.reload();
  await expect(page.getByRole('log').getByText('Всё на месте')).toBeVisible();
});

/** Returns the longest time without a frame while `act` runs, in milliseconds. */
async function longestPause(page: Page, act: () => Promise<void>): Promise<number> {
  await page.evaluate(() => {
    const pauses = { longest: 0, last: performance.now() };
    const frame = () => {
      const now = performance.now();
      pauses.longest = Math.max(pauses.longest, now - pauses.last);
      pauses.last = now;
      requestAnimationFrame(frame);
    };
    requestAnimationFrame(frame);
    Object.assign(window, { watch: pauses });
  });
  await act();
  return page.evaluate(() => (window as unknown as { watch: { longest: number } }).watch.longest);
}

test('a long text does not block the app', async ({ browser, baseURL }) => {
  const { igor, marina } = await newFriends(baseURL);
  const vera = await newPerson(baseURL, { displayName: 'Вера Грач' });
  await say(baseURL, vera.username, igor.username, ['Добрый день']);
  const page = await openWindow(browser, WIDE);
  await signIn(page, igor.email, igor.password);
  const findChat = (name: RegExp) => page.getByRole('button', { name });
  const log = page.getByRole('log');
  await findChat(/Вера Грач/).click();

  await say(baseURL, marina.username, igor.username, ['long '.repeat(120_000)]);
  await say(baseURL, vera.username, igor.username, ['Коротко']);
  await expect(log.getByText('Коротко')).toBeVisible();

  await say(baseURL, marina.username, igor.username, ['[b]да[/b] '.repeat(12_000)]);
  const pause = await longestPause(page, async () => {
    await findChat(/Марина Ветрова/).click();
    await expect(log.getByText('да да да').first()).toBeVisible();
    await findChat(/Вера Грач/).click();
    await expect(log.getByText('Коротко')).toBeVisible();
  });
  expect(pause).toBeLessThan(2000);
});

/**
 * Returns the CPU time that the page itself used during `act`, in seconds: other load on the machine does not
 * count.
 */
async function measureWork(page: Page, act: () => Promise<void>): Promise<number> {
  const engine = await page.context().newCDPSession(page);
  await engine.send('Performance.enable');
  const measure = async () => {
    const { metrics } = await engine.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'ThreadTime')!.value;
  };
  const before = await measure();
  await act();
  return (await measure()) - before;
}

const file = { attachmentId: 'f', keyB64: 'a2V5', name: 'file', mime: '', size: 20, plainSize: 10 };
const photo = { ...file, kind: 'image', width: -1, height: 1e9 };
const voice = { ...file, kind: 'audio', waveform: Array(50_000).fill(1) };
/**
 * Not longer, because every test runs in a private window, which writes to its database slowly: four times as
 * much can take it 20 s.
 */
const long = 'я'.repeat(100_000);
const button = { t: 'Да', d: 'yes' };
const HOSTILE_MESSAGES: [kind: string, tag: string, content: object][] = [
  ['голоса', 'ATT1', { c: '', a: [voice] }],
  [
    'файлов',
    'ATT1',
    { c: '', a: Array.from({ length: 5000 }, (_, id) => ({ ...file, attachmentId: `f${id}` })) },
  ],
  ['имени файла', 'ATT1', { c: '', a: [{ ...file, name: long }] }],
  ['вопроса', 'POLL1', { q: long, o: [{ t: 'Туда' }] }],
  ['фамилии', 'CONTACT1', { n: long, p: ['1'] }],
  ['адреса', 'LOC1', { la: 55, lo: 37, a: long }],
  ['опроса', 'POLL1', { q: 'Куда?', o: Array(30_000).fill({ t: 'Туда' }) }],
  ['визитки', 'CONTACT1', { n: 'Анна', p: Array.from({ length: 30_000 }, String) }],
  ['рядов кнопок', 'BOT1', { t: 'Выбирайте', ik: Array(10_000).fill([button]) }],
  ['ряда кнопок', 'BOT1', { t: 'Выбирайте', ik: [Array(10_000).fill(button)] }],
  ['фото', 'ATT1', { c: '', a: [photo] }],
  ['стикера', 'STICKER1', { i: 'gifs:1', u: 'https://media.gifs.example/a', w: 1e-320, h: 1e-320 }],
];

test('no message can empty a chat or block it', async ({ browser, baseURL }) => {
  const igor = await newPerson(baseURL, { displayName: 'Игорь Соколов' });
  const marina = await newPerson(baseURL, { displayName: 'Марина Ветрова' });
  const letters = Array.from({ length: 60 }, (_, index) => `Письмо ${index}`);
  await say(baseURL, igor.username, marina.username, letters);
  const page = await openWindow(browser, WIDE);
  await signIn(page, igor.email, igor.password);
  await page.getByRole('button', { name: /Марина Ветрова/ }).click();
  const log = page.getByRole('log');
  await expect(log.getByText('Письмо 59')).toBeInViewport();
  const chat = chatRow(page, marina.displayName);
  const measureMessage = async (text: string, kind: string) => {
    const work = await measureWork(page, async () => {
      await say(baseURL, marina.username, igor.username, [text, `После ${kind}`]);
      await expect(log.getByText(`После ${kind}`)).toBeInViewport({ timeout: 60_000 }); // the database may be busy
    });
    // The list goes back to messages that others push out of view before they were seen.
    await expect.poll(() => countUnread(baseURL, igor.username, chat)).toBe(0);
    return work;
  };
  const baseline = await measureMessage(long, 'текста');
  for (const [kind, tag, content] of HOSTILE_MESSAGES) {
    const text = ` ${tag} ${JSON.stringify(content)}`;
    let measure = await measureMessage(text, kind);
    // On a busy machine a harmless message is slow now and then, but not twice.
    if (measure > 3 * baseline) measure = await measureMessage(text, `${kind} снова`);
    expect(measure, kind).toBeLessThan(3 * baseline);
  }
  await expect(failures(page)).toHaveCount(0);
});
