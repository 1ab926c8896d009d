import { defineBackgroundTask, type TaskData } from '@/platform/background-tasks';
import {
  type ReadTaskData,
  type ReplyTaskData,
  readFinished,
  registerReadTask,
  registerReplyTask,
  replyFailed,
  replyFinished,
} from '@/session/native-push';
import { refreshBadgeFromServer } from '@/session/notifications';
import { hydrateSessionForHeadless } from '@/store/auth-store';
import { markConversationReadFromNotification } from '@/store/message-store';
import { createDevLogger } from '@/tools/dev-logger';
import { sendQuickReply } from './quick-reply';
import { writeSystemLog } from './system-log';

const log = createDevLogger('notification-actions');

export const NATIVE_REPLY_TASK = 'brantlow-native-reply';
export const NATIVE_READ_TASK = 'brantlow-native-read';

/** Handles the user's actions on the phone's own notifications while no screen is open. */
export function defineNotificationActionTasks() {
  const logError = (error: unknown) => log('registering a task failed', { error: String(error) });
  defineBackgroundTask(NATIVE_REPLY_TASK, runReplyTask);
  registerReplyTask(NATIVE_REPLY_TASK).catch(logError);
  defineBackgroundTask(NATIVE_READ_TASK, runReadTask);
  registerReadTask(NATIVE_READ_TASK).catch(logError);
}

async function runReplyTask(data: TaskData): Promise<void> {
  const { replyId, conversationId, text, messageId } = data as Partial<ReplyTaskData>;
  if (!replyId || !conversationId || !text) return;
  writeSystemLog('reply-task', 'start');
  try {
    if (!(await hydrateSessionForHeadless())) return; // the native module keeps it for the next sign-in
    const outcome = await sendQuickReply({
      replyId,
      conversationId,
      text,
      replyToMessageId: messageId ?? null,
    });
    writeSystemLog('reply-task', `outcome ${outcome}`);
    if (outcome === 'failed') replyFailed(replyId, conversationId, text);
    else replyFinished(replyId);
  } catch (error) {
    writeSystemLog('reply-task', `threw ${error instanceof Error ? error.message : error}`);
    replyFailed(replyId, conversationId, text);
  }
}

async function runReadTask(data: TaskData): Promise<void> {
  const { readId, conversationId, messageId } = data as Partial<ReadTaskData>;
  if (!readId || !conversationId) return;
  try {
    if (!(await hydrateSessionForHeadless())) {
      log('not signed in, the chat is not marked read');
    } else if (messageId) {
      await markConversationReadFromNotification(conversationId, messageId).catch((error) =>
        log('marking a chat read failed', { error: String(error) }),
      );
      await refreshBadgeFromServer('mark_read_action');
    }
  } catch (error) {
    log('the read task failed', { error: String(error) }); // opening the chat marks it as read
  } finally {
    readFinished(readId);
  }
}
