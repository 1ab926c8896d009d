import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { base64ToBytes } from '@/crypto/encoding';
import { ChatViewContext } from '@/features/chat/chat-view';
import { ConversationRow } from '@/features/chat/timeline/conversation-row';
import { createChatView } from '@/features/chat/view/create-chat-view';
import { finalAttachmentPath } from '@/messaging/attachments/cache';
import type { MessageAttachment, OutgoingAttachment } from '@/model/contents/attachments';
import { contentFields } from '@/model/message-content';
import type { MessageRow } from '@/model/types/timeline';
import { openStoredFile } from '@/platform/stored-files';
import {
  type AttachmentTransfer,
  type TransferStatus,
  useAttachmentTransferStore,
} from '@/store/attachment-transfer-store';
import { type TranscriptionEntry, useTranscriptionStore } from '@/store/transcription-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { ChatWallpaper } from '@/ui/theme/wallpaper';
import { SAMPLE_CLIP, SAMPLE_PHOTO, SAMPLE_SONG, SAMPLE_THUMB } from './sample-files';

type Sample = Pick<MessageAttachment, 'name' | 'mime'> &
  Required<Pick<MessageAttachment, 'kind'>> &
  Partial<MessageAttachment> & { file?: string };

const PHOTO = { mime: 'image/jpeg', width: 240, height: 180, thumb: SAMPLE_THUMB, file: SAMPLE_PHOTO };
const CLIP = {
  mime: 'video/mp4',
  width: 160,
  height: 90,
  durationSeconds: 2,
  thumb: SAMPLE_THUMB,
  poster: SAMPLE_PHOTO,
  file: SAMPLE_CLIP,
};
const WAVEFORM = Array.from({ length: 48 }, (_, bar) => Math.abs(Math.sin(bar / 3) * Math.cos(bar / 11)));

const SONG: Sample = { name: 'track 07.mp3', mime: 'audio/mpeg', kind: 'audio', file: SAMPLE_SONG };
const VOICE: Sample = { ...SONG, name: 'voice.mp3', waveform: WAVEFORM, durationSeconds: 14 };

const SAMPLES: Sample[] = [
  { ...PHOTO, name: 'закат.jpg', kind: 'image' },
  { ...PHOTO, name: 'закат.gif', mime: 'image/gif', kind: 'image' },
  { ...CLIP, name: 'озеро.mp4', kind: 'video' },
  { ...CLIP, name: 'тихое озеро.mp4', kind: 'video', gif: true },
  { ...CLIP, name: 'note.mp4', kind: 'video_note' },
  { name: 'Список вещей.pdf', mime: 'application/pdf', kind: 'file', file: SAMPLE_PHOTO },
  { ...PHOTO, name: 'закат без сжатия.jpg', kind: 'file' },
  { ...CLIP, name: 'озеро без сжатия.mp4', kind: 'file' },
  VOICE,
  SONG,
];

type Way = TransferStatus | 'here' | 'untouched';

const INCOMING: Record<string, Way> = {
  'На устройстве': 'here',
  'Ещё не скачано': 'untouched',
  Скачивается: 'in_progress',
  'Не скачалось': 'failed',
  Отменено: 'cancelled',
  'Удалено с устройства': 'completed',
};
const OUTGOING: Record<string, Way> = {
  Отправляется: 'in_progress',
  'Не отправилось': 'failed',
  'Отправка отменена': 'cancelled',
};

const view = createChatView({ chatId: 'samples', embedded: true });
const transfers: Record<string, AttachmentTransfer> = {};
let count = 0;

function addTransfer(id: string, way: Way) {
  if (way === 'here' || way === 'untouched') return;
  const done = way === 'completed' ? 1 : 0.4;
  transfers[id] = {
    id,
    status: way,
    totalBytes: 3e6,
    completedBytes: 3e6 * done,
    plainSize: 3e6,
  } as AttachmentTransfer;
}

const message = (own: boolean, fields: Partial<MessageRow>): MessageRow => ({
  ...contentFields(null),
  key: `sample-${++count}`,
  messageId: `sample-${count}`,
  clientMessageId: null,
  sequence: String(count),
  senderId: null,
  isOwn: own,
  createdAt: '2026-12-23T12:40:00.000Z',
  editedAt: null,
  isDeleted: false,
  decodeStatus: 'decoded',
  replyToMessageId: null,
  forwardedFromSenderId: null,
  pendingAttachments: [],
  attachmentTransferIds: [],
  systemNoticeType: null,
  systemNoticePayload: null,
  sendStatus: 'delivered',
  retryCount: 0,
  errorMessage: null,
  reactions: [],
  discussionConversationId: null,
  discussionCommentCount: null,
  discussionUnreadCount: null,
  ...fields,
});

const arrived: { attachment: MessageAttachment; file: string }[] = [];

function received(samples: Sample[], way: Way, own: boolean, text: string | null = null): MessageRow {
  const attachments = samples.map(({ file, ...sample }): MessageAttachment => {
    const attachment = {
      ...sample,
      attachmentId: `sample-${++count}`,
      keyB64: 'AA==',
      size: 3e6,
      plainSize: 3e6,
    };
    addTransfer(attachment.attachmentId, way);
    if (way === 'here' && file) arrived.push({ attachment, file });
    return attachment;
  });
  return message(own, { attachments, renderText: text });
}

