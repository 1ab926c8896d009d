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

/** Size of every sample as displayed, in bytes. */
const FILE_SIZE = 3e6;

const IMAGE: Sample = { ...PHOTO, name: 'закат.jpg', kind: 'image' };
const VIDEO: Sample = { ...CLIP, name: 'озеро.mp4', kind: 'video' };
const PDF: Sample = {
  name: 'Список вещей.pdf',
  mime: 'application/pdf',
  kind: 'file',
  file: SAMPLE_PHOTO,
};
const UNCOMPRESSED_IMAGE: Sample = { ...PHOTO, name: 'закат без сжатия.jpg', kind: 'file' };
const SONG: Sample = { name: 'track 07.mp3', mime: 'audio/mpeg', kind: 'audio', file: SAMPLE_SONG };
const VOICE: Sample = { ...SONG, name: 'voice.mp3', waveform: WAVEFORM, durationSeconds: 14 };

const SAMPLES: Sample[] = [
  IMAGE,
  { ...PHOTO, name: 'закат.gif', mime: 'image/gif', kind: 'image' },
  VIDEO,
  { ...CLIP, name: 'тихое озеро.mp4', kind: 'video', gif: true },
  { ...CLIP, name: 'note.mp4', kind: 'video_note' },
  PDF,
  UNCOMPRESSED_IMAGE,
  { ...CLIP, name: 'озеро без сжатия.mp4', kind: 'file' },
  VOICE,
  SONG,
];

type FileState = TransferStatus | 'downloaded' | 'notDownloaded';

const INCOMING: Record<string, FileState> = {
  'На устройстве': 'downloaded',
  'Ещё не скачано': 'notDownloaded',
  Скачивается: 'in_progress',
  'Не скачалось': 'failed',
  Отменено: 'cancelled',
  'Удалено с устройства': 'completed',
};
const OUTGOING: Record<string, FileState> = {
  Отправляется: 'in_progress',
  'Не отправилось': 'failed',
  'Отправка отменена': 'cancelled',
};

const chatView = createChatView({ chatId: 'samples', embedded: true });
const transfers: Record<string, AttachmentTransfer> = {};
let lastId = 0;

function addTransfer(id: string, state: FileState) {
  if (state === 'downloaded' || state === 'notDownloaded') return;
  const progress = state === 'completed' ? 1 : 0.4;
  transfers[id] = {
    id,
    status: state,
    totalBytes: FILE_SIZE,
    completedBytes: FILE_SIZE * progress,
    plainSize: FILE_SIZE,
  } as AttachmentTransfer;
}

type Direction = 'incoming' | 'outgoing';

