import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { finalAttachmentPath, uploadSourceFile } from '@/messaging/attachments/cache';
import { getStoredFileUri } from '@/platform/stored-files';
import { ImageView } from '@/ui/image-view';
import { MediaBlurPlaceholder } from '@/ui/media-blur-placeholder';
import { CircularProgress } from '../circular-progress';
import { displayedImageIds, retainSentImage } from '../displayed-images';
import { getImageHeight, VIDEO_WIDTH } from '../media-sizes';
import { DimmedOverlay, StoppedUploadOverlay } from './dimmed-overlay';
import { CANCEL_LABEL, FILE_UNAVAILABLE, type PreviewProps } from './preview-props';

export function PendingImage({ attachment, upload, onCancel, hideProgress, ...size }: PreviewProps) {
  const width = size.tileWidth ?? size.maxWidth ?? VIDEO_WIDTH;
  const height = size.tileHeight ?? getImageHeight(width, attachment);
  return (
    <View style={[styles.frame, { width, height }]}>
      <MediaBlurPlaceholder seed={attachment.localUri} thumb={attachment.thumb} />
      <LocalImage
        pickedUri={attachment.localUri}
        name={attachment.name}
        transferId={size.transferId}
        attachmentId={upload.attachmentId}
      />
      {upload.isStopped ? (
        <StoppedUploadOverlay iconSize={20} text={upload.isLost ? FILE_UNAVAILABLE : undefined} />
      ) : hideProgress ? null : (
        <DimmedOverlay text={upload.sizeText}>
          <CircularProgress progress={upload.progress} size={36} label={CANCEL_LABEL} onPress={onCancel} />
        </DimmedOverlay>
      )}
    </View>
  );
}

interface LocalImageProps {
  pickedUri: string;
  name: string;
  transferId: string | null;
  /** Set once the server has assigned one. */
  attachmentId?: string | null;
}

function LocalImage({ pickedUri, name, transferId, attachmentId }: LocalImageProps) {
  const [uri, setUri] = useState(pickedUri);
  const [isLoaded, setLoaded] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    if (!isLoaded || !attachmentId) return;
    displayedImageIds().add(attachmentId);
    // Not the URI of the stored copy, which becomes invalid when the copy is moved after sending.
    if (uri === pickedUri) retainSentImage(attachmentId, uri);
  }, [isLoaded, attachmentId, uri, pickedUri]);
  // The URI of a picked file becomes invalid when the page is reloaded. The stored copy remains, and is moved
  // after sending.
  useEffect(() => {
    if (!hasFailed) return;
    const showStoredCopy = async () => {
      const storedUri =
        (transferId && (await getStoredFileUri(uploadSourceFile(transferId)))) ||
        (attachmentId && (await getStoredFileUri(finalAttachmentPath({ attachmentId, name }))));
      if (storedUri) setUri(storedUri);
    };
    void showStoredCopy();
  }, [hasFailed, transferId, attachmentId, name]);
  return <ImageView uri={uri} onLoad={() => setLoaded(true)} onError={() => setFailed(true)} />;
}

const styles = StyleSheet.create({
  frame: { maxWidth: '100%', overflow: 'hidden', borderRadius: 12 },
});
