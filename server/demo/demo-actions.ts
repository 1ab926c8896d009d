/**
 * Lets the demo users act through the API, with all its rules. Users are identified by their index in PEOPLE.
 *
 *   const { request, say, openGroup } = createDemoActions(tools, accounts);
 *   const chatId = await openGroup(MARINA, 'Поход', [IGOR, SONYA]);
 *   await say(IGOR, chatId, 'Привет!');
 */
import { randomBytes } from 'node:crypto';
import type { FastifyInstance } from 'fastify';
import type { Account } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { type ApiResponse, requestAs, type SayOptions, say as sayAs } from './api-requests.ts';
import type { DemoPeople, PersonOptions } from './demo-people.ts';
import { encryptFile } from './encrypt-file.ts';
import { generateAvatar } from './generate-avatar.ts';
import { groupStub } from './stub-text.ts';

export interface DemoTools {
  core: Core;
  api: FastifyInstance;
  people: DemoPeople;
  /** One password for all accounts; without it each gets its own. */
  password?: string;
}

/** The first one is the account to start with: the demo chats are hers. */
export const PEOPLE: (PersonOptions & { privacy?: Record<string, string> })[] = [
  { username: 'marina_v', displayName: 'Марина Ветрова', bio: 'Фотографирую мосты', birthday: '1992-04-11' },
  {
    username: 'igor_sokolov',
    displayName: 'Игорь Соколов',
    bio: 'Хожу в походы, пеку хлеб',
    birthday: '1989-09-02',
  },
  {
    username: 'sonya_klim',
    displayName: 'Соня Климова',
    birthday: '1995-12-23',
    privacy: { lastSeen: 'CONTACTS' },
  },
  { username: 'timur_a', displayName: 'Тимур Ахметов', bio: 'Акварель и велосипед', birthday: '1984-06-30' },
  {
    username: 'pyotr_zimin',
    displayName: 'Пётр Зимин',
    birthday: '1971-01-15',
    privacy: { lastSeen: 'NOBODY' },
  },
  {
    username: 'lena_orlova',
    displayName: 'Лена Орлова',
    birthday: '2001-08-08',
    privacy: { phone: 'NOBODY' },
  },
];

/** Indexes in PEOPLE. */
export const [MARINA, IGOR, SONYA, TIMUR, PYOTR, LENA] = [0, 1, 2, 3, 4, 5] as const;

/** Returns the accounts of PEOPLE by index, undefined where an account no longer exists. */
export function findPeople({ people }: DemoTools) {
  return PEOPLE.map(({ username }) => people.find(username!));
}

export function createDemoActions({ core, api }: DemoTools, accounts: (Account | undefined)[]) {
  async function request(person: number, method: string, path: string, body?: object) {
    return checkResponse(
      `${method} ${path}`,
      await requestAs(core, api, accounts[person]!, method, path, body),
    );
  }
  const getId = (person: number) => accounts[person]!.id;

  /** False if the account no longer exists, or if the group's creator was not allowed to add it. */
  const isMember = (person: number, chatId: string) =>
    core.directory.memberIds(chatId).includes(accounts[person]?.id ?? '');

  async function say(person: number, chatId: string, text: string, options?: SayOptions): Promise<string> {
    const response = await sayAs(core, api, accounts[person]!, chatId, text, options);
    return checkResponse(`saying "${text.slice(0, 50)}"`, response).message.id;
  }

  async function openDirect(person: number, other: number): Promise<string> {
    return (await request(person, 'POST', '/conversations/direct', { userId: getId(other) })).conversation.id;
  }

  /** Creates a group with `fields`, then sets its title and `settings`. */
  async function openGroup(
    owner: number,
    title: string,
    members: number[],
    { settings = {}, ...fields }: { settings?: object; [field: string]: unknown } = {},
  ) {
    const { conversation } = await request(owner, 'POST', '/conversations/group', {
      memberIds: members.filter((member) => accounts[member]).map(getId),
      avatarRef: generateAvatar(title.length * 7, 256),
      ...fields,
    });
    await request(owner, 'PATCH', `/conversations/${conversation.id}/metadata`, {
      titleCiphertext: groupStub(conversation.id, conversation.metadataVersion + 1, title),
      metadataCryptoFormat: 'STUB_V1',
      ...settings,
    });
    return conversation.id as string;
  }

  async function markAllRead(person: number, chatId: string) {
    const { messages } = await request(person, 'GET', `/conversations/${chatId}/messages?limit=1`);
    const [last] = messages;
    if (last) await request(person, 'POST', `/conversations/${chatId}/read`, { sequence: last.sequence });
  }

  /** Uploads an encrypted file and returns its reference for a message. */
  async function upload(person: number, chatId: string, content: Uint8Array) {
    const key = randomBytes(32);
    const encrypted = encryptFile(content, key);
    const path = `/conversations/${chatId}/attachments`;
    const { attachmentId, singleUploadUrl } = await request(person, 'POST', path, { size: encrypted.length });
    const { pathname } = new URL(singleUploadUrl);
    const { statusCode } = await api.inject({ method: 'PUT', url: pathname, payload: encrypted });
    checkResponse('storing a file', { status: statusCode, body: null });
    await request(person, 'POST', `/attachments/${attachmentId}/complete`);
    return {
      attachmentId,
      keyB64: key.toString('base64'),
      size: encrypted.length,
      plainSize: content.length,
    };
  }

  return { request, getId, isMember, say, openDirect, openGroup, markAllRead, upload };
}

// biome-ignore lint/suspicious/noExplicitAny: responses are read field by field here
function checkResponse(action: string, { status, body }: ApiResponse): any {
  if (status >= 300) throw new Error(`demo data: ${action}: ${status} ${JSON.stringify(body)}`);
  return body;
}
