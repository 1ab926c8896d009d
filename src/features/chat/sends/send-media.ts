import { gifMediaUrl } from '@/api/gifs-api';
import { AccountChangedError, createAccountWait } from '@/core/current-account';
import { prepareForSend } from '@/features/media/picking/prepare';
import {
  MAX_STAGED_FILES,
  restageAttachment,
  type StagedAttachment,
  stagePickedMedia,
} from '@/features/media/picking/staged-files';
import {
  createVideoNoteAttachment,
  createVoiceAttachment,
} from '@/features/media/recording/recording-attachments';
import type { VoiceMessage } from '@/features/media/recording/voice-recording';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { type ContactCard, encodeContactMessage } from '@/model/contents/contact';
import { encodeGifLinkMessage, isAllowedGifLinkUrl } from '@/model/contents/gif-link';
import { encodePollMessage, type Poll } from '@/model/contents/poll';
import { encodeStickerMessage, type StickerLink } from '@/model/contents/sticker';
import { plainMarkup } from '@/model/markup';
import type { ImageFile, PickedMedia } from '@/model/types/media';
import type { GifResult } from '@/model/types/stickers';
import type { RecordedVideo } from '@/platform/camera-types';
import { recordRecentGif } from '@/store/recent-gifs';
import { recordRecentSticker } from '@/store/recent-stickers';
import type { ChatView, ReplyTarget } from '../chat-view';
import { getThreadForNewMessage } from '../threads/choose-topic';
import { claimReply, sendAndScrollToNewest, sendContent, sendOrShowError } from './send-content';
import { getSendErrorMessage, returnToComposer } from './send-message';
import { stageFiles } from './staging';

/** Returns a message to the composer, because the device could not store it. */
function restoreFailedMessage(view: ChatView, error: unknown, text: string, files: StagedAttachment[] = []) {
  if (error instanceof AccountChangedError) return; // the draft would be the next user's
  view.store.setState({ errorLine: getSendErrorMessage(error) });
  returnToComposer(view, text, files);
}

/** Sends picked files immediately. During an edit, files and caption wait in the composer. */
export async function handleSendPickedAttachments(
  view: ChatView,
  media: PickedMedia[],
  caption: string,
): Promise<void> {
  if (media.length === 0) return;
  const files = media.map(stagePickedMedia);
  if (view.store.getState().editTarget) {
    view.store.setState({ errorLine: null });
    if (caption) addCaption(view, caption);
    return stageFiles(view, files);
  }
  const replyTo = claimReply(view);
  const threadId = getThreadForNewMessage(view, replyTo?.messageId);
  const waitForAccount = createAccountWait();
  for (let start = 0; start < files.length; start += MAX_STAGED_FILES) {
    const text = start === 0 ? plainMarkup(caption) : '';
    const attachments = await prepareForSend(files.slice(start, start + MAX_STAGED_FILES));
    if (!(await waitForAccount())) return;
    try {
      await sendAndScrollToNewest(view, { text, replyTo, attachments }, threadId);
    } catch (error) {
      return restoreFailedMessage(view, error, text, files.slice(start));
    }
  }
}

/** Adds the caption below the text being edited, which the view holds while search hides the composer. */
function addCaption({ composer, store }: ChatView, caption: string) {
  if (composer) return composer.addLine(caption);
  store.setState(({ editTarget }) => ({
    editTarget: editTarget && {
      ...editTarget,
      initialText: [editTarget.initialText, plainMarkup(caption)].filter(Boolean).join('\n'),
    },
  }));
}

/** Sends an image from the chat that the user has drawn on. */
export function handleSendEditedImage(view: ChatView, image: ImageFile, caption: string): Promise<void> {
  const name = `image-${Date.now()}.png`;
  return handleSendPickedAttachments(view, [{ ...image, mime: 'image/png', name, kind: 'image' }], caption);
}

/** Sends a reply written in a viewer, without affecting the reply in the composer. */
export async function sendTextReply(
  view: ChatView,
  replyTo: ReplyTarget | null,
  text: string,
): Promise<void> {
  view.store.setState({ errorLine: null });
  try {
    await sendAndScrollToNewest(view, { text: plainMarkup(text), replyTo });
  } catch (error) {
    restoreFailedMessage(view, error, plainMarkup(text));
  }
}

function stageRecording(view: ChatView, recording: OutgoingAttachment) {
  view.store.setState(({ staged }) => ({ staged: [...staged, restageAttachment(recording)] }));
}

/** A recording cannot be repeated: if the device could not store it, it waits in the composer. */
async function sendRecording(
  view: ChatView,
  failure: string,
  recording: OutgoingAttachment | Promise<OutgoingAttachment>,
  replyTo = claimReply(view),
): Promise<void> {
  const files = Promise.all([recording]);
  const isSent = await sendOrShowError(view, failure, { text: '', replyTo }, files);
  if (!isSent) stageRecording(view, await recording);
}

const VOICE_FAILURE = 'Не удалось отправить голосовое сообщение';

export const handleSendVoice = (view: ChatView, voice: VoiceMessage): Promise<void> =>
  sendRecording(view, VOICE_FAILURE, createVoiceAttachment(voice));

/** Sends a reply recorded in a viewer. */
export function sendVoiceReply(
  view: ChatView,
  replyTo: ReplyTarget | null,
  voice: VoiceMessage,
): Promise<void> {
  view.store.setState({ errorLine: null });
  return sendRecording(view, VOICE_FAILURE, createVoiceAttachment(voice), replyTo);
}

export const handleSendVideoNote = (
  view: ChatView,
  video: RecordedVideo,
  durationSeconds: number,
): Promise<void> =>
  sendRecording(
    view,
    'Не удалось отправить видеосообщение',
    createVideoNoteAttachment(video, durationSeconds),
  );

export async function stageVideoNote(view: ChatView, video: RecordedVideo, durationSeconds: number) {
  const waitForAccount = createAccountWait();
  const note = await createVideoNoteAttachment(video, durationSeconds);
  if (await waitForAccount()) stageRecording(view, note);
}

/** Sends a GIF as a link if every app will recognise it, otherwise as an image. */
export function handleSendGif(view: ChatView, gif: GifResult): Promise<void> {
  recordRecentGif(gif);
  const failure = 'Не удалось отправить GIF';
  const { id, title, gifUrl, previewUrl, width, height } = gif;
  const url = gifUrl || previewUrl;
  if (isAllowedGifLinkUrl(url) && width > 0 && height > 0) {
    return sendContent(view, failure, encodeGifLinkMessage({ id, url, width, height, title }));
  }
  const type = gifUrl ? 'gif' : 'webp';
  const image: OutgoingAttachment = {
    localUri: gifMediaUrl(url), // fetched before it is encrypted
    name: `gif-${id}.${type}`,
    mime: `image/${type}`,
    kind: 'image',
    width,
    height,
  };
  return sendContent(view, failure, '', [image]);
}

export function handleSendSticker(view: ChatView, sticker: StickerLink): Promise<void> {
  recordRecentSticker(sticker);
  return sendContent(view, 'Не удалось отправить стикер', encodeStickerMessage(sticker));
}

export const handleSendContact = (view: ChatView, card: ContactCard): Promise<void> =>
  sendContent(view, 'Не удалось отправить контакт', encodeContactMessage(card));

/** `images` are in the order of the options that have one. */
export const handleSendPoll = (view: ChatView, poll: Poll, images: StagedAttachment[]): Promise<void> =>
  sendContent(view, 'Не удалось отправить опрос', encodePollMessage(poll), prepareForSend(images));
