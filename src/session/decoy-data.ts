import { perAccountAndMode } from '@/core/account-store';
import { ownUserId } from '@/core/current-account';
import { contentFields } from '@/model/message-content';
import { PLAIN_ROW } from '@/model/plain-row';
import { pendingRowKey } from '@/model/row-keys';
import type { ConversationDetail } from '@/model/types/chats';
import type { Contact } from '@/model/types/people';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import type { MessageRow } from '@/model/types/timeline';
import { createContactSteps } from '@/storage/contacts';
import { createConversationSteps } from '@/storage/conversations';
import { DECOY_ID_PREFIX, setDecoyContent } from '@/storage/decoy-db';
import { EMPTY_CHAT, EMPTY_MESSAGE } from '@/storage/fields';
import { createMessageSteps, createViewSteps, createWholeHistorySteps } from '@/storage/messages';
import type { LocalConversationRecord } from '@/storage/types';
import { clearDecoyScenarioIds, getDecoyScenarioIds, setDecoyScenarioIds } from './secure-vault';

/*
 * The harmless chats behind the decoy PIN, in exactly the same form as the real ones. Nothing here contacts
 * the server.
 */

interface DecoyScenario {
  id: string;
  name: string;
  username: string;
  email: string;
  /** Oldest first. */
  messages: DecoyMessage[];
}

interface DecoyMessage {
  fromMe: boolean;
  text: string;
  /** Only the differences matter: the newest message is two minutes old when the decoy chats are opened. */
  minutesAgo: number;
}

const DECOY_ID_IN_REQUEST = new RegExp(`[/="]${DECOY_ID_PREFIX}`);
const NEWEST_MESSAGE_AGE_MINUTES = 2;

/** Creates the messages of a chat. The other person writes first, and the two take turns. */
function createDialogue(...lines: [minutesAgo: number, text: string][]): DecoyMessage[] {
  return lines.map(([minutesAgo, text], index) => ({ fromMe: index % 2 === 1, text, minutesAgo }));
}

/** The texts must fit any season, day and hour. */
const SCENARIOS: DecoyScenario[] = [
  {
    id: '1',
    name: 'Марина',
    username: 'marina_sokol',
    email: 'marina.sokol.4417@mail.ru',
    messages: createDialogue(
      [620, 'Привет! Ты завтра сможешь забрать посылку с почты?'],
      [615, 'Привет, да, буду проходить мимо часов в шесть'],
      [610, 'Отлично, код я тебе утром пришлю, там недалеко от входа'],
      [605, 'Хорошо. Паспорт с собой брать?'],
      [600, 'Нет, хватит кода. И купи, пожалуйста, хлеб 🙂'],
      [595, 'Договорились, хлеб и что-нибудь к чаю'],
    ),
  },
  {
    id: '2',
    name: 'Игорь',
    username: 'igor_petrenko',
    email: 'igor.petrenko.0852@mail.ru',
    messages: createDialogue(
      [1450, 'Слушай, завтра едем на дачу или опять непогоду обещают?'],
      [1440, 'Смотрел прогноз, вроде до обеда ясно'],
      [1435, 'Тогда выезжаем пораньше, часов в восемь у подъезда'],
      [1430, 'Давай в половине девятого, я раньше не проснусь'],
      [1420, 'Ладно, уголь и овощи я возьму, с тебя вода'],
      [1415, 'Принято, ещё захвачу гитару'],
    ),
  },
  {
    id: '3',
    name: 'Ольга',
    username: 'olga_vesna',
    email: 'olga.vesna.7306@mail.ru',
    messages: createDialogue(
      [2900, 'Привет! Как сходили вчера в театр?'],
      [2895, 'Очень понравилось, играли просто замечательно'],
      [2890, 'А места хорошие были? Я думаю взять билеты на следующий месяц'],
      [2880, 'Бери середину партера, с балкона видно не всё'],
      [2870, 'Спасибо, так и сделаю. Может, пойдём вместе?'],
      [2860, 'С удовольствием! Напиши, когда выберешь день 🎭'],
    ),
  },
];

let selection: DecoyScenario[] | null = null;

