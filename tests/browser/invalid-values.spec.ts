import { expect, type Page } from '@playwright/test';
import { createUser, sendEvent, sendMessagesAs } from './control.ts';
import { chatRow, composer, countUnread, createFriends, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

/** Invalid values that replace these fields in every response, except in those to sign-in requests. */
const INVALID_FIELDS: Record<string, unknown> = {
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
  const isApiUrl = ({ port, pathname }: URL) => port === apiPort && !/^\/(auth|ws)\//.test(pathname);
  await page.route(isApiUrl, async (route) => {
    const response = await route.fetch();
    const text = await response.text();
    const body = text && JSON.stringify(JSON.parse(text, (name, value) => INVALID_FIELDS[name] ?? value));
    await route.fulfill({ response, body });
  });
}

const findErrorMessages = (page: Page) => page.getByText(/^Не удалось показать/);

test('invalid values in responses only hide names: a chat still opens, also after a reload', async ({
  page,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  await mockInvalidResponses(page, baseURL);
  await signIn(page, igor.email, igor.password);
  const openChat = async () => {
    await page.getByRole('button', { name: new RegExp(marina.username) }).click();
    await expect(page.getByRole('log').getByText('Привет!')).toBeVisible();
    await expect(composer(page)).toBeVisible();
    await expect(findErrorMessages(page)).toHaveCount(0);
  };
  await openChat();
  await page.goto('/chats');
  await openChat();
  await page.unrouteAll({ behavior: 'ignoreErrors' });
});

test('events with invalid values change nothing', async ({ page, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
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
  await sendMessagesAs(baseURL, marina.username, igor.username, ['Всё на месте']);
  await expect(page.getByRole('log').getByText('Всё на месте')).toBeVisible();
  await expect(findErrorMessages(page)).toHaveCount(0);
  await page.reload();
  await expect(page.getByRole('log').getByText('Всё на месте')).toBeVisible();
});

/** Returns the longest time without a frame while `action` runs, in milliseconds. */
async function measureLongestPause(page: Page, action: () => Promise<void>): Promise<number> {
  await page.evaluate(() => {
    const framePauses = { longest: 0, last: performance.now() };
    const onFrame = () => {
      const now = performance.now();
      framePauses.longest = Math.max(framePauses.longest, now - framePauses.last);
      framePauses.last = now;
      requestAnimationFrame(onFrame);
    };
    requestAnimationFrame(onFrame);
    Object.assign(window, { framePauses });
  });
  await action();
  return page.evaluate(() => (window as unknown as { framePauses: { longest: number } }).framePauses.longest);
}

test('a long text does not block the app', async ({ browser, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  const vera = await createUser(baseURL, { displayName: 'Вера Грач' });
  await sendMessagesAs(baseURL, vera.username, igor.username, ['Добрый день']);
  const page = await openWindow(browser, WIDE);
  await signIn(page, igor.email, igor.password);
  const findChat = (name: RegExp) => page.getByRole('button', { name });
  const timeline = page.getByRole('log');
  await findChat(/Вера Грач/).click();

  await sendMessagesAs(baseURL, marina.username, igor.username, ['long '.repeat(120_000)]);
  await sendMessagesAs(baseURL, vera.username, igor.username, ['Коротко']);
  await expect(timeline.getByText('Коротко')).toBeVisible();

  await sendMessagesAs(baseURL, marina.username, igor.username, ['[b]да[/b] '.repeat(12_000)]);
  const pause = await measureLongestPause(page, async () => {
    await findChat(/Марина Ветрова/).click();
    await expect(timeline.getByText('да да да').first()).toBeVisible();
    await findChat(/Вера Грач/).click();
    await expect(timeline.getByText('Коротко')).toBeVisible();
  });
  expect(pause).toBeLessThan(2000);
});

/**
 * Returns the CPU time that the page itself used during `action`, in seconds: other load on the machine does
 * not count.
 */
async function measureCpuTime(page: Page, action: () => Promise<void>): Promise<number> {
  const cdpSession = await page.context().newCDPSession(page);
  await cdpSession.send('Performance.enable');
  const readCpuTime = async () => {
    const { metrics } = await cdpSession.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'ThreadTime')!.value;
  };
  const initialCpuTime = await readCpuTime();
  await action();
  return (await readCpuTime()) - initialCpuTime;
}

const file = { attachmentId: 'f', keyB64: 'a2V5', name: 'file', mime: '', size: 20, plainSize: 10 };
const photo = { ...file, kind: 'image', width: -1, height: 1e9 };
const voice = { ...file, kind: 'audio', waveform: Array(50_000).fill(1) };
/**
 * Not longer, because tests run in private windows, whose database writes slowly: a text four times as long
 * can take 20 s.
 */
const longText = 'я'.repeat(100_000);
const button = { t: 'Да', d: 'yes' };
/** `kind` names the content in the genitive case: it completes the text of the next message, «После …». */
const HOSTILE_MESSAGES: [kind: string, tag: string, content: object][] = [
  ['голоса', 'ATT1', { c: '', a: [voice] }],
  [
    'файлов',
    'ATT1',
    { c: '', a: Array.from({ length: 5000 }, (_, id) => ({ ...file, attachmentId: `f${id}` })) },
  ],
  ['имени файла', 'ATT1', { c: '', a: [{ ...file, name: longText }] }],
  ['вопроса', 'POLL1', { q: longText, o: [{ t: 'Туда' }] }],
  ['фамилии', 'CONTACT1', { n: longText, p: ['1'] }],
  ['адреса', 'LOC1', { la: 55, lo: 37, a: longText }],
  ['опроса', 'POLL1', { q: 'Куда?', o: Array(30_000).fill({ t: 'Туда' }) }],
  ['визитки', 'CONTACT1', { n: 'Анна', p: Array.from({ length: 30_000 }, String) }],
  ['рядов кнопок', 'BOT1', { t: 'Выбирайте', ik: Array(10_000).fill([button]) }],
  ['ряда кнопок', 'BOT1', { t: 'Выбирайте', ik: [Array(10_000).fill(button)] }],
  ['фото', 'ATT1', { c: '', a: [photo] }],
  ['стикера', 'STICKER1', { i: 'gifs:1', u: 'https://media.gifs.example/a', w: 1e-320, h: 1e-320 }],
];

test('no malformed or oversized message can blank or block a chat', async ({ browser, baseURL }) => {
  const igor = await createUser(baseURL, { displayName: 'Игорь Соколов' });
  const marina = await createUser(baseURL, { displayName: 'Марина Ветрова' });
  const earlierTexts = Array.from({ length: 60 }, (_, index) => `Письмо ${index}`);
  await sendMessagesAs(baseURL, igor.username, marina.username, earlierTexts);
  const page = await openWindow(browser, WIDE);
  await signIn(page, igor.email, igor.password);
  await page.getByRole('button', { name: /Марина Ветрова/ }).click();
  const timeline = page.getByRole('log');
  await expect(timeline.getByText('Письмо 59')).toBeInViewport();
  const chat = chatRow(page, marina.displayName);
  const measureMessage = async (text: string, kind: string) => {
    const cpuTime = await measureCpuTime(page, async () => {
      await sendMessagesAs(baseURL, marina.username, igor.username, [text, `После ${kind}`]);
      // The database may be busy.
      await expect(timeline.getByText(`После ${kind}`)).toBeInViewport({ timeout: 60_000 });
    });
    // While they are unread, the list would scroll back to these messages once newer ones push them out of
    // view.
    await expect.poll(() => countUnread(baseURL, igor.username, chat)).toBe(0);
    return cpuTime;
  };
  const baseline = await measureMessage(longText, 'текста');
  for (const [kind, tag, content] of HOSTILE_MESSAGES) {
    const text = ` ${tag} ${JSON.stringify(content)}`;
    let cpuTime = await measureMessage(text, kind);
    // On a busy machine a harmless message is slow now and then, but not twice.
    if (cpuTime > 3 * baseline) cpuTime = await measureMessage(text, `${kind} снова`);
    expect(cpuTime, kind).toBeLessThan(3 * baseline);
  }
  await expect(findErrorMessages(page)).toHaveCount(0);
});
