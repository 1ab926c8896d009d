import {
  AccountChangedError,
  createAccountCheck,
  createAccountWait,
  ownUserId,
  rejectIfAccountChanged,
} from '@/core/current-account';
import { prepareForSend } from '@/features/media/picking/prepare';
import { restageAttachment } from '@/features/media/picking/staged-files';
import {
  createVideoNoteAttachment,
  createVoiceAttachment,
} from '@/features/media/recording/recording-attachments';
import type { VoiceMessage } from '@/features/media/recording/voice-recording';
import { alertDirectChatRefusal } from '@/features/navigation/direct-chats';
import { createNavigationCheck, openChatScreen } from '@/features/navigation/open-chat';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { encodePollMessage } from '@/model/contents/poll';
import { plainMarkup } from '@/model/markup';
import type { FeedItem } from '@/model/types/feed';
import type { FeedAudience } from '@/model/types/messages';
import type { RecordedVideo } from '@/platform/camera-types';
import { appAlert } from '@/store/alert-store';
import { failureMessage } from '@/store/failure-message';
import { useFeedStore } from '@/store/feed-store';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import { useMessageStore } from '@/store/message-store';
import { openMyFeed } from '@/store/publish-to-feed';
import { feedReplyRoute, sendFeedReply } from '../actions/item-actions';
import { getCurrentAudience } from './audience';
import { type FeedDraft, getFeedDraft, hasContent, useFeedDraftStore } from './feed-draft-store';

/** Failed requests carry only a status code, so the alert quotes only errors with a readable message. */
function showError(title: string, error: unknown) {
  if (error instanceof AccountChangedError || alertDirectChatRefusal(error)) return;
  const hasReadableMessage = error instanceof Error && error.name === 'Error' && error.message;
  const reason = hasReadableMessage ? error.message : 'Проверьте соединение и попробуйте снова.';
  appAlert(title, failureMessage(error, reason));
}

/** Returns the `nonce` of the open sheet. Sending closes only the sheet it started from. */
function getOpenSheet(): number | null {
  const { open, nonce } = useFeedStore.getState().composer;
  return open ? nonce : null;
}

function closeSheet(nonce: number | null) {
  if (nonce !== null && getOpenSheet() === nonce) useFeedStore.getState().hideComposer();
}

async function publish(text: string, attachments: Promise<OutgoingAttachment[]>, feedAudience: FeedAudience) {
  const feed = await openMyFeed();
  const files = await rejectIfAccountChanged(attachments);
  const options = { feedAudience, resolvesOnceStored: true };
  await useMessageStore.getState().sendMessage(feed, text, null, null, files, options);
}

/** Sends the poll first, as a separate post. */
async function sendPost({ key, text, staged, poll }: FeedDraft, audience: FeedAudience) {
  const { removeSent } = useFeedDraftStore.getState();
  if (poll) {
    await rejectIfAccountChanged(
      publish(encodePollMessage(poll.poll), prepareForSend(poll.images), audience),
    );
    removeSent({ key, poll });
  }
  if (text.trim() === '' && staged.length === 0) return;
  await rejectIfAccountChanged(publish(plainMarkup(text.trim()), prepareForSend(staged), audience));
  removeSent({ key, text, staged });
}

/** Returns the id of the chat that received the reply. */
async function sendReply(target: FeedItem, { key, text }: FeedDraft): Promise<string> {
  const source = useFeedStore.getState().conversations[target.conversationId];
  const route = feedReplyRoute(target, source, ownUserId());
  if (!source || !route) throw new Error('На эту запись больше нельзя ответить.');
  const { removeSent } = useFeedDraftStore.getState();
  const chatId = await rejectIfAccountChanged(sendFeedReply(target, source, route, plainMarkup(text.trim())));
  useFeedStore.getState().markReplied(target.messageId);
  removeSent({ key, text });
  return chatId;
}

/** Opens the chat that received the reply, in the right topic. */
async function openRepliedChat({ conversationId, threadId }: FeedItem, chatId: string) {
  if (threadId && chatId === conversationId) useGroupTopicsStore.getState().select(chatId, threadId);
  await openChatScreen(chatId, { from: 'feed' });
}

/** Sends the written text as a reply to the entry, or as a post to the audience now shown above it. */
export async function sendDraft(target: FeedItem | null): Promise<void> {
  const draftStore = useFeedDraftStore.getState();
  const draft = getFeedDraft(target, draftStore);
  if (!hasContent(draft) || draftStore.sending[draft.key]) return;
  const sheet = getOpenSheet();
  const hasStayed = createNavigationCheck();
  draftStore.setSending(draft.key, true);
  try {
    if (target) {
      const chatId = await sendReply(target, draft);
      // A user who has moved on to something else stays there.
      const isUserWaiting = getOpenSheet() === sheet && hasStayed();
      closeSheet(sheet);
      if (isUserWaiting) await openRepliedChat(target, chatId);
    } else {
      await sendPost(draft, getCurrentAudience());
      closeSheet(sheet);
    }
  } catch (error) {
    showError(target ? 'Не удалось отправить' : 'Не удалось опубликовать', error);
  } finally {
    draftStore.setSending(draft.key, false);
  }
}

/**
 * Publishes a recording as a separate post without text. If that fails, attaches it to the post being
 * written.
 */
async function publishRecording(
  title: string,
  recording: OutgoingAttachment | Promise<OutgoingAttachment>,
  audience: FeedAudience,
) {
  const sheet = getOpenSheet();
  const isSameAccount = createAccountCheck();
  const waitForAccount = createAccountWait();
  try {
    await publish('', Promise.all([recording]), audience);
    if (isSameAccount()) closeSheet(sheet); // otherwise another sheet may have the same nonce
  } catch (error) {
    showError(title, error);
    if (await waitForAccount()) useFeedDraftStore.getState().stage([restageAttachment(await recording)]);
  }
}

export const publishVoice = (voice: VoiceMessage, audience: FeedAudience) =>
  publishRecording('Не удалось отправить голосовое сообщение', createVoiceAttachment(voice), audience);

export const publishVideoNote = (video: RecordedVideo, durationSeconds: number): Promise<void> =>
  publishRecording(
    'Не удалось отправить видеосообщение',
    createVideoNoteAttachment(video, durationSeconds),
    getCurrentAudience(),
  );

export async function stageVideoNote(video: RecordedVideo, durationSeconds: number): Promise<void> {
  const waitForAccount = createAccountWait();
  const note = await createVideoNoteAttachment(video, durationSeconds);
  if (await waitForAccount()) useFeedDraftStore.getState().stage([restageAttachment(note)]);
}
