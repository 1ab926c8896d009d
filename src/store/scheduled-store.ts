import {
  cancelScheduledMessage,
  createScheduledMessage,
  describeError,
  getScheduledSummary,
  listScheduledMessages,
  type ScheduledMessageUpdateBody,
  sendScheduledMessageNow,
  updateScheduledMessage,
} from '@/api/scheduled-api';
import { createAccountStore } from '@/core/account-store';
import {
  AccountChangedError,
  createAccountGuard,
  isDecoyMode,
  rejectIfAccountChanged,
} from '@/core/current-account';
import { ensureDeviceRegistered } from '@/crypto/device-registration';
import { retryOnOutdatedKey } from '@/crypto/e2e-state';
import { buildEditedContent } from '@/model/contents/edited-content';
import type {
  ScheduledMessageEvent,
  ScheduledMessageRemovedEvent,
  ScheduledMessageSentEvent,
} from '@/model/server-events';
import type { ScheduledMessageRecord, ScheduleRepeat, ScheduleTrigger } from '@/model/types/scheduled';
import type { ConversationContext } from '@/model/types/timeline';
import { ApiError } from '@/session/api-client';
import { sendIdempotent } from '@/session/retries';
import { onChannelEvent, onServerEvent } from '@/session/server-events';
import { createDevLogger } from '@/tools/dev-logger';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import { useDraftStore } from './draft-store';
import { notifyScheduledSentInApp } from './scheduled-notice';
import { compareScheduled, encryptContent, type ScheduledMessage, toRow } from './scheduled-rows';

const log = createDevLogger('scheduled-messages');

export interface ScheduleRequest {
  /** May contain markup. */
  text: string;
  trigger: ScheduleTrigger;
  scheduledAt?: Date;
  repeat?: ScheduleRepeat | null;
  enableDiscussion?: boolean;
  replyToMessageId?: string;
  threadId?: string;
}

export interface ScheduleResult {
  ok: boolean;
  /** Message to display on failure. Absent if the account has changed. */
  error?: string;
}

export type ScheduledServerEvent =
  | ({ type: 'created' | 'updated' | 'failed' } & ScheduledMessageEvent)
  | ({ type: 'canceled' } & ScheduledMessageRemovedEvent)
  | ({ type: 'sent' } & ScheduledMessageSentEvent);

interface ScheduledMessageState {
  /** In the order of sending. Contains only chats whose list was requested. */
  byConversation: Record<string, ScheduledMessage[]>;
  countByConversation: Record<string, number>;
  loadingConversationId: string | null;
  loadSummary(): Promise<void>;
  /** Never rejects: on failure, the previous list stays, if there is one. */
  loadForConversation(conversationId: string): Promise<void>;
  schedule(context: ConversationContext, request: ScheduleRequest): Promise<ScheduleResult>;
  reschedule(
    context: ConversationContext,
    id: string,
    scheduledAt: Date,
    repeat?: ScheduleRepeat | null,
  ): Promise<ScheduleResult>;
  editText(context: ConversationContext, id: string, text: string): Promise<ScheduleResult>;
  setDiscussion(context: ConversationContext, id: string, isOn: boolean): Promise<ScheduleResult>;
  cancel(conversationId: string, id: string): Promise<ScheduleResult>;
  /** Throws if a message may still be sent. */
  cancelAll(conversationId: string): Promise<void>;
  sendNow(conversationId: string, id: string): Promise<ScheduleResult>;
  applyUpdate(
    context: ConversationContext,
    id: string,
    change: ScheduledMessageUpdateBody,
  ): Promise<ScheduleResult>;
  applyServerEvent(event: ScheduledServerEvent): void;
  reset(): void;
}

const EMPTY = { byConversation: {}, countByConversation: {}, loadingConversationId: null };
const EMPTY_TEXT: ScheduleResult = { ok: false, error: 'Пустое сообщение' };

/**
 * Messages that the server will send later. Responses, events and the summary report the same change in any
 * order, so the latest report about each ID is remembered: nothing counts twice, older reports are ignored.
 */
