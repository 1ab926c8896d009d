import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { gifMediaUrl } from '@/api/gifs-api';
import { parseGifLinkMessage } from '@/model/contents/gif-link';
import type { PickedMedia } from '@/model/types/media';
import { settings } from '@/settings';
import { useMessageStore } from '@/store/message-store';
import { loadRecentGifs } from '@/store/recent-gifs';
import type { ChatView } from '../chat-view';
import { handleSendGif, handleSendPickedAttachments, handleSendVoice } from './send-media';

vi.mock('expo-router', () => ({ router: {} }));

const sendMessage = vi.fn(async () => 'local');
const site = `https://${settings.gifHosts[0]}`;
const gif = {
  id: 'g1',
  title: 'Кот',
  previewUrl: `${site}/cat.webp`,
  gifUrl: `${site}/cat.gif`,
  width: 4,
  height: 3,
};
const addLine = vi.fn();
const openChat = (state: object = {}) =>
  ({
    context: () => ({ conversationId: 'chat' }),
    store: createStore(() => ({ errorLine: 'old', replyTarget: { messageId: 'm1' }, ...state })),
    composer: { addLine },
  }) as unknown as ChatView;
const photos = (count: number): PickedMedia[] =>
  Array.from({ length: count }, (_, index) => ({
    uri: `blob:${index}`,
    mime: 'image/png',
    name: `${index}.png`,
    kind: 'image',
    width: null,
  }));

beforeEach(() => {
  sendMessage.mockClear();
  useMessageStore.setState({ sendMessage });
});

test('a GIF from the GIF service is sent as a link, and as a reply if one was started', async () => {
  await handleSendGif(openChat(), gif);
  const [, text, replyTo, , files] = sendMessage.mock.calls[0] as unknown as [
    object,
    string,
    string,
    null,
    unknown,
  ];
  expect(parseGifLinkMessage(text)).toEqual({ id: 'g1', url: gif.gifUrl, width: 4, height: 3, title: 'Кот' });
  expect([replyTo, files]).toEqual(['m1', undefined]);
});

test.each([
  ['without a size', { ...gif, width: 0 }, 'gif-g1.gif', 'image/gif', gif.gifUrl],
  [
    'from another site',
    { ...gif, gifUrl: 'https://example.com/a.gif' },
    'gif-g1.gif',
    'image/gif',
    'https://example.com/a.gif',
  ],
  [
    'without a size, with a preview only',
    { ...gif, gifUrl: null, width: 0 },
    'gif-g1.webp',
    'image/webp',
    gif.previewUrl,
  ],
])('a GIF %s is sent as a file', async (_, sent, name, mime, url) => {
  await handleSendGif(openChat(), sent);
  expect(sendMessage.mock.calls[0]?.slice(0, 5)).toMatchObject([
    {},
    '',
    'm1',
    null,
    [{ localUri: gifMediaUrl(url), name, mime, kind: 'image' }],
  ]);
});

test('a GIF counts as used even if its message cannot be stored', async () => {
  sendMessage.mockRejectedValueOnce(new Error('disk full'));
  const view = openChat();
  await handleSendGif(view, { ...gif, id: 'g2' });
  expect(view.store.getState()).toEqual({
    errorLine: 'Не удалось отправить GIF: disk full',
    replyTarget: { messageId: 'm1' },
  });
  expect((await loadRecentGifs())[0]?.id).toBe('g2');
});

test('a voice message that cannot be stored waits in the composer, with its reply target', async () => {
  sendMessage.mockRejectedValueOnce(new Error('disk full'));
  const view = openChat({ staged: [] });
  await handleSendVoice(view, { uri: 'blob:voice', waveform: [0.5], durationSeconds: 3 });
  expect(view.store.getState()).toMatchObject({
    staged: [{ uri: 'blob:voice', kind: 'audio', waveform: [0.5], durationSeconds: 3 }],
    replyTarget: { messageId: 'm1' },
  });
});

test('many photos are sent ten per message, the text with the first, all as replies to the same message', async () => {
  await handleSendPickedAttachments(openChat(), photos(25), 'Море');
  const sent = sendMessage.mock.calls as unknown as [object, string, string, null, unknown[]][];
  expect(sent.map(([, text, replyTo, , files]) => [text, replyTo, files.length])).toEqual([
    ['Море', 'm1', 10],
    ['', 'm1', 10],
    ['', 'm1', 5],
  ]);
});

test('photos picked during an edit are added to it, with their caption below its text', async () => {
  const view = openChat({ editTarget: { messageId: 'm2', staged: [] } });
  await handleSendPickedAttachments(view, photos(2), 'Море');
  expect(sendMessage).not.toHaveBeenCalled();
  expect(view.store.getState().editTarget?.staged.map(({ uri }) => uri)).toEqual(['blob:0', 'blob:1']);
  expect(addLine).toHaveBeenCalledWith('Море');
});
