import { StyleSheet, View } from 'react-native';
import { AttachmentAudio } from '@/features/media/audio/attachment-audio';
import { AttachmentFile } from '@/features/media/file';
import { AttachmentVideo } from '@/features/media/video';
import { AttachmentVideoNote } from '@/features/media/video-note';
import {
  isAudioAttachment,
  isVideoAttachment,
  isVideoNoteAttachment,
  type MessageAttachment,
} from '@/model/contents/attachments';
import { getDisplayName, resolveAvatarUri } from '@/model/people';
import { useFeedStore } from '@/store/feed-store';

/** Keeps videos from filling a wide card. */
const MAX_VIDEO_WIDTH = 360;

interface CardFilesProps extends Omit<CardFileProps, 'file'> {
  files: MessageAttachment[];
}

/**
 * All attachments except images. They play and open here, because most entries have no chat that the user can
 * open.
 */
export function CardFiles({ files, ...card }: CardFilesProps) {
  return (
    <View style={styles.files}>
      {files.map((file) => (
        <CardFile key={file.attachmentId} file={file} {...card} />
      ))}
    </View>
  );
}

interface CardFileProps {
  file: MessageAttachment;
  senderId: string | null;
  /** Width of the card's content. */
  width: number;
}

function CardFile({ file, senderId, width }: CardFileProps) {
  const author = useFeedStore(({ users }) => (senderId ? users[senderId] : undefined));
  const videoWidth = Math.min(width, MAX_VIDEO_WIDTH);
  if (isAudioAttachment(file)) {
    return (
      <AttachmentAudio
        attachment={file}
        own={false}
        senderName={author && getDisplayName(author)}
        senderAvatarUri={author && resolveAvatarUri(author, author.avatarUrl)}
      />
    );
  }
  if (isVideoNoteAttachment(file))
    return <AttachmentVideoNote attachment={file} expandedWidth={videoWidth} />;
  if (isVideoAttachment(file)) return <AttachmentVideo attachment={file} maxWidth={videoWidth} />;
  return <AttachmentFile attachment={file} own={false} />;
}

const styles = StyleSheet.create({ files: { gap: 6 } });
