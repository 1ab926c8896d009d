import { type ReactNode, useEffect, useState } from 'react';
import { Animated, Text, View } from 'react-native';
import { AttachmentImage } from '@/features/media/image';
import type { MessageAttachment } from '@/model/contents/attachments';
import { makeStyles } from '@/ui/theme/make-styles';
import { createImageGallery } from './card-images';
import { SIDE_IMAGE_SIZE, type SideImagesLayout, TILE_STEP } from './lay-out-side-images';

const TILE_ANIMATION_MS = 180;
const OPENING_STEP_MS = 60;
const CLOSING_STEP_MS = 40;

interface SideImagesProps {
  images: MessageAttachment[];
  /** Null while only the first image is shown. */
  layout: SideImagesLayout | null;
  /** Already false while they collapse. */
  isOpen: boolean;
}

/** The images beside a text. They move out from under the first one when the text is expanded. */
export function SideImages({ images, layout, isOpen }: SideImagesProps) {
  const styles = useStyles();
  const tileCount = layout?.tileCount ?? 1;
  const visibleCount = isOpen ? tileCount : 1;
  const hiddenCount = images.length - visibleCount;
  return (
    <View style={[styles.column, { height: layout?.columnHeight ?? SIDE_IMAGE_SIZE }]}>
      {images.slice(0, tileCount).map((image, index) => {
        const tile = (
          <>
            <AttachmentImage attachment={image} size={SIDE_IMAGE_SIZE} gallery={createImageGallery(images)} />
            {index === visibleCount - 1 && hiddenCount > 0 ? <CornerFade label={`+${hiddenCount}`} /> : null}
          </>
        );
        return index === 0 ? (
          <View key={image.attachmentId} style={styles.first}>
            {tile}
          </View>
        ) : (
          <SideTile key={image.attachmentId} index={index} tileCount={tileCount} isOpen={isOpen}>
            {tile}
          </SideTile>
        );
      })}
    </View>
  );
}

interface SideTileProps {
  index: number;
  tileCount: number;
  isOpen: boolean;
  children: ReactNode;
}

/** Moves from under the first tile to its own position. The upper tiles move first, and return last. */
function SideTile({ index, tileCount, isOpen, children }: SideTileProps) {
  const styles = useStyles();
  const [progress] = useState(() => new Animated.Value(0));
  useEffect(() => {
    const animation = Animated.timing(progress, {
      toValue: isOpen ? 1 : 0,
      duration: TILE_ANIMATION_MS,
      delay: isOpen ? (index - 1) * OPENING_STEP_MS : (tileCount - 1 - index) * CLOSING_STEP_MS,
      useNativeDriver: true,
    });
    animation.start();
    return () => animation.stop();
  }, [progress, isOpen, index, tileCount]);
  const top = index * TILE_STEP;
  const translateY = progress.interpolate({ inputRange: [0, 1], outputRange: [-top, 0] });
  return (
    <Animated.View
      style={[
        styles.tile,
        { top, zIndex: tileCount - index, opacity: progress, transform: [{ translateY }] },
      ]}
      pointerEvents={isOpen ? 'auto' : 'none'}
    >
      {children}
    </Animated.View>
  );
}

/** The number of further images, in the darkened corner of a tile. */
function CornerFade({ label }: { label: string }) {
  const styles = useStyles();
  return (
    <View style={styles.fade}>
      <Text style={styles.count} allowFontScaling={false}>
        {label}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  column: { width: SIDE_IMAGE_SIZE },
  first: { zIndex: 10 },
  tile: { position: 'absolute', left: 0 },
  fade: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    width: 64,
    height: 44,
    alignItems: 'flex-end',
    justifyContent: 'flex-end',
    paddingRight: 8,
    paddingBottom: 4,
    borderBottomRightRadius: 12,
    backgroundImage:
      'radial-gradient(64px 44px at 100% 100%, rgba(0,0,0,0.7), rgba(0,0,0,0.35) 55%, rgba(0,0,0,0))',
    pointerEvents: 'none',
  },
  count: { color: '#FFFFFF', fontSize: 12, fontWeight: '700' },
}));
