import { View } from 'react-native';
import { AttachmentImage, type ImageGallery } from '@/features/media/image';
import type { MessageAttachment } from '@/model/contents/attachments';
import { makeStyles } from '@/ui/theme/make-styles';
import { SIDE_GAP } from './lay-out-side-images';

const ROW_TILES = 3;

/** Lets the viewer page through all images of the entry. */
export const createImageGallery = (attachments: MessageAttachment[]) => (): ImageGallery => ({
  attachments,
  actionsByAttachment: attachments.map(() => null),
});

/** Images without text: one large, or the first three in a row. */
export function CardImages({ images, width }: { images: MessageAttachment[]; width: number }) {
  const styles = useStyles();
  const gallery = createImageGallery(images);
  const [first] = images;
  if (first && images.length === 1) {
    return <AttachmentImage attachment={first} maxWidth={width} gallery={gallery} />;
  }
  const size = Math.floor((width - (ROW_TILES - 1) * SIDE_GAP) / ROW_TILES);
  const hiddenCount = images.length - ROW_TILES;
  return (
    <View style={styles.row}>
      {images.slice(0, ROW_TILES).map((image, index) => (
        <AttachmentImage
          key={image.attachmentId}
          attachment={image}
          number={index + 1}
          size={size}
          gallery={gallery}
          overlayCount={index === ROW_TILES - 1 && hiddenCount > 0 ? hiddenCount : undefined}
        />
      ))}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', gap: SIDE_GAP },
}));