/** Returns one to three scenarios in random order. Three are twice as likely as one or two. */
function chooseScenarios(): DecoyScenario[] {
  const count = Math.min(3, 1 + Math.floor(Math.random() * 4));
  const shuffled = [...SCENARIOS];
  for (let last = shuffled.length - 1; last > 0; last--) {
    const other = Math.floor(Math.random() * (last + 1));
    [shuffled[last], shuffled[other]] = [shuffled[other]!, shuffled[last]!];
  }
  return shuffled.slice(0, count);
}

function getSelectedScenarios(): DecoyScenario[] {
  selection ??= chooseScenarios();
  return selection;
}

/** Chooses the decoy chats, which then stay the same on this device. */
export async function ensureDecoyScenariosSelected(): Promise<void> {
  if (selection) return;
  const storedIds = await getDecoyScenarioIds().catch(() => null);
  const stored = SCENARIOS.filter(({ id }) => storedIds?.includes(id));
  if (stored.length > 0) {
    selection = stored;
    return;
  }
  const ids = getSelectedScenarios().map(({ id }) => id);
  await setDecoyScenarioIds(ids).catch(() => {}); // then the next start chooses again
}

export async function clearDecoySelection(): Promise<void> {
  selection = null;
  await clearDecoyScenarioIds().catch(() => {}); // the old chats are harmless, too
}

/** Also true for the ids of decoy people. */
export function isDecoyConversationId(id: unknown): boolean {
  return typeof id === 'string' && id.startsWith(DECOY_ID_PREFIX);
}

/** Returns whether the path or the body of a request refers to decoy chats or people. */
export const hasDecoyId = (request: string): boolean => DECOY_ID_IN_REQUEST.test(request);

function findScenario(conversationId: string): DecoyScenario | undefined {
  const id = conversationId.slice(DECOY_ID_PREFIX.length);
  return isDecoyConversationId(conversationId) ? SCENARIOS.find((scenario) => scenario.id === id) : undefined;
}

function getDecoyUserId(scenario: DecoyScenario) {
  return `${DECOY_ID_PREFIX}user-${scenario.id}`;
}

/** Messages keep their time, however long the user looks at a chat. */
const decoyModeStart = perAccountAndMode(() => ({ at: Date.now() }));

function getSentAt(scenario: DecoyScenario, message: DecoyMessage): string {
  const newest = Math.min(...scenario.messages.map(({ minutesAgo }) => minutesAgo));
  const minutes = message.minutesAgo - newest + NEWEST_MESSAGE_AGE_MINUTES;
  return new Date(decoyModeStart().at - minutes * 60_000).toISOString();
}

export function getDecoyConversationRecords(): LocalConversationRecord[] {
  return getSelectedScenarios().map((scenario) => {
    const last = scenario.messages.at(-1)!;
    const lastSentAt = getSentAt(scenario, last);
    return {
      ...EMPTY_CHAT,
      conversationId: DECOY_ID_PREFIX + scenario.id,
      type: 'direct',
      spaceId: LEGACY_SPACE_ID,
      participantId: getDecoyUserId(scenario),
      participantDisplayName: scenario.name,
      participantUsername: scenario.username,
      participantEmail: scenario.email,
      participantIsOnline: true,
      createdBy: getDecoyUserId(scenario),
      createdAt: lastSentAt,
      updatedAt: lastSentAt,
      lastMessageAt: lastSentAt,
      lastMessageSequence: String(scenario.messages.length),
      lastMessageSenderId: last.fromMe ? ownUserId() : getDecoyUserId(scenario),
      lastPreviewText: last.text,
      lastPreviewStatus: 'decoded',
      lastSyncAt: new Date().toISOString(),
    };
  });
}

function describePerson(scenario: DecoyScenario) {
  return {
    id: getDecoyUserId(scenario),
    displayName: scenario.name,
    username: scenario.username,
    email: scenario.email,
    avatar: null,
    isOnline: true,
    lastSeenAt: null,
    messagingReady: true,
    readinessReason: 'READY' as const,
  };
}

