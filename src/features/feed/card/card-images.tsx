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
export function CardImages({ pictures, width }: { pictures: MessageAttachment[]; width: number }) {
  const styles = useStyles();
  const gallery = createImageGallery(pictures);
  const [first] = pictures;
  if (first && pictures.length === 1) {
    return <AttachmentImage attachment={first} maxWidth={width} gallery={gallery} />;
  }
  const size = Math.floor((width - (ROW_TILES - 1) * SIDE_GAP) / ROW_TILES);
  const more = pictures.length - ROW_TILES;
  return (
    <View style={styles.row}>
      {pictures.slice(0, ROW_TILES).map((picture, index) => (
        <AttachmentImage
          key={picture.attachmentId}
          attachment={picture}
          number={index + 1}
          size={size}
          gallery={gallery}
          overlayCount={index === ROW_TILES - 1 && more > 0 ? more : undefined}
        />
      ))}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', gap: SIDE_GAP },
}));
