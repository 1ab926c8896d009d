import { gifMediaUrl } from '@/api/gifs-api';
import { prepareForSend } from '@/features/media/picking/prepare';
import { MOST_STAGED, type StagedAttachment, stagedMedia } from '@/features/media/picking/staged';
import { outgoingVideoNote, outgoingVoice } from '@/features/media/recording/outgoing-recordings';
import type { VoiceMessage } from '@/features/media/recording/voice-recording';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { type ContactCard, encodeContactMessage } from '@/model/contents/contact';
import { encodeGifLinkMessage, isAllowedGifLinkUrl } from '@/model/contents/gif-link';
import { encodeLocationMessage, type SharedLocation } from '@/model/contents/location';
import { encodePollMessage, type Poll } from '@/model/contents/poll';
import { encodeStickerMessage, type StickerLink } from '@/model/contents/sticker';
import { plainMarkup } from '@/model/markup';
import type { PickedMedia, PictureFile } from '@/model/types/media';
import type { GifResult } from '@/model/types/stickers';
import type { MessageRow } from '@/model/types/timeline';
import type { RecordedVideo } from '@/platform/camera-types';
import { recordRecentGif } from '@/store/recent-gifs';
import { recordRecentSticker } from '@/store/recent-stickers';
import type { ChatView } from '../contract';
import { threadOfNewMessage } from '../threads/choose-topic';
import { giveBack, type NewMessage, sendInThread } from './send-message';
import { stageFiles } from './staging';

/** A message of its own beside the text in the composer. It answers what that text would have answered. */
export function takeReply(view: ChatView): string | null {
  const { replyTarget } = view.store.getState();
  view.store.setState({ errorLine: null, replyTarget: null });
  return replyTarget?.messageId ?? null;
}

async function send(view: ChatView, message: NewMessage, threadId = threadOfNewMessage(view)) {
  await sendInThread(view, message, threadId);
  view.timeline?.scrollToNewest();
}

export async function sendOrTell(
  view: ChatView,
  failure: string,
  makeMessage: () => Promise<NewMessage>,
): Promise<void> {
  const threadId = threadOfNewMessage(view);
  try {
    await send(view, await makeMessage(), threadId);
  } catch (error) {
    const reason = error instanceof Error && error.message;
    view.store.setState({ errorLine: reason ? `${failure}: ${reason}` : failure });
  }
}

/** Into the composer: the device had no place for the message. */
function comeBack(view: ChatView, text: string, files: StagedAttachment[] = []) {
  view.store.setState({ errorLine: 'Не удалось отправить сообщение — попробуйте ещё раз' });
  giveBack(view, text, files);
}

/**
 * Chosen in a sheet of its own, and sent at once. While a message is being changed, files and caption wait in the
 * composer.
 */
export async function handleSendPickedAttachments(
  view: ChatView,
  media: PickedMedia[],
  caption: string,
): Promise<void> {
  if (media.length === 0) return;
  const files = media.map(stagedMedia);
  if (view.store.getState().editTarget) {
    view.store.setState({ errorLine: null });
    if (caption) addCaption(view, caption);
    return stageFiles(view, files);
  }
  const replyToMessageId = takeReply(view);
  const threadId = threadOfNewMessage(view);
  for (let start = 0; start < files.length; start += MOST_STAGED) {
    const text = start === 0 ? plainMarkup(caption) : '';
    const attachments = await prepareForSend(files.slice(start, start + MOST_STAGED));
    try {
      await send(view, { text, replyToMessageId, attachments }, threadId);
    } catch {
      return comeBack(view, text, files.slice(start));
    }
  }
}

/** Below the text that is being changed, which waits in the view while the search has the composer's place. */
function addCaption({ composer, store }: ChatView, caption: string) {
  if (composer) return composer.addLine(caption);
  store.setState(({ editTarget }) => ({
    editTarget: editTarget && {
      ...editTarget,
      initialText: [editTarget.initialText, plainMarkup(caption)].filter(Boolean).join('\n'),
    },
  }));
}