export const useScheduledMessageStore = createAccountStore<ScheduledMessageState>(
  (set, get) => {
    let lastReport = 0;
    /** The latest report about each message. */
    const reports = new Map<string, { number: number; exists: boolean }>();
    let lastSummaryRequest = 0;
    const responseGuard = createStaleResponseGuard();

    const hasNewerReport = (id: string, report: number) => (reports.get(id)?.number ?? 0) > report;

    function changeList(conversationId: string, change: (rows: ScheduledMessage[]) => ScheduledMessage[]) {
      set(({ byConversation, countByConversation }) => {
        const rows = change(byConversation[conversationId] ?? []).sort(compareScheduled);
        return {
          byConversation: { ...byConversation, [conversationId]: rows },
          countByConversation: { ...countByConversation, [conversationId]: rows.length },
        };
      });
    }

    /**
     * Returns the number of the report. `existedBefore` is only used if the message had no earlier report.
     */
    function recordReport(
      conversationId: string,
      id: string,
      { exists, existedBefore }: { exists: boolean; existedBefore: boolean },
    ): number {
      const existsInLastReport = reports.get(id)?.exists;
      lastReport += 1;
      reports.set(id, { number: lastReport, exists });
      responseGuard.invalidate(conversationId);
      const isListLoaded = get().byConversation[conversationId] !== undefined; // its length is the count
      if (isListLoaded || existsInLastReport === exists) return lastReport;
      const difference = Number(exists) - Number(existsInLastReport ?? existedBefore);
      set(({ countByConversation }) => ({
        countByConversation: {
          ...countByConversation,
          [conversationId]: Math.max(0, (countByConversation[conversationId] ?? 0) + difference),
        },
      }));
      // The last summary may already include this change.
      void get().loadSummary();
      return lastReport;
    }

    async function applyRecord(record: ScheduledMessageRecord, { isNew }: { isNew: boolean }) {
      const { id, conversationId } = record;
      const report = recordReport(conversationId, id, { exists: true, existedBefore: !isNew });
      if (!get().byConversation[conversationId]) return;
      const row = await toRow(record);
      // Texts take different times to decrypt: something newer may have been reported in the meantime.
      if (hasNewerReport(id, report) || !get().byConversation[conversationId]) return;
      changeList(conversationId, (rows) => [...rows.filter((other) => other.id !== id), row]);
    }

    function remove(conversationId: string, id: string) {
      recordReport(conversationId, id, { exists: false, existedBefore: true });
      if (get().byConversation[conversationId]?.some((row) => row.id === id)) {
        changeList(conversationId, (rows) => rows.filter((row) => row.id !== id));
      }
    }

    async function update(conversationId: string, id: string, change: ScheduledMessageUpdateBody) {
      const lastReportAtStart = lastReport;
      const record = await updateScheduledMessage(conversationId, id, change);
      const isListed = get().byConversation[conversationId]?.some((row) => row.id === id);
      if (isListed && !hasNewerReport(id, lastReportAtStart)) await applyRecord(record, { isNew: false });
    }

    async function attempt(action: () => Promise<unknown>): Promise<ScheduleResult> {
      try {
        await action();
        return { ok: true };
      } catch (error) {
        if (error instanceof AccountChangedError) return { ok: false };
        log('an action failed', { error: String(error) });
        return { ok: false, error: describeError(error) };
      }
    }

    return {
      ...EMPTY,

      async loadSummary() {
        lastSummaryRequest += 1;
        const request = lastSummaryRequest;
        try {
          const counts = await getScheduledSummary();
          // Outdated: another one was requested after a newer report.
          if (request !== lastSummaryRequest) return;
          const listLengths = Object.entries(get().byConversation).map(([id, rows]) => [id, rows.length]);
          set({ countByConversation: { ...counts, ...Object.fromEntries(listLengths) } });
        } catch (error) {
          log('loading the counts failed', { error: String(error) });
        }
      },

      async loadForConversation(conversationId) {
        if (isDecoyMode()) return changeList(conversationId, () => []);
        set({ loadingConversationId: conversationId });
        const readList = async () => Promise.all((await listScheduledMessages(conversationId)).map(toRow));
        try {
          await responseGuard.request(
            () => rejectIfAccountChanged(readList()),
            (rows) => {
              changeList(conversationId, () => rows);
              const remainingIds = rows.map(({ id }) => id);
              useDraftStore.getState().moveScheduledEditToDraft(conversationId, remainingIds);
            },
            conversationId,
          );
        } catch (error) {
          log('loading a list failed', { conversationId, error: String(error) });
        }
        set((state) =>
          state.loadingConversationId === conversationId ? { loadingConversationId: null } : state,
        );
      },

      async schedule(context, request) {
        const { text, trigger, scheduledAt, repeat, enableDiscussion, replyToMessageId, threadId } = request;
        if (!text.trim()) return EMPTY_TEXT;
        return attempt(async () => {
          const checkAccount = createAccountGuard();
          const { deviceId } = await ensureDeviceRegistered();
          const lastReportAtStart = lastReport;
          const requestKey = JSON.stringify([context.conversationId, request]);
          const post = (clientMessageId: string) =>
            retryOnOutdatedKey(context.conversationId, async () => {
              const encrypted = await encryptContent(context, text);
              checkAccount();
              return createScheduledMessage(context.conversationId, {
                clientMessageId,
                trigger,
                scheduledAt: scheduledAt?.toISOString(),
                repeatEvery: repeat?.every,
                repeatUnit: repeat?.unit,
                repeatCount: repeat?.count,
                repeatUntil: repeat?.until?.toISOString(),
                enableDiscussion,
                ...encrypted,
                senderDeviceId: deviceId,
                replyToMessageId,
                threadId,
              });
            });
          const record = await sendIdempotent(requestKey, post);
          if (!hasNewerReport(record.id, lastReportAtStart)) await applyRecord(record, { isNew: true });
        });
      },

      reschedule: (context, id, scheduledAt, repeat) =>
        get().applyUpdate(context, id, {
          trigger: 'AT_TIME',
          scheduledAt: scheduledAt.toISOString(),
          repeatEvery: repeat?.every ?? null,
          repeatUnit: repeat?.unit ?? null,
          repeatCount: repeat?.count ?? null,
          repeatUntil: repeat?.until?.toISOString() ?? null,
        }),

      async editText(context, id, text) {
        if (!text.trim()) return EMPTY_TEXT;
        const { conversationId } = context;
        return attempt(async () => {
          const checkAccount = createAccountGuard();
          // The list shows what else the message contains. It is missing when the edit was started before the
          // page reloaded.
          if (!get().byConversation[conversationId]) await get().loadForConversation(conversationId);
          const rows = get().byConversation[conversationId];
          if (!rows) throw new Error('the scheduled messages are not loaded');
          const editedMessage = rows.find((row) => row.id === id);
          await retryOnOutdatedKey(conversationId, async () => {
            const encrypted = await encryptContent(
              context,
              buildEditedContent(editedMessage?.renderText, text, []),
            );
            checkAccount();
            await update(conversationId, id, encrypted);
          }).catch(async (error) => {
            const wasSent = error instanceof ApiError && error.status === 404;
            // Turns the edited text into a draft.
            if (wasSent) await get().loadForConversation(conversationId);
            throw error;
          });
        });
      },

      setDiscussion: (context, id, enableDiscussion) => get().applyUpdate(context, id, { enableDiscussion }),

      applyUpdate: ({ conversationId }, id, change) => attempt(() => update(conversationId, id, change)),

      cancel: (conversationId, id) =>
        attempt(async () => {
          await cancelScheduledMessage(conversationId, id);
          get().applyServerEvent({ type: 'canceled', conversationId, scheduledMessageId: id });
        }),

      async cancelAll(conversationId) {
        for (const { id } of await listScheduledMessages(conversationId)) {
          try {
            await cancelScheduledMessage(conversationId, id);
          } catch (error) {
            if (!(error instanceof ApiError && error.status === 404)) throw error; // it has just been sent
          }
          get().applyServerEvent({ type: 'canceled', conversationId, scheduledMessageId: id });
        }
      },

      sendNow: (conversationId, id) =>
        attempt(async () => {
          const lastReportAtStart = lastReport;
          const message = await sendScheduledMessageNow(conversationId, id);
          // A repeating message may have been sent and scheduled again before this response.
          if (hasNewerReport(id, lastReportAtStart)) return;
          get().applyServerEvent({
            type: 'sent',
            conversationId,
            scheduledMessageId: id,
            messageId: message.id,
          });
        }),

      applyServerEvent(event) {
        if ('scheduled' in event) void applyRecord(event.scheduled, { isNew: event.type === 'created' });
        else remove(event.conversationId, event.scheduledMessageId);
      },

      reset: () => set(EMPTY),
    };
  },
  { load: (store) => store.getState().loadSummary() },
);

const scheduled = useScheduledMessageStore.getState;
onServerEvent('scheduled_message.created', (event) =>
  scheduled().applyServerEvent({ type: 'created', ...event }),
);
onServerEvent('scheduled_message.updated', (event) =>
  scheduled().applyServerEvent({ type: 'updated', ...event }),
);
onServerEvent('scheduled_message.failed', (event) =>
  scheduled().applyServerEvent({ type: 'failed', ...event }),
);
onServerEvent('scheduled_message.canceled', (event) =>
  scheduled().applyServerEvent({ type: 'canceled', ...event }),
);
onServerEvent('scheduled_message.sent', (event) => {
  const rows = scheduled().byConversation[event.conversationId];
  const caption = rows?.find((row) => row.id === event.scheduledMessageId)?.renderText;
  scheduled().applyServerEvent({ type: 'sent', ...event });
  void notifyScheduledSentInApp(event, caption).catch((error) =>
    log('showing the notice failed', { error: String(error) }),
  );
});
onChannelEvent('connected', () => {
  const { loadSummary, loadForConversation, byConversation } = scheduled();
  void loadSummary();
  // Nothing reported the changes to these lists while disconnected.
  for (const conversationId of Object.keys(byConversation)) void loadForConversation(conversationId);
});