/** Also returns decoy chats that were not chosen. */
export function getDecoyConversationDetail(conversationId: string): ConversationDetail | null {
  const scenario = findScenario(conversationId);
  if (!scenario) return null;
  const now = new Date().toISOString();
  return {
    id: conversationId,
    type: 'direct',
    updatedAt: now,
    unreadCount: 0,
    spaceId: LEGACY_SPACE_ID,
    archived: false,
    muted: false,
    pinned: false,
    isMember: true,
    participant: describePerson(scenario),
    createdBy: getDecoyUserId(scenario),
    createdAt: now,
    pinnedMessages: [],
  };
}

export function getDecoyContacts(): Contact[] {
  return getSelectedScenarios().map((scenario) => ({
    ...describePerson(scenario),
    aliasCiphertext: null,
    aliasVersion: 0,
    noteCiphertext: null,
    noteVersion: 0,
    photoCiphertext: null,
    photoVersion: 0,
    displayAlias: null,
    displayNote: null,
    customPhotoUri: null,
  }));
}

type RowCore = Pick<
  MessageRow,
  | 'key'
  | 'messageId'
  | 'clientMessageId'
  | 'sequence'
  | 'senderId'
  | 'isOwn'
  | 'createdAt'
  | 'renderText'
  | 'sendStatus'
>;

const toRow = (core: RowCore): MessageRow => ({ ...PLAIN_ROW, ...core, ...contentFields(core.renderText) });

/** Newest first. */
export function getDecoyRows(conversationId: string): MessageRow[] {
  const scenario = findScenario(conversationId);
  if (!scenario) return [];
  const rows = scenario.messages.map((message, index) => {
    const id = `${DECOY_ID_PREFIX}msg-${scenario.id}-${index}`;
    return toRow({
      key: id,
      messageId: id,
      clientMessageId: id,
      sequence: String(index + 1),
      senderId: message.fromMe ? ownUserId() : getDecoyUserId(scenario),
      isOwn: message.fromMe,
      createdAt: getSentAt(scenario, message),
      renderText: message.text,
      sendStatus: 'delivered',
    });
  });
  return rows.reverse();
}

/** Returns the database writes for a chat whose whole history is on the device. */
function createHistorySteps(conversationId: string) {
  const rows = getDecoyRows(conversationId).reverse();
  const messages = rows.map(({ messageId, clientMessageId, sequence, senderId, createdAt }, index) => ({
    ...EMPTY_MESSAGE,
    messageId: messageId!,
    conversationId,
    sequence: sequence!,
    prevSequence: rows[index - 1]?.sequence ?? null,
    senderId,
    clientMessageId: clientMessageId!,
    contentKind: 'STANDARD' as const,
    cryptoFormat: 'STUB_V1' as const,
    deliveryState: 'READ',
    createdAt,
  }));
  const views = rows.map(({ messageId, renderText, decodeStatus }) => ({
    messageId: messageId!,
    conversationId,
    renderText,
    decodeStatus,
    decodedAt: null,
  }));
  return [
    ...createMessageSteps(messages),
    ...createViewSteps(views),
    ...createWholeHistorySteps(conversationId, String(rows.length)),
  ];
}

setDecoyContent(() => {
  const chats = getDecoyConversationRecords();
  return [
    ["INSERT INTO local_inbox_state (id, revision, hasBaseline) VALUES (1, '0', 1)"], // the list is complete
    ...createConversationSteps(chats),
    ...createContactSteps(getDecoyContacts()),
    ...chats.flatMap(({ conversationId }) => createHistorySteps(conversationId)),
  ];
});

/** Creates a message that the user types in a decoy chat. It is displayed and never leaves the device. */
export function buildDecoyOutgoingRow(text: string): MessageRow {
  const clientMessageId = `${DECOY_ID_PREFIX}pending-${Date.now()}-${Math.random().toString(36).slice(2)}`;
  return toRow({
    key: pendingRowKey(clientMessageId),
    messageId: null,
    clientMessageId,
    sequence: null,
    senderId: ownUserId(),
    isOwn: true,
    createdAt: new Date().toISOString(),
    renderText: text,
    sendStatus: 'pending',
  });
}
