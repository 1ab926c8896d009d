/**
 * Converts a chat between the server's format and the stored record. Fields with the same name in both are
 * copied by their rule in `fields.ts` and need no entry here.
 */
import { parsePin } from '@/model/parsers/chats';
import { listOr } from '@/model/parsers/parser';
import { spaceIdOf } from '@/model/spaces';
import type { ConversationDetail, ConversationMember } from '@/model/types/chats';
import type { UserSummary } from '@/model/types/people';
import { parseJson } from '@/tools/parse-json';
import { type FieldNamesByRule, fill, listFieldsByRule } from './field-types';
import { CHAT_FIELDS, EMPTY_CHAT } from './fields';
import type { LocalConversationRecord } from './types';

const SERVER_FIELDS = listFieldsByRule(CHAT_FIELDS, 'server', 'inbox', 'prefs');

type ParticipantColumn = FieldNamesByRule<typeof CHAT_FIELDS, 'participant'>;
type ParticipantColumns = Pick<LocalConversationRecord, ParticipantColumn>;
type PersonField<Column> = Column extends `participant${infer Name}` ? Uncapitalize<Name> : never;
const PARTICIPANT_COLUMNS = listFieldsByRule(CHAT_FIELDS, 'participant').map((column) => {
  const name = column.slice('participant'.length);
  return { column, name: (name.charAt(0).toLowerCase() + name.slice(1)) as PersonField<ParticipantColumn> };
});

const FIELDS_FROM_SERVER = [
  ...listFieldsByRule(CHAT_FIELDS, 'first', 'latest', 'participant'),
  ...SERVER_FIELDS,
  'spaceId',
  'topicsMode',
] as const;

/** Fields that the server does not know stay empty. */
export function conversationRecordFromDetail(detail: ConversationDetail): LocalConversationRecord {
  const now = new Date().toISOString();
  const updatedAt = detail.updatedAt ?? now;
  const participantEntries = PARTICIPANT_COLUMNS.map(({ column, name }) => [
    column,
    detail.participant?.[name],
  ]);
  const source = {
    ...detail,
    ...(Object.fromEntries(participantEntries) as Partial<ParticipantColumns>),
    conversationId: detail.id,
    createdBy: '',
    createdAt: updatedAt,
    updatedAt,
    lastSyncAt: now,
    topicsMode: getTopicsMode(detail),
  };
  return fill(EMPTY_CHAT, source, FIELDS_FROM_SERVER);
}

function getTopicsMode({ topicsEnabled, topicsLayout }: ConversationDetail): string | null {
  if (topicsEnabled === undefined) return null;
  return topicsEnabled ? (topicsLayout ?? 'tabs') : '';
}

export function conversationDetailFromRecord(
  record: LocalConversationRecord,
  members: ConversationMember[],
): ConversationDetail {
  const { topicsMode } = record;
  const sharedFields = SERVER_FIELDS.map((name) => [name, record[name]]);
  return {
    ...(Object.fromEntries(sharedFields) as Pick<LocalConversationRecord, (typeof SERVER_FIELDS)[number]>),
    id: record.conversationId,
    spaceId: spaceIdOf(record),
    createdBy: record.createdBy,
    createdAt: record.createdAt,
    hasUnreadReaction: record.hasUnreadReaction,
    secret: record.secret,
    isMember: true,
    metadataVersion: record.metadataVersion ?? undefined,
    groupStateVersion: record.groupStateVersion ?? undefined,
    memberCount: record.memberCount ?? undefined,
    myRole: record.myRole ?? undefined,
    participant: record.participantId ? participantFromRecord(record) : null,
    members: members.length > 0 ? members : undefined,
    pinnedMessages: listOr([], parsePin)(parseJson(record.pinnedMessagesJson)),
    discussionsEnabled: record.discussionsEnabled === null ? undefined : record.discussionsEnabled === 1,
    ...(topicsMode === null
      ? {}
      : { topicsEnabled: topicsMode !== '', topicsLayout: topicsMode === 'list' ? 'list' : 'tabs' }),
  };
}

/** Returns the other person in a direct chat, with what the chat record stores about them. */
export function participantFromRecord(record: LocalConversationRecord): UserSummary {
  const person = Object.fromEntries(PARTICIPANT_COLUMNS.map(({ column, name }) => [name, record[column]]));
  return {
    ...(person as unknown as UserSummary),
    email: record.participantEmail ?? '',
    isOnline: record.participantIsOnline ?? false,
    messagingReady: true,
    readinessReason: 'READY',
  };
}
