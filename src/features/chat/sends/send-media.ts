import { gifMediaUrl } from '@/api/gifs-api';
import { prepareForSend } from '@/features/media/picking/prepare';
import { makeVideoThumbs } from '@/features/media/picking/previews';
import { MOST_STAGED, type StagedAttachment } from '@/features/media/picking/staged';
import type { VoiceMessage } from '@/features/media/recording/voice-recording';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { type ContactCard, encodeContactMessage } from '@/model/contents/contact';
import { encodeGifLinkMessage, isAllowedGifLinkUrl } from '@/model/contents/gif-link';
import { encodeLocationMessage, type SharedLocation } from '@/model/contents/location';
import { encodePollMessage, type Poll } from '@/model/contents/poll';
import { encodeStickerMessage, type StickerLink } from '@/model/contents/sticker';
import type { GifResult } from '@/model/types/stickers';
import { recordRecentGif } from '@/store/recent-gifs';
import { recordRecentSticker } from '@/store/recent-stickers';
import type { ChatView } from '../contract';
import { type NewMessage, sendInCurrentThread } from './send-message';
import { stageFiles } from './staging';

/** A message of its own beside the text in the composer. It answers what that text would have answered. */
function takeReply(view: ChatView): string | null {
  const { replyTarget } = view.store.getState();
  view.store.setState({ errorLine: null, replyTarget: null });
  return replyTarget?.messageId ?? null;
}

async function send(view: ChatView, message: NewMessage) {
  await sendInCurrentThread(view, message);
  view.timeline?.scrollToNewest();
}

async function sendOrTell(view: ChatView, failure: string, makeMessage: () => Promise<NewMessage>) {
  try {
    await send(view, await makeMessage());
  } catch (error) {
    const reason = error instanceof Error && error.message;
    view.store.setState({ errorLine: reason ? `${failure}: ${reason}` : failure });
  }
}

/** Chosen in a sheet of its own, and sent at once. Files for a message that is being changed wait in the composer. */
export async function handleSendPickedAttachments(
  view: ChatView,
  files: StagedAttachment[],
  caption: string,
): Promise<void> {
  if (files.length === 0) return;
  if (view.store.getState().editTarget) {
    view.store.setState({ errorLine: null });
    return stageFiles(view, files);
  }
  const replyToMessageId = takeReply(view);
  for (let start = 0; start < files.length; start += MOST_STAGED) {
    await send(view, {
      text: start === 0 ? caption : '',
      replyToMessageId,
      attachments: await prepareForSend(files.slice(start, start + MOST_STAGED)),
    });
  }
}

export function handleSendVoice(view: ChatView, { uri, ...sound }: VoiceMessage): Promise<void> {
  const replyToMessageId = takeReply(view);
  const voice: OutgoingAttachment = {
    ...sound,
    localUri: uri,
    name: `voice-${Date.now()}.m4a`,
    mime: 'audio/mp4',
    kind: 'audio',
    width: null,
    height: null,
  };
  return sendOrTell(view, 'Не удалось отправить голосовое сообщение', async () => ({
    text: '',
    replyToMessageId,
    attachments: [voice],
  }));
}

export function handleSendVideoNote(
  view: ChatView,
  { uri, durationSeconds }: { uri: string; durationSeconds: number },
): Promise<void> {
  const replyToMessageId = takeReply(view);
  return sendOrTell(view, 'Не удалось отправить видеосообщение', async () => {
    const note: OutgoingAttachment = {
      localUri: uri,
      name: `video-note-${Date.now()}.mp4`,
      mime: 'video/mp4',
      kind: 'video_note',
      width: 1,
      height: 1,
      ...(await makeVideoThumbs(uri)),
      durationSeconds, // the recorder knows it better
    };
    return { text: '', replyToMessageId, attachments: [note] };
  });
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