/** A picture of the chat on which somebody has drawn. */
export function handleSendEdited(view: ChatView, picture: PictureFile, caption: string): Promise<void> {
  const name = `image-${Date.now()}.png`;
  return handleSendPickedAttachments(view, [{ ...picture, mime: 'image/png', name, kind: 'image' }], caption);
}

/** Written in a viewer: what the composer answers stays as it is. */
export async function sendTextReply(view: ChatView, { messageId }: MessageRow, text: string): Promise<void> {
  view.store.setState({ errorLine: null });
  try {
    await send(view, { text: plainMarkup(text), replyToMessageId: messageId });
  } catch {
    comeBack(view, plainMarkup(text));
  }
}

export const handleSendVoice = (view: ChatView, voice: VoiceMessage): Promise<void> =>
  sendVoice(view, voice, takeReply(view));

/** Spoken in a viewer. */
export function sendVoiceReply(
  view: ChatView,
  { messageId }: MessageRow,
  voice: VoiceMessage,
): Promise<void> {
  view.store.setState({ errorLine: null });
  return sendVoice(view, voice, messageId);
}

const sendVoice = (view: ChatView, voice: VoiceMessage, replyToMessageId: string | null) =>
  sendOrTell(view, 'Не удалось отправить голосовое сообщение', async () => ({
    text: '',
    replyToMessageId,
    attachments: [outgoingVoice(voice)],
  }));

export function handleSendVideoNote(
  view: ChatView,
  video: RecordedVideo,
  durationSeconds: number,
): Promise<void> {
  const replyToMessageId = takeReply(view);
  return sendOrTell(view, 'Не удалось отправить видеосообщение', async () => ({
    text: '',
    replyToMessageId,
    attachments: [await outgoingVideoNote(video, durationSeconds)],
  }));
}

/** As a link where everybody's app will take it for one, else as a picture of its own. */
export function handleSendGif(view: ChatView, gif: GifResult): Promise<void> {
  recordRecentGif(gif);
  const replyToMessageId = takeReply(view);
  const { id, title, gifUrl, previewUrl, width, height } = gif;
  const url = gifUrl || previewUrl;
  return sendOrTell(view, 'Не удалось отправить GIF', async () => {
    if (isAllowedGifLinkUrl(url) && width > 0 && height > 0) {
      return { text: encodeGifLinkMessage({ id, url, width, height, title }), replyToMessageId };
    }
    const type = gifUrl ? 'gif' : 'webp';
    const picture: OutgoingAttachment = {
      localUri: gifMediaUrl(url), // fetched before it is sealed
      name: `gif-${id}.${type}`,
      mime: `image/${type}`,
      kind: 'image',
      width,
      height,
    };
    return { text: '', replyToMessageId, attachments: [picture] };
  });
}

export function handleSendSticker(view: ChatView, sticker: StickerLink): Promise<void> {
  recordRecentSticker(sticker);
  const replyToMessageId = takeReply(view);
  return sendOrTell(view, 'Не удалось отправить стикер', async () => ({
    text: encodeStickerMessage(sticker),
    replyToMessageId,
  }));
}

export function handleSendContact(view: ChatView, card: ContactCard): Promise<void> {
  const replyToMessageId = takeReply(view);
  return sendOrTell(view, 'Не удалось отправить контакт', async () => ({
    text: encodeContactMessage(card),
    replyToMessageId,
  }));
}

export function handleSendLocation(view: ChatView, location: SharedLocation): Promise<void> {
  const replyToMessageId = takeReply(view);
  return sendOrTell(view, 'Не удалось отправить геопозицию', async () => ({
    text: encodeLocationMessage(location),
    replyToMessageId,
  }));
}

/** The pictures stand in the order of the options that have one. */
export async function handleSendPoll(view: ChatView, poll: Poll, pictures: StagedAttachment[]) {
  const replyToMessageId = takeReply(view);
  await sendOrTell(view, 'Не удалось отправить опрос', async () => ({
    text: encodePollMessage(poll),
    replyToMessageId,
    attachments: await prepareForSend(pictures),
  }));
}
