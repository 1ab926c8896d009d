import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { finalAttachmentPath, uploadSourceFile } from '@/messaging/attachments/cache';
import { storedAddress } from '@/platform/stored-files';
import { Picture } from '@/ui/picture';
import { MediaBlurPlaceholder } from '@/ui/placeholder';
import { CircularProgress } from '../circular-progress';
import { pictureHeight, VIDEO_WIDTH } from '../media-sizes';
import { keepSentPicture, shownPictures } from '../shown-pictures';
import { CANCEL, LOST, type PreviewProps } from './preview-props';
import { StoppedVeil, Veil } from './veil';

export function PendingPicture({ attachment, upload, onCancel, hideProgress, ...size }: PreviewProps) {
  const width = size.tileWidth ?? size.maxWidth ?? VIDEO_WIDTH;
  const height = size.tileHeight ?? pictureHeight(width, attachment);
  return (
    <View style={[styles.frame, { width, height }]}>
      <MediaBlurPlaceholder seed={attachment.localUri} thumb={attachment.thumb} />
      <LocalPicture
        pickedFrom={attachment.localUri}
        name={attachment.name}
        transferId={size.transferId}
        attachmentId={upload.attachmentId}
      />
      {upload.isStopped ? (
        <StoppedVeil iconSize={20} text={upload.isLost ? LOST : undefined} />
      ) : hideProgress ? null : (
        <Veil text={upload.sizeText}>
          <CircularProgress progress={upload.progress} size={36} label={CANCEL} onPress={onCancel} />
        </Veil>
      )}
    </View>
  );
}

interface LocalPictureProps {
  pickedFrom: string;
  name: string;
  transferId: string | null;
  /** Set once the server has assigned one. */
  attachmentId?: string | null;
}

function LocalPicture({ pickedFrom, name, transferId, attachmentId }: LocalPictureProps) {
  const [uri, setUri] = useState(pickedFrom);
  const [isLoaded, setLoaded] = useState(false);
  const [isGone, setGone] = useState(false);
  useEffect(() => {
    if (!isLoaded || !attachmentId) return;
    shownPictures().add(attachmentId);
    // Only the URI of the picked file: that of the stored copy ends when the copy moves after sending.
    if (uri === pickedFrom) keepSentPicture(attachmentId, uri);
  }, [isLoaded, attachmentId, uri, pickedFrom]);
  // The URI of a picked file ends with the page in which it was picked. The stored copy remains, and moves
  // once it has reached the server.
  useEffect(() => {
    if (!isGone) return;
    const findKept = async () => {
      const kept =
        (transferId && (await storedAddress(uploadSourceFile(transferId)))) ||
        (attachmentId && (await storedAddress(finalAttachmentPath({ attachmentId, name }))));
      if (kept) setUri(kept);
    };
    void findKept();
  }, [isGone, transferId, attachmentId, name]);
  return <Picture uri={uri} onLoad={() => setLoaded(true)} onError={() => setGone(true)} />;
}

const styles = StyleSheet.create({
  frame: { maxWidth: '100%', overflow: 'hidden', borderRadius: 12 },
});
