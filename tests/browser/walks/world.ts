import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { groupStub, messageStub, topicStub } from '../../../server/demo/stub-text.ts';
import { uploadEncryptedFile } from '../../helpers/encrypted-files.ts';
import { act, disconnectUser, newPerson, sendEvent } from '../control.ts';
import type { Random } from './random.ts';
import { numbered } from './visibility-tracker.ts';

type Person = Awaited<ReturnType<typeof newPerson>>;

export interface Message {
  number: number;
  id: string;
  sequence: number;
  place: Place;
  topic: string;
  isOwn: boolean;
  /** Whether it mentions the reader. */
  isNaming: boolean;
  writtenAt: number;
  writer: Person;
  /** Infinity for messages that stay until they are deleted. */
  endsAt: number;
}

export const isGone = ({ endsAt }: Message) => Date.now() >= endsAt;

export const isCounted = (message: Message) => !message.isOwn && !isGone(message);

export interface Place {
  name: string;
  chatId: string;
  writers: Person[];
  /** By title. */
  topicIds: Record<string, string>;
  /** The post that these are the comments on. */
  post?: Message;
  /** In order. */
  messages: Message[];
  /** How far the reader had read when everything was last at rest. */
  mark: number;
}

interface Answer {
  message: { id: string; sequence: string };
}

interface Wishes {
  topic?: string;
  answers?: Message;
  mentions?: boolean;
  /** Adds a photo above the text. */
  photo?: boolean;
  chance?: Random;
}

const PHOTO = readFileSync('server/demo/files/noch.jpg');

/** This many messages are sent in parallel. */
const LOT = 16;
/** Distance of the post with comments from the newest one. No step deletes it. */
const COMMENTED = 30;

export const TOPICS = ['Еда', 'Маршрут'];
/** The app's name for the place of messages without a topic. */
export const NO_TOPIC = 'General';

const bySequence = (one: Message, other: Message) => one.sequence - other.sequence;

/** The users of one walk, the chats they meet in, and everything written there. */
export class World {
  readonly #url: string;
  reader!: Person;
  readonly places: Place[] = [];
  readonly byNumber = new Map<number, Message>();
  /** Numbers of the messages that must count as read. */
  readonly seen = new Set<number>();
  #lastNumber = 0;

  constructor(url: string) {
    this.#url = url;
  }

  ask<Result>(as: Person, method: string, path: string, body?: object) {
    return act<Result>(this.#url, as.username, method, path, body);
  }

  disconnectUser = () => disconnectUser(this.#url, this.reader.username);

  tell = (event: string, payload: object) => sendEvent(this.#url, this.reader.username, event, payload);

  async build({ posts }: { posts: number }) {
    const [reader, marina, igor] = await Promise.all(
      ['Анна Белова', 'Марина Ветрова', 'Игорь Соколов'].map((displayName) =>
        newPerson(this.#url, { displayName }),
      ),
    );
    this.reader = reader!;
    const [direct, channel, group] = await Promise.all([
      this.#open('chat of two', [marina!], 'direct', { userId: reader!.userId }),
      this.#open('channel', [igor!], 'group', {
        memberIds: [reader!.userId, marina!.userId],
        isChannel: true,
        channelUsername: `rivers_${igor!.userId.slice(0, 8)}`,
      }),
      this.#open('group', [igor!, marina!], 'group', { memberIds: [reader!.userId, marina!.userId] }),
    ]);
    this.places.push(direct, channel, group);
    await Promise.all([
      this.#name(channel, 'Реки', { discussionsEnabled: true }),
      this.#name(group, 'Поход', { topicsEnabled: true }).then(() => this.#addTopics(group, TOPICS)),
    ]);
    await Promise.all([
      this.write(direct, 30),
      this.write(channel, posts),
      ...[NO_TOPIC, ...TOPICS].map((topic) => this.write(group, 8, { topic })),
    ]);
    const comments = await this.#openComments(channel.messages.at(-COMMENTED)!, [igor!, marina!]);
    this.places.push(comments);
    await this.write(comments, 8);
  }

  /** The places that have a row in the chat list. */
  get chats(): Place[] {
    return this.places.filter(({ post }) => !post);
  }

  async #open(name: string, writers: Person[], kind: string, wishes: object): Promise<Place> {
    const path = `/conversations/${kind}`;
    const { conversation } = await this.ask<{ conversation: { id: string } }>(
      writers[0]!,
      'POST',
      path,
      wishes,
    );
    return { name, chatId: conversation.id, writers, topicIds: {}, messages: [], mark: 0 };
  }

  async #openComments(post: Message, writers: Person[]): Promise<Place> {
    const path = `/conversations/${post.place.chatId}/messages/${post.id}/discussion`;
    const { conversationId } = await this.ask<{ conversationId: string }>(post.writer, 'POST', path);
    return { name: 'comments', chatId: conversationId, writers, topicIds: {}, post, messages: [], mark: 0 };
  }

