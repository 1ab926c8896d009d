import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { groupStub, messageStub, topicStub } from '../../../server/demo/stub-text.ts';
import { uploadEncryptedFile } from '../../helpers/encrypted-files.ts';
import { callApiAs, createUser, disconnectUser, sendEvent } from '../control.ts';
import type { Random } from './random.ts';
import { formatNumber } from './visibility-tracker.ts';

type Person = Awaited<ReturnType<typeof createUser>>;

export interface Message {
  number: number;
  id: string;
  sequence: number;
  chat: Chat;
  topic: string;
  isOwn: boolean;
  mentionsReader: boolean;
  sentAt: number;
  writer: Person;
  /** Infinity for messages that stay until they are deleted. */
  expiresAt: number;
}

export const isExpired = ({ expiresAt }: Message) => Date.now() >= expiresAt;

export const canBeUnread = (message: Message) => !message.isOwn && !isExpired(message);

export interface Chat {
  name: string;
  chatId: string;
  writers: Person[];
  /** By title. */
  topicIds: Record<string, string>;
  /** The post that these are the comments on. */
  post?: Message;
  /** By sequence. */
  messages: Message[];
  /** The server's read mark at the last check. */
  lastReadSequence: number;
}

interface SendResponse {
  message: { id: string; sequence: string };
}

interface WriteOptions {
  topic?: string;
  replyTo?: Message;
  mentionsReader?: boolean;
  /** Adds a photo above the text. */
  photo?: boolean;
  /** Adds further lines to some of the messages. */
  random?: Random;
}

const PHOTO = readFileSync('server/demo/files/noch.jpg');

/** How many messages are sent in parallel. */
const BATCH_SIZE = 16;
/** Distance of the post with comments from the newest one: so far up that no step deletes it. */
const COMMENTED_POST_OFFSET = 30;

export const TOPICS = ['Еда', 'Маршрут'];
/** The app's name for the tab with messages that have no topic. */
export const NO_TOPIC = 'General';

const compareSequences = (a: Message, b: Message) => a.sequence - b.sequence;

/** The users of one walk, the chats they meet in, and everything written there. */
export class World {
  readonly #url: string;
  reader!: Person;
  readonly chats: Chat[] = [];
  readonly byNumber = new Map<number, Message>();
  /** Numbers of the messages that must count as read. */
  readonly seen = new Set<number>();
  #lastNumber = 0;

  constructor(url: string) {
    this.#url = url;
  }

