import { beforeEach, expect, test, vi } from 'vitest';
import { forwardAttachment } from '@/api/attachments-api';
import { AccountChangedError, setDecoyMode } from '@/core/current-account';
import { contextOfDetail } from '@/messaging/chat-context';
import type { MessageAttachment } from '@/model/contents/attachments';
import { encodePollMessage } from '@/model/contents/poll';
import { parseAttachmentMessage } from '@/model/message-content';
import { signInNewUser } from '@/storage/test-fixtures';
import { useMessageStore } from './message-store';
import { type MessageForChats, type SentToChats, sendToChats } from './send-to-chats';
import { hasUnsavedWork } from './unsaved-work';

vi.mock('@/api/attachments-api', async (importOriginal) => ({
  ...(await importOriginal<typeof import('@/api/attachments-api')>()),
  forwardAttachment: vi.fn(),
}));

const file = (attachmentId: string): MessageAttachment => ({
  attachmentId,
  keyB64: 'key',
  name: 'a.png',
  mime: 'image/png',
  size: 1,
  plainSize: 1,
});
const poll = {
  question: 'Где?',
  description: null,
  options: [{ text: 'Тут', image: file('answer') }, { text: 'Там' }],
  multiple: false,
  showVoters: true,
};
const messages: MessageForChats[] = [
  { text: 'Смотри' },
  { text: ' LOC1 {"la":1,"lo":2}', senderId: 'anna' },
  { text: 'Фото', senderId: 'anna', attachments: [file('photo')] },
  { text: encodePollMessage(poll), senderId: 'boris' },
];
const chats = ['home', 'work'].map((id) => contextOfDetail({ id, type: 'direct' }));

type Send = ReturnType<typeof useMessageStore.getState>['sendMessage'];
const sendMessage = vi.fn<Send>();
const sentTo = (id: string) => sendMessage.mock.calls.filter(([{ conversationId }]) => conversationId === id);

beforeEach(() => {
  vi.resetAllMocks();
  useMessageStore.setState({ sendMessage });
  sendMessage.mockResolvedValue(null);
  vi.mocked(forwardAttachment).mockImplementation(async (id, chat) => ({
    attachmentId: `${id}-${chat}`,
    size: 1,
  }));
});

test('every chat gets all messages in order, with its own copies of the files', async () => {
  expect(await sendToChats(chats, messages, new Map())).toEqual([]);
  for (const id of ['home', 'work']) {
    const sent = sentTo(id);
    expect(sent.map(([, , , author]) => author)).toEqual([null, 'anna', 'anna', 'boris']);
    const [textMessage, locationMessage, photoMessage, pollMessage] = sent.map(([, text]) =>
      parseAttachmentMessage(text),
    );
    expect(textMessage).toEqual({ caption: 'Смотри', attachments: [] });
    expect(locationMessage).toMatchObject({ location: { latitude: 1, longitude: 2 } });
    expect(photoMessage).toEqual({ caption: 'Фото', attachments: [file(`photo-${id}`)] });
    expect(pollMessage?.poll?.options).toEqual([
      { text: 'Тут', image: file(`answer-${id}`) },
      { text: 'Там' },
    ]);
  }
});

test('after a failure, each chat continues where it stopped', async () => {
  const sent: SentToChats = new Map();
  const failure = new Error('no response');
  const copyFile = vi.mocked(forwardAttachment).getMockImplementation()!;
  vi.mocked(forwardAttachment).mockImplementation((id, chat) =>
    chat === 'work' ? Promise.reject(failure) : copyFile(id, chat),
  );
  expect(await sendToChats(chats, messages, sent)).toEqual([{ conversationId: 'work', error: failure }]);
  expect([sentTo('home').length, sentTo('work').length]).toEqual([4, 2]);

  vi.mocked(forwardAttachment).mockImplementation(copyFile);
  sendMessage.mockRejectedValueOnce(failure); // it may have been sent all the same
  expect(await sendToChats(chats, messages, sent)).toHaveLength(1);
  expect(await sendToChats(chats, messages, sent)).toEqual([]);
  expect(sentTo('home')).toHaveLength(4);
  const [, , failedId, retriedId, lastId] = sentTo('work').map(
    ([, , , , , options]) => options?.clientMessageId,
  );
  expect(retriedId).toBe(failedId);
  expect(lastId).not.toBe(failedId);
});

test('nothing more is sent once another user has signed in', async () => {
  sendMessage.mockImplementationOnce(async () => {
    signInNewUser();
    useMessageStore.setState({ sendMessage });
    return null;
  });
  const [failure] = await sendToChats(chats.slice(1), messages, new Map());
  expect(sendMessage).toHaveBeenCalledOnce();
  expect(failure?.error).toBeInstanceOf(AccountChangedError);
});

test('behind the decoy PIN, the remaining messages wait for the real chats', async () => {
  sendMessage.mockImplementationOnce(async () => {
    setDecoyMode(true);
    return null;
  });
  const sending = sendToChats(chats.slice(1), messages, new Map());
  await new Promise((resolve) => setTimeout(resolve));
  expect(sendMessage).toHaveBeenCalledOnce();
  setDecoyMode(false);
  expect(await sending).toEqual([]);
  expect(sendMessage).toHaveBeenCalledTimes(messages.length);
});

test('the browser asks before leaving until the last message has been sent', async () => {
  const requests: boolean[] = [];
  sendMessage.mockImplementation(async () => {
    requests.push(hasUnsavedWork());
    return null;
  });
  await sendToChats(chats.slice(1), messages, new Map());
  expect([...requests, hasUnsavedWork()]).toEqual([true, true, true, true, false]);
});