function sent(samples: Sample[], way: Way): MessageRow {
  const attachmentTransferIds = samples.map(() => `upload-${++count}`);
  for (const id of attachmentTransferIds) addTransfer(id, way);
  const pendingAttachments = samples.map(
    (sample): OutgoingAttachment => ({
      ...sample,
      localUri: `data:image/jpeg;base64,${SAMPLE_PHOTO}#${++count}`,
      width: sample.width ?? null,
      height: sample.height ?? null,
    }),
  );
  return message(true, { messageId: null, sendStatus: 'pending', pendingAttachments, attachmentTransferIds });
}

const transcripts: Record<string, TranscriptionEntry> = {};

function transcribed(entry: TranscriptionEntry, own: boolean): MessageRow {
  const row = received([VOICE], 'here', own);
  transcripts[row.attachments[0]!.attachmentId] = entry;
  return row;
}

const TAGS = { audioTitle: 'Мост в тумане', audioArtist: 'Эхо реки', audioCover: SAMPLE_PHOTO };

const album = (pictures: number) => Array.from({ length: pictures }, () => SAMPLES[0]!);

const CHATS: Record<string, MessageRow[]> = {
  ...Object.fromEntries(
    Object.entries(INCOMING).map(([title, way]) => [
      title,
      [...SAMPLES, ...(way === 'here' ? SAMPLES : [])].map((sample, index) =>
        received([sample], way, index >= SAMPLES.length),
      ),
    ]),
  ),
  ...Object.fromEntries(
    Object.entries(OUTGOING).map(([title, way]) => [
      title,
      [...SAMPLES.map((sample) => sent([sample], way)), sent(album(4), way)],
    ]),
  ),
  'Вместе и с текстом': [
    ...[2, 3, 5, 7, 10].map((pictures) => received(album(pictures), 'here', pictures % 2 === 0)),
    received([SAMPLES[0]!], 'here', false, 'Закат вчера вечером'),
    received([SAMPLES[2]!], 'here', true, 'А это озеро'),
    received([...album(2), SAMPLES[5]!], 'here', false, 'И список вещей'),
    received([SAMPLES[5]!, SAMPLES[6]!], 'here', true),
    received([{ ...SONG, ...TAGS, durationSeconds: 187 }, VOICE], 'here', false),
    received([VOICE, SONG], 'here', true, 'Это для вечера'),
  ],
  'Голосовые как текст': [
    transcribed({ status: 'pending' }, false),
    transcribed({ status: 'done', text: 'Встретимся у моста, я уже выхожу из дома.' }, false),
    transcribed({ status: 'done', text: 'Хорошо.' }, true),
    transcribed({ status: 'failed' }, true),
  ],
};

/** Shows every kind of attachment in every transfer state, as in a chat. */
export function MediaSamples() {
  const styles = useStyles();
  const isReady = useSampleFiles();
  if (!isReady) return null;
  return (
    <ChatViewContext value={view}>
      {Object.entries(CHATS).map(([title, rows]) => (
        <View key={title} style={styles.chat}>
          <ChatWallpaper />
          <Text style={styles.title}>{title}</Text>
          {rows.map((row) => (
            <ConversationRow key={row.key} row={row} />
          ))}
        </View>
      ))}
    </ChatViewContext>
  );
}

/** Stores the sample files where downloads are kept. Transfers do not progress, and no requests are sent. */
function useSampleFiles(): boolean {
  const [isReady, setReady] = useState(false);
  useEffect(() => {
    const former = useAttachmentTransferStore.getState();
    const stay = () => {};
    useAttachmentTransferStore.setState({
      transfers,
      startDownload: stay,
      retryDownload: stay,
      cancelTransfer: stay,
    });
    const formerTexts = useTranscriptionStore.getState();
    useTranscriptionStore.setState({
      byAttachmentId: transcripts,
      open: Object.fromEntries(Object.keys(transcripts).map((id) => [id, true])),
      request: async () => {},
      peek: stay,
    });
    const write = async () => {
      for (const { attachment, file } of arrived) {
        const stored = await openStoredFile(finalAttachmentPath(attachment));
        await stored.write(0, base64ToBytes(file));
        await stored.close();
      }
      setReady(true);
    };
    void write();
    return () => {
      useAttachmentTransferStore.setState(former);
      useTranscriptionStore.setState(formerTexts);
    };
  }, []);
  return isReady;
}

const useStyles = makeStyles((colors) => ({
  chat: { overflow: 'hidden', paddingVertical: 12, borderRadius: 14, backgroundColor: colors.chatBackground },
  title: {
    alignSelf: 'center',
    marginBottom: 8,
    paddingHorizontal: 12,
    paddingVertical: 5,
    overflow: 'hidden',
    borderRadius: 12,
    backgroundColor: colors.surfaceElevated,
    color: colors.textSecondary,
    fontSize: 12,
    fontWeight: '600',
  },
}));
