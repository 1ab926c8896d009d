import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { finalAttachmentPath, uploadSourceFile } from '@/messaging/attachments/cache';
import { getStoredFileUri } from '@/platform/stored-files';
import { ImageView } from '@/ui/image-view';
import { MediaBlurPlaceholder } from '@/ui/placeholder';
import { CircularProgress } from '../circular-progress';
import { displayedImageIds, retainSentImage } from '../displayed-images';
import { getImageHeight, VIDEO_WIDTH } from '../media-sizes';
import { DimmedOverlay, StoppedUploadOverlay } from './dimmed-overlay';
import { CANCEL, FILE_UNAVAILABLE, type PreviewProps } from './preview-props';

export function PendingImage({ attachment, upload, onCancel, hideProgress, ...size }: PreviewProps) {
  const width = size.tileWidth ?? size.maxWidth ?? VIDEO_WIDTH;
  const height = size.tileHeight ?? getImageHeight(width, attachment);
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
        <StoppedUploadOverlay iconSize={20} text={upload.isLost ? FILE_UNAVAILABLE : undefined} />
      ) : hideProgress ? null : (
        <DimmedOverlay text={upload.sizeText}>
          <CircularProgress progress={upload.progress} size={36} label={CANCEL} onPress={onCancel} />
        </DimmedOverlay>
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
    displayedImageIds().add(attachmentId);
    // Only the URI of the picked file: that of the stored copy ends when the copy moves after sending.
    if (uri === pickedFrom) retainSentImage(attachmentId, uri);
  }, [isLoaded, attachmentId, uri, pickedFrom]);
  // The URI of a picked file ends with the page in which it was picked. The stored copy remains, and moves
  // once it has reached the server.
  useEffect(() => {
    if (!isGone) return;
    const findKept = async () => {
      const kept =
        (transferId && (await getStoredFileUri(uploadSourceFile(transferId)))) ||
        (attachmentId && (await getStoredFileUri(finalAttachmentPath({ attachmentId, name }))));
      if (kept) setUri(kept);
    };
    void findKept();
  }, [isGone, transferId, attachmentId, name]);
  return <ImageView uri={uri} onLoad={() => setLoaded(true)} onError={() => setGone(true)} />;
}

const styles = StyleSheet.create({
  frame: { maxWidth: '100%', overflow: 'hidden', borderRadius: 12 },
});