  #name({ chatId, writers }: Place, title: string, settings = {}) {
    return this.ask(writers[0]!, 'PATCH', `/conversations/${chatId}/metadata`, {
      titleCiphertext: groupStub(chatId, 1, title),
      metadataCryptoFormat: 'STUB_V1',
      ...settings,
    });
  }

  async #addTopics({ chatId, writers, topicIds }: Place, titles: string[]) {
    for (const title of titles) {
      const { topic } = await this.ask<{ topic: { id: string } }>(
        writers[0]!,
        'POST',
        `/conversations/${chatId}/topics`,
        { titleCiphertext: topicStub(chatId, title) },
      );
      topicIds[title] = topic.id;
    }
  }

  nextNumber = () => ++this.#lastNumber;

  /** Lets other users write `count` messages there. */
  async write(place: Place, count: number, wishes: Wishes = {}): Promise<Message[]> {
    const { chance } = wishes;
    const texts = Array.from({ length: count }, () => {
      const number = this.nextNumber();
      const lines = '\nЕщё строка'.repeat(chance && chance.next() < 0.2 ? chance.between(1, 5) : 0);
      const name = wishes.mentions ? `@${this.reader.username} ` : '';
      return {
        number,
        text: name + numbered(number) + lines,
        writer: place.writers[number % place.writers.length]!,
      };
    });
    const written: Message[] = [];
    for (let from = 0; from < count; from += LOT) {
      const lot = texts.slice(from, from + LOT).map(async ({ number, text, writer }) => {
        const { message } = await this.ask<Answer>(
          writer,
          'POST',
          `/conversations/${place.chatId}/messages`,
          {
            clientMessageId: randomUUID(),
            ciphertext: messageStub(
              place.chatId,
              wishes.photo ? await this.#addPhoto(place, writer, text) : text,
            ),
            cryptoFormat: 'STUB_V1',
            senderDeviceId: null,
            threadId: place.topicIds[wishes.topic ?? NO_TOPIC],
            ...(wishes.answers && { replyToMessageId: wishes.answers.id }),
          },
        );
        return this.#note(place, number, message, writer, wishes);
      });
      written.push(...(await Promise.all(lot)));
    }
    place.messages.sort(bySequence);
    return written;
  }

  #addPhoto({ chatId }: Place, { username }: Person, caption: string) {
    const look = { name: 'Ночь.jpg', mime: 'image/jpeg', kind: 'image', width: 1280, height: 960 } as const;
    const read = (start: number, length: number) => PHOTO.subarray(start, start + length);
    return uploadEncryptedFile(this.#url, username, chatId, caption, look, PHOTO.length, read);
  }

  #note(place: Place, number: number, sent: Answer['message'], writer: Person, wishes: Wishes) {
    const { id, sequence } = sent;
    const noted: Message = {
      ...{ number, id, sequence: Number(sequence), place, writer, writtenAt: Date.now(), endsAt: Infinity },
      topic: wishes.topic ?? NO_TOPIC,
      isOwn: writer === this.reader,
      isNaming: wishes.mentions ?? false,
    };
    place.messages.push(noted);
    this.byNumber.set(number, noted);
    return noted;
  }

  /** Returns whether the reader's own message with this number has arrived. */
  async findOwn(place: Place, number: number, topic: string): Promise<boolean> {
    const { messages } = await this.ask<{ messages: (Answer['message'] & { senderId: string })[] }>(
      this.reader,
      'GET',
      `/conversations/${place.chatId}/messages?limit=5`,
    );
    const own = messages.find(({ senderId }) => senderId === this.reader.userId);
    if (!own || place.messages.some(({ id }) => id === own.id)) return false;
    this.#note(place, number, own, this.reader, { topic });
    place.messages.sort(bySequence);
    return true;
  }

  async delete(message: Message) {
    const path = `/conversations/${message.place.chatId}/messages/${message.id}`;
    await this.ask(message.writer, 'DELETE', path);
    message.endsAt = 0;
  }

  async edit({ place, id, number, writer }: Message) {
    const ciphertext = messageStub(place.chatId, `${numbered(number)}\nИначе`);
    await this.ask(writer, 'PATCH', `/conversations/${place.chatId}/messages/${id}`, { ciphertext });
  }

  /** Writes messages that are deleted after this many seconds. */
  async writeForSeconds(place: Place, count: number, seconds: number) {
    const setTimer = (value: number | null) =>
      this.ask(place.writers[0]!, 'PATCH', `/conversations/${place.chatId}/auto-delete`, { seconds: value });
    await setTimer(seconds);
    for (const message of await this.write(place, count)) message.endsAt = message.writtenAt + seconds * 1000;
    await setTimer(null);
  }

  async pin({ place, id }: Message) {
    const path = `/conversations/${place.chatId}`;
    await this.ask(place.writers[0]!, 'POST', `${path}/unpin-all`);
    await this.ask(place.writers[0]!, 'POST', `${path}/pin`, { messageId: id });
  }
}
