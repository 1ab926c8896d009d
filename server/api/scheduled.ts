/** Scheduling messages, changing and deleting them, and sending one early. */
import { randomUUID } from 'node:crypto';
import { findAccount } from '../core/accounts.ts';
import { assertValidMessageKey } from '../core/chat-keys.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, flag, integer, optionalTime, text } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { requireChatAccess } from './chat-access.ts';
import { type Chat, getHidingDeviceId, getPartnerId } from './chats.ts';
import { describeMessage } from './messages-envelopes.ts';
import { readEncryptedText, readMessageMetadata } from './messages-input.ts';
import { assertCanWrite } from './messages-rights.ts';
import {
  canHaveDiscussion,
  describeScheduled,
  notifyScheduledCanceled,
  notifyScheduledChange,
  postDueMessages,
  postScheduled,
  requireScheduled,
  type Scheduled,
  updateScheduled,
} from './scheduled-store.ts';
import type { Repeat } from './scheduled-times.ts';

const MINUTE_MS = 60_000;
const YEAR_MS = 366 * 24 * 60 * MINUTE_MS;
const MAX_MESSAGES_PER_CHAT = 100;
/** Per user across all chats: pending messages are returned in full. */
const MAX_BYTES = 20_000_000;
const MAX_REPEAT = 1000;

export const scheduledRoutes = defineRoutes((api) => {
  const path = '/conversations/:id/scheduled-messages';

  api.get('/scheduled-messages/summary', ({ core, account, deviceId }) => {
    const counts = core.db.all<{ conversationId: string; count: number }>(
      `SELECT conversationId, count(*) AS count FROM scheduled_messages
         JOIN conversations ON conversations.id = conversationId
        WHERE senderId = ? AND endedAt IS NULL
          AND spaceId NOT IN (SELECT spaceId FROM hidden_spaces WHERE deviceId = ?) GROUP BY conversationId`,
      account.id,
      getHidingDeviceId(core, deviceId),
    );
    return {
      countsByConversation: Object.fromEntries(counts.map((chat) => [chat.conversationId, chat.count])),
    };
  });

  api.get(path, ({ core, account, params }) => {
    requireChatAccess(core, params.id, account.id);
    return { scheduled: listScheduled(core, params.id, account.id).map(describeScheduled) };
  });

  api.large.post(path, ({ core, account, params, body, deviceId }) => {
    const chatAccess = requireChatAccess(core, params.id, account.id);
    const { chat } = chatAccess;
    const draft = { ...readMessageMetadata(core, account.id, deviceId, body), ...readEncryptedText(body) };
    const existing = core.db.one<Scheduled>(
      'SELECT * FROM scheduled_messages WHERE conversationId = ? AND senderId = ? AND clientMessageId = ?',
      chat.id,
      account.id,
      draft.clientMessageId,
    );
    if (existing) return { scheduled: describeScheduled(existing) };
    assertCanWrite(core, chatAccess, draft.threadId);
    assertValidMessageKey(core, chat.id, draft);
    const schedule = readSchedule(core, chat, account.id, body);
    assertWithinLimits(core, { conversationId: chat.id, ...draft });
    const values = {
      id: randomUUID(),
      conversationId: chat.id,
      ...draft,
      ...schedule,
      enableDiscussion: readEnableDiscussion(chat, body),
      createdAt: core.clock.iso(),
    };
    const names = Object.keys(values) as (keyof typeof values)[];
    const scheduled = core.db.one<Scheduled>(
      `INSERT INTO scheduled_messages (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')}) RETURNING *`,
      ...names.map((name) => values[name]),
    )!;
    notifyScheduledChange(core, 'created', scheduled);
    // The other user may already be online.
    postDueMessages(core);
    return { scheduled: describeScheduled(scheduled) };
  });

  api.large.patch(`${path}/:scheduledId`, ({ core, account, params, body }) => {
    const { chat } = requireChatAccess(core, params.id, account.id);
    const scheduled = requireScheduled(core, chat.id, account.id, params.scheduledId);
    const isRescheduled = body.trigger !== undefined || body.scheduledAt !== undefined;
    const changes: Partial<Scheduled> = {
      ...(isRescheduled
        ? { ...readSchedule(core, chat, account.id, { ...body, trigger: 'AT_TIME' }), failureReason: null }
        : {}),
      ...(body.ciphertext !== undefined ? readEncryptedText(body) : {}),
      ...(body.enableDiscussion !== undefined ? { enableDiscussion: readEnableDiscussion(chat, body) } : {}),
    };
    if (changes.ciphertext) {
      assertValidMessageKey(core, chat.id, { ...scheduled, ...changes });
      assertWithinLimits(core, { ...scheduled, ...changes });
    }
    if (Object.keys(changes).length === 0) return { scheduled: describeScheduled(scheduled) };
    const changed = updateScheduled(core, scheduled, changes);
    notifyScheduledChange(core, 'updated', changed);
    return { scheduled: describeScheduled(changed) };
  });

  api.delete(`${path}/:scheduledId`, ({ core, account, params }) => {
    const scheduled = requireScheduled(core, params.id, account.id, params.scheduledId);
    core.db.run('DELETE FROM scheduled_messages WHERE id = ?', scheduled.id);
    notifyScheduledCanceled(core, scheduled);
  });

  api.post(`${path}/:scheduledId/send-now`, ({ core, account, params }) => {
    const scheduled = requireScheduled(core, params.id, account.id, params.scheduledId);
    const { chatAccess, message } = postScheduled(core, scheduled);
    return { message: describeMessage(core, chatAccess, message) };
  });
});

