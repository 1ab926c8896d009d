import { forThisAccount, LateAnswerError, ownUserId } from '@/core/this-account';
import { prepareForSend } from '@/features/media/picking/prepare';
import { stagedAgain } from '@/features/media/picking/staged';
import { outgoingVideoNote, outgoingVoice } from '@/features/media/recording/outgoing-recordings';
import type { VoiceMessage } from '@/features/media/recording/voice-recording';
import { openChatScreen, placeWatch, tellRefusal } from '@/features/navigation/open-chat';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { encodePollMessage } from '@/model/contents/poll';
import { plainMarkup } from '@/model/markup';
import type { FeedItem } from '@/model/types/feed';
import type { FeedAudience } from '@/model/types/messages';
import type { RecordedVideo } from '@/platform/camera-types';
import { appAlert } from '@/store/alert-store';
import { useFeedStore } from '@/store/feed-store';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import { useMessageStore } from '@/store/message-store';
import { unlessNoRoom } from '@/store/no-room';
import { openMyFeed } from '@/store/publish-to-feed';
import { feedReplyRoute, sendFeedReply } from '../actions/item-actions';
import { presentAudience } from './audience';
import { hasContent, useWrittenStore, type WrittenPiece, writtenFor } from './written';

/** Failed requests carry only a status code, so the alert quotes only errors with a readable message. */
function tell(title: string, error: unknown) {
  if (error instanceof LateAnswerError || tellRefusal(error)) return;
  const isInWords = error instanceof Error && error.name === 'Error' && error.message;
  const reason = isInWords ? error.message : 'Проверьте соединение и попробуйте снова.';
  appAlert(title, unlessNoRoom(error, reason));
}

/** Returns the number of the open sheet. Sending closes only the sheet it started from. */
function openSheet(): number | null {
  const { open, nonce } = useFeedStore.getState().composer;
  return open ? nonce : null;
}

function closeSheet(sheet: number | null) {
  if (sheet !== null && openSheet() === sheet) useFeedStore.getState().hideComposer();
}

async function publish(text: string, attachments: Promise<OutgoingAttachment[]>, feedAudience: FeedAudience) {
  const feed = await openMyFeed();
  const files = await forThisAccount(attachments);
  const options = { feedAudience, isKeptEnough: true };
  await useMessageStore.getState().sendMessage(feed, text, null, null, files, options);
}

/** Sends the poll first, as a separate post. */
async function sendPost({ key, text, staged, poll }: WrittenPiece, audience: FeedAudience) {
  const { takeOut } = useWrittenStore.getState();
  if (poll) {
    await publish(encodePollMessage(poll.poll), prepareForSend(poll.images), audience);
    takeOut({ key, poll });
  }
  if (text.trim() === '' && staged.length === 0) return;
  await publish(plainMarkup(text.trim()), prepareForSend(staged), audience);
  takeOut({ key, text, staged });
}

/** Returns the chat that received the reply. */
async function sendReply(target: FeedItem, { key, text }: WrittenPiece): Promise<string> {
  const source = useFeedStore.getState().conversations[target.conversationId];
  const route = feedReplyRoute(target, source, ownUserId());
  if (!source || !route) throw new Error('На эту запись больше нельзя ответить.');
  const { takeOut } = useWrittenStore.getState();
  const chatId = await forThisAccount(sendFeedReply(target, source, route, plainMarkup(text.trim())));
  useFeedStore.getState().markReplied(target.messageId);
  takeOut({ key, text });
  return chatId;
}

/** Opens the chat that received the reply, in the right topic. */
async function openAnswered({ conversationId, threadId }: FeedItem, chatId: string) {
  if (threadId && chatId === conversationId) useGroupTopicsStore.getState().select(chatId, threadId);
  await openChatScreen(chatId, { from: 'feed' });
}

/** Sends the written text as a reply to the entry, or as a post to the audience now shown above it. */
export async function sendWritten(target: FeedItem | null): Promise<void> {
  const written = useWrittenStore.getState();
  const piece = writtenFor(target, written);
  if (!hasContent(piece) || written.sending[piece.key]) return;
  const sheet = openSheet();
  const isStillHere = placeWatch();
  written.setSending(piece.key, true);
  try {
    if (target) {
      const chatId = await sendReply(target, piece);
      // A user who has moved on to something else stays there.
      const isWaiting = openSheet() === sheet && isStillHere();
      closeSheet(sheet);
      if (isWaiting) await openAnswered(target, chatId);
    } else {
      await sendPost(piece, presentAudience());
      closeSheet(sheet);
    }
  } catch (error) {
    tell(target ? 'Не удалось отправить' : 'Не удалось опубликовать', error);
  } finally {
    written.setSending(piece.key, false);
  }
}

/** Publishes a separate post, without any written text. What cannot be sent waits in the composer. */
async function publishRecording(title: string, file: OutgoingAttachment, audience: FeedAudience) {
  const sheet = openSheet();
  const { stage } = useWrittenStore.getState();
  try {
    await publish('', Promise.resolve([file]), audience);
    closeSheet(sheet);
  } catch (error) {
    tell(title, error);
    stage([stagedAgain(file)]);
  }
}

export const publishVoice = (voice: VoiceMessage, audience: FeedAudience) =>
  publishRecording('Не удалось отправить голосовое сообщение', outgoingVoice(voice), audience);

export async function publishVideoNote(video: RecordedVideo, durationSeconds: number): Promise<void> {
  const audience = presentAudience();
  const note = await outgoingVideoNote(video, durationSeconds);
  await publishRecording('Не удалось отправить видеосообщение', note, audience);
}

export async function keepVideoNote(video: RecordedVideo, durationSeconds: number): Promise<void> {
  const { stage } = useWrittenStore.getState();
  stage([stagedAgain(await outgoingVideoNote(video, durationSeconds))]);
}