const createRow = (direction: Direction, fields: Partial<MessageRow>): MessageRow => ({
  ...contentFields(null),
  key: `sample-${++lastId}`,
  messageId: `sample-${lastId}`,
  clientMessageId: null,
  sequence: String(lastId),
  senderId: null,
  isOwn: direction === 'outgoing',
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

const storedFiles: { attachment: MessageAttachment; file: string }[] = [];

function createDeliveredMessage(
  samples: Sample[],
  state: FileState,
  direction: Direction,
  text: string | null = null,
): MessageRow {
  const attachments = samples.map(({ file, ...sample }): MessageAttachment => {
    const attachment = {
      ...sample,
      attachmentId: `sample-${++lastId}`,
      keyB64: 'AA==',
      size: FILE_SIZE,
      plainSize: FILE_SIZE,
    };
    addTransfer(attachment.attachmentId, state);
    if (state === 'downloaded' && file) storedFiles.push({ attachment, file });
    return attachment;
  });
  return createRow(direction, { attachments, renderText: text });
}

function createPendingMessage(samples: Sample[], state: FileState): MessageRow {
  const attachmentTransferIds = samples.map(() => `upload-${++lastId}`);
  for (const id of attachmentTransferIds) addTransfer(id, state);
  const pendingAttachments = samples.map(
    (sample): OutgoingAttachment => ({
      ...sample,
      localUri: `data:image/jpeg;base64,${SAMPLE_PHOTO}#${++lastId}`,
      width: sample.width ?? null,
      height: sample.height ?? null,
    }),
  );
  return createRow('outgoing', {
    messageId: null,
    sendStatus: 'pending',
    pendingAttachments,
    attachmentTransferIds,
  });
}

const transcripts: Record<string, TranscriptionEntry> = {};

function createTranscribedMessage(entry: TranscriptionEntry, direction: Direction): MessageRow {
  const row = createDeliveredMessage([VOICE], 'downloaded', direction);
  transcripts[row.attachments[0]!.attachmentId] = entry;
  return row;
}

const TAGS = { audioTitle: 'Мост в тумане', audioArtist: 'Эхо реки', audioCover: SAMPLE_PHOTO };

const createAlbum = (imageCount: number) => Array.from({ length: imageCount }, () => IMAGE);

const CHATS: Record<string, MessageRow[]> = {
  ...Object.fromEntries(
    Object.entries(INCOMING).map(([title, state]) => [
      title,
      [
        ...SAMPLES.map((sample) => createDeliveredMessage([sample], state, 'incoming')),
        ...(state === 'downloaded'
          ? SAMPLES.map((sample) => createDeliveredMessage([sample], state, 'outgoing'))
          : []),
      ],
    ]),
  ),
  ...Object.fromEntries(
    Object.entries(OUTGOING).map(([title, state]) => [
      title,
      [
        ...SAMPLES.map((sample) => createPendingMessage([sample], state)),
        createPendingMessage(createAlbum(4), state),
      ],
    ]),
  ),
  'Вместе и с текстом': [
    ...[2, 3, 5, 7, 10].map((imageCount) =>
      createDeliveredMessage(
        createAlbum(imageCount),
        'downloaded',
        imageCount % 2 === 0 ? 'outgoing' : 'incoming',
      ),
    ),
    createDeliveredMessage([IMAGE], 'downloaded', 'incoming', 'Закат вчера вечером'),
    createDeliveredMessage([VIDEO], 'downloaded', 'outgoing', 'А это озеро'),
    createDeliveredMessage([...createAlbum(2), PDF], 'downloaded', 'incoming', 'И список вещей'),
    createDeliveredMessage([PDF, UNCOMPRESSED_IMAGE], 'downloaded', 'outgoing'),
    createDeliveredMessage([{ ...SONG, ...TAGS, durationSeconds: 187 }, VOICE], 'downloaded', 'incoming'),
    createDeliveredMessage([VOICE, SONG], 'downloaded', 'outgoing', 'Это для вечера'),
  ],
  'Голосовые как текст': [
    createTranscribedMessage({ status: 'pending' }, 'incoming'),
    createTranscribedMessage(
      { status: 'done', text: 'Встретимся у моста, я уже выхожу из дома.' },
      'incoming',
    ),
    createTranscribedMessage({ status: 'done', text: 'Хорошо.' }, 'outgoing'),
    createTranscribedMessage({ status: 'failed' }, 'outgoing'),
  ],
};

/** Shows every kind of attachment in every transfer state, as in a chat. */
export function MediaSamples() {
  const styles = useStyles();
  const isReady = useSampleFiles();
  if (!isReady) return null;
  return (
    <ChatViewContext value={chatView}>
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
    const previousTransfers = useAttachmentTransferStore.getState();
    const noop = () => {};
    useAttachmentTransferStore.setState({
      transfers,
      startDownload: noop,
      retryDownload: noop,
      cancelTransfer: noop,
    });
    const previousTranscripts = useTranscriptionStore.getState();
    useTranscriptionStore.setState({
      byAttachmentId: transcripts,
      open: Object.fromEntries(Object.keys(transcripts).map((id) => [id, true])),
      request: async () => {},
      peek: noop,
    });
    const write = async () => {
      for (const { attachment, file } of storedFiles) {
        const stored = await openStoredFile(finalAttachmentPath(attachment));
        await stored.write(0, base64ToBytes(file));
        await stored.close();
      }
      setReady(true);
    };
    void write();
    return () => {
      useAttachmentTransferStore.setState(previousTransfers);
      useTranscriptionStore.setState(previousTranscripts);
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