function listScheduled(core: Core, conversationId: string, senderId: string) {
  return core.db.all<Scheduled>(
    `SELECT * FROM scheduled_messages WHERE conversationId = ? AND senderId = ? AND endedAt IS NULL
      ORDER BY scheduledAt IS NULL, scheduledAt, createdAt`,
    conversationId,
    senderId,
  );
}

type Draft = Pick<Scheduled, 'conversationId' | 'senderId' | 'ciphertext'> & Partial<Scheduled>;

/** For a new message, or one whose text changes. */
function assertWithinLimits(core: Core, draft: Draft) {
  const others = core.db.one<{ inChat: number; bytes: number }>(
    `SELECT count(*) FILTER (WHERE conversationId = ?) AS inChat,
            coalesce(sum(octet_length(ciphertext) + coalesce(octet_length(messageHeader), 0)), 0) AS bytes
       FROM scheduled_messages WHERE senderId = ? AND endedAt IS NULL AND id IS NOT ?`,
    draft.conversationId,
    draft.senderId,
    draft.id,
  )!;
  if (others.inChat >= MAX_MESSAGES_PER_CHAT || others.bytes + draft.ciphertext.length > MAX_BYTES) {
    throw fail(400, 'scheduled_limit_reached');
  }
}

/** Throws errors with codes for which clients have texts. */
function readSchedule(core: Core, chat: Chat, userId: string, body: Fields) {
  const trigger = text(body, 'trigger', { pattern: /^(AT_TIME|WHEN_ONLINE)$/ }) as Scheduled['trigger'];
  const repeat = readRepeat(body);
  if (trigger === 'WHEN_ONLINE') {
    if (repeat.repeatEvery !== null) throw fail(400, 'repeat_requires_at_time');
    if (chat.kind !== 'direct') throw fail(400, 'when_online_requires_direct');
    if (!findAccount(core, getPartnerId(chat, userId) ?? '')) throw fail(400, 'when_online_no_peer');
    return { trigger, ...repeat, firstAt: null, scheduledAt: null };
  }
  const scheduledAt = optionalTime(body, 'scheduledAt');
  if (!scheduledAt) throw fail(400, 'scheduled_at_required');
  if (scheduledAt < core.clock.iso(MINUTE_MS)) throw fail(400, 'schedule_too_soon');
  if (scheduledAt > core.clock.iso(YEAR_MS)) throw fail(400, 'schedule_too_far');
  if (repeat.repeatUntil && repeat.repeatUntil < scheduledAt) throw fail(400, 'repeat_invalid');
  return { trigger, ...repeat, firstAt: text(body, 'scheduledAt'), scheduledAt };
}

function readRepeat(body: Fields): Repeat {
  const providedFields = ['repeatEvery', 'repeatUnit', 'repeatCount', 'repeatUntil'].filter(
    (name) => body[name] != null,
  );
  if (providedFields.length === 0)
    return { repeatEvery: null, repeatUnit: null, repeatCount: null, repeatUntil: null };
  try {
    return {
      repeatEvery: integer(body, 'repeatEvery', { min: 1, max: MAX_REPEAT }),
      repeatUnit: text(body, 'repeatUnit', { pattern: /^(DAY|WEEK|MONTH)$/ }) as Repeat['repeatUnit'],
      repeatCount:
        body.repeatCount == null ? null : integer(body, 'repeatCount', { min: 1, max: MAX_REPEAT }),
      repeatUntil: optionalTime(body, 'repeatUntil') ?? null,
    };
  } catch {
    throw fail(400, 'repeat_invalid');
  }
}

function readEnableDiscussion(chat: Chat, body: Fields) {
  if (!flag(body, 'enableDiscussion', false)) return 0;
  if (!canHaveDiscussion(chat)) throw fail(400, 'discussions_not_available');
  return 1;
}