  request<Result>(person: Person, method: string, path: string, body?: object) {
    return callApiAs<Result>(this.#url, person.username, method, path, body);
  }

  disconnectUser = () => disconnectUser(this.#url, this.reader.username);

  sendEvent = (event: string, payload: object) => sendEvent(this.#url, this.reader.username, event, payload);

  async create({ posts }: { posts: number }) {
    const [reader, marina, igor] = await Promise.all(
      ['Анна Белова', 'Марина Ветрова', 'Игорь Соколов'].map((displayName) =>
        createUser(this.#url, { displayName }),
      ),
    );
    this.reader = reader!;
    const [direct, channel, group] = await Promise.all([
      this.#createChat('direct chat', [marina!], 'direct', { userId: reader!.userId }),
      this.#createChat('channel', [igor!], 'group', {
        memberIds: [reader!.userId, marina!.userId],
        isChannel: true,
        channelUsername: `rivers_${igor!.userId.slice(0, 8)}`,
      }),
      this.#createChat('group', [igor!, marina!], 'group', { memberIds: [reader!.userId, marina!.userId] }),
    ]);
    this.chats.push(direct, channel, group);
    await Promise.all([
      this.#updateMetadata(channel, 'Реки', { discussionsEnabled: true }),
      this.#updateMetadata(group, 'Поход', { topicsEnabled: true }).then(() =>
        this.#addTopics(group, TOPICS),
      ),
    ]);
    await Promise.all([
      this.write(direct, 30),
      this.write(channel, posts),
      ...[NO_TOPIC, ...TOPICS].map((topic) => this.write(group, 8, { topic })),
    ]);
    const comments = await this.#createComments(channel.messages.at(-COMMENTED_POST_OFFSET)!, [
      igor!,
      marina!,
    ]);
    this.chats.push(comments);
    await this.write(comments, 8);
  }

  /** Without comments, which have no row in the chat list. */
  get listedChats(): Chat[] {
    return this.chats.filter(({ post }) => !post);
  }

  async #createChat(name: string, writers: Person[], kind: string, options: object): Promise<Chat> {
    const path = `/conversations/${kind}`;
    const { conversation } = await this.request<{ conversation: { id: string } }>(
      writers[0]!,
      'POST',
      path,
      options,
    );
    return { name, chatId: conversation.id, writers, topicIds: {}, messages: [], lastReadSequence: 0 };
  }

  async #createComments(post: Message, writers: Person[]): Promise<Chat> {
    const path = `/conversations/${post.chat.chatId}/messages/${post.id}/discussion`;
    const { conversationId } = await this.request<{ conversationId: string }>(post.writer, 'POST', path);
    return {
      name: 'comments',
      chatId: conversationId,
      writers,
      topicIds: {},
      post,
      messages: [],
      lastReadSequence: 0,
    };
  }

  #updateMetadata({ chatId, writers }: Chat, title: string, settings = {}) {
    return this.request(writers[0]!, 'PATCH', `/conversations/${chatId}/metadata`, {
      titleCiphertext: groupStub(chatId, 1, title),
      metadataCryptoFormat: 'STUB_V1',
      ...settings,
    });
  }

  async #addTopics({ chatId, writers, topicIds }: Chat, titles: string[]) {
    for (const title of titles) {
      const { topic } = await this.request<{ topic: { id: string } }>(
        writers[0]!,
        'POST',
        `/conversations/${chatId}/topics`,
        { titleCiphertext: topicStub(chatId, title) },
      );
      topicIds[title] = topic.id;
    }
  }

  nextNumber = () => ++this.#lastNumber;

  /** Sends `count` messages from other users. */
  async write(chat: Chat, count: number, options: WriteOptions = {}): Promise<Message[]> {
    const { random } = options;
    const drafts = Array.from({ length: count }, () => {
      const number = this.nextNumber();
      const extraLineCount = random && random.next() < 0.2 ? random.between(1, 5) : 0;
      const mention = options.mentionsReader ? `@${this.reader.username} ` : '';
      return {
        number,
        text: mention + formatNumber(number) + '\nЕщё строка'.repeat(extraLineCount),
        writer: chat.writers[number % chat.writers.length]!,
      };
    });
    const sentMessages: Message[] = [];
    for (let from = 0; from < count; from += BATCH_SIZE) {
      const batch = drafts.slice(from, from + BATCH_SIZE).map(async ({ number, text, writer }) => {
        const { message } = await this.request<SendResponse>(
          writer,
          'POST',
          `/conversations/${chat.chatId}/messages`,
          {
            clientMessageId: randomUUID(),
            ciphertext: messageStub(
              chat.chatId,
              options.photo ? await this.#addPhoto(chat, writer, text) : text,
            ),
            cryptoFormat: 'STUB_V1',
            senderDeviceId: null,
            threadId: chat.topicIds[options.topic ?? NO_TOPIC],
            ...(options.replyTo && { replyToMessageId: options.replyTo.id }),
          },
        );
        return this.#recordMessage(chat, number, message, writer, options);
      });
      sentMessages.push(...(await Promise.all(batch)));
    }
    chat.messages.sort(compareSequences);
    return sentMessages;
  }

  #addPhoto({ chatId }: Chat, { username }: Person, caption: string) {
    const description = {
      name: 'Ночь.jpg',
      mime: 'image/jpeg',
      kind: 'image',
      width: 1280,
      height: 960,
    } as const;
    const read = (start: number, length: number) => PHOTO.subarray(start, start + length);
    return uploadEncryptedFile(this.#url, username, chatId, caption, description, PHOTO.length, read);
  }

  #recordMessage(
    chat: Chat,
    number: number,
    sent: SendResponse['message'],
    writer: Person,
    options: WriteOptions,
  ) {
    const { id, sequence } = sent;
    const message: Message = {
      number,
      id,
      sequence: Number(sequence),
      chat,
      writer,
      sentAt: Date.now(),
      expiresAt: Infinity,
      topic: options.topic ?? NO_TOPIC,
      isOwn: writer === this.reader,
      mentionsReader: options.mentionsReader ?? false,
    };
    chat.messages.push(message);
    this.byNumber.set(number, message);
    return message;
  }

  /** Records a message of the reader once the server has received it. Returns whether it has. */
  async recordOwnMessage(chat: Chat, number: number, topic: string): Promise<boolean> {
    const { messages } = await this.request<{ messages: (SendResponse['message'] & { senderId: string })[] }>(
      this.reader,
      'GET',
      `/conversations/${chat.chatId}/messages?limit=5`,
    );
    const ownMessage = messages.find(({ senderId }) => senderId === this.reader.userId);
    if (!ownMessage || chat.messages.some(({ id }) => id === ownMessage.id)) return false;
    this.#recordMessage(chat, number, ownMessage, this.reader, { topic });
    chat.messages.sort(compareSequences);
    return true;
  }

  async delete(message: Message) {
    const path = `/conversations/${message.chat.chatId}/messages/${message.id}`;
    await this.request(message.writer, 'DELETE', path);
    message.expiresAt = 0;
  }

  async edit({ chat, id, number, writer }: Message) {
    const ciphertext = messageStub(chat.chatId, `${formatNumber(number)}\nИначе`);
    await this.request(writer, 'PATCH', `/conversations/${chat.chatId}/messages/${id}`, { ciphertext });
  }

  /** Writes messages that are deleted after this many seconds. */
  async writeExpiring(chat: Chat, count: number, seconds: number) {
    const setTimer = (value: number | null) =>
      this.request(chat.writers[0]!, 'PATCH', `/conversations/${chat.chatId}/auto-delete`, {
        seconds: value,
      });
    await setTimer(seconds);
    for (const message of await this.write(chat, count)) message.expiresAt = message.sentAt + seconds * 1000;
    await setTimer(null);
  }

  async pin({ chat, id }: Message) {
    const path = `/conversations/${chat.chatId}`;
    await this.request(chat.writers[0]!, 'POST', `${path}/unpin-all`);
    await this.request(chat.writers[0]!, 'POST', `${path}/pin`, { messageId: id });
  }
}
