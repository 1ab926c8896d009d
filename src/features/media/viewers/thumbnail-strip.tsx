import { type ComponentRef, memo, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import type { MessageAttachment } from '@/model/contents/attachments';
import { ImageView } from '@/ui/image-view';
import { useSnapScrolling } from '@/ui/snap-scrolling';
import { useStableCallback } from '@/ui/use-stable-callback';
import { useAttachmentFile } from '../use-attachment-file';
import { getMiddleTile, getTilesToRender, THUMBNAIL_STEP, TILE_SIZE } from './thumbnail-positions';

const RELOAD_DELAY_MS = 600;
const MAX_RELOADS = 3;

interface ThumbnailStripProps {
  attachments: MessageAttachment[];
  /** Attachments whose tiles are empty. */
  deletedIds: ReadonlySet<string>;
  /** Index of the current image. */
  index: number;
  width: number;
  onSelect(index: number): void;
}

/** All images in a row. Tapping one or scrolling the row jumps to an image. */
export function ThumbnailStrip({ attachments, deletedIds, index, width, onSelect }: ThumbnailStripProps) {
  const count = attachments.length;
  const strip = useRef<ComponentRef<typeof ScrollView>>(null);
  /** The image that is selected, and that the strip is at or scrolling to. */
  const lastIndex = useRef<number | null>(null);
  const [middleTile, setMiddleTile] = useState(index);
  const [initialOffset] = useState({ x: index * THUMBNAIL_STEP, y: 0 });
  const select = useStableCallback(onSelect);

  useLayoutEffect(() => {
    const isOpening = lastIndex.current === null;
    lastIndex.current = index; // scrolling there must not select anything
    strip.current?.scrollTo({ x: index * THUMBNAIL_STEP, animated: !isOpening });
  }, [index]);

  const { listProps } = useSnapScrolling(
    THUMBNAIL_STEP,
    (offset, isSettled, isUserScroll) => {
      if (!isSettled) return;
      // Without a user's scroll, the strip is on its way to the current image. A busy browser may stop
      // earlier.
      const newIndex = isUserScroll ? getMiddleTile(offset, count) : (lastIndex.current ?? index);
      if (offset !== newIndex * THUMBNAIL_STEP) strip.current?.scrollTo({ x: newIndex * THUMBNAIL_STEP });
      if (newIndex === lastIndex.current) return;
      lastIndex.current = newIndex;
      onSelect(newIndex);
    },
    'x',
  );
  const [first, last] = getTilesToRender(middleTile, width, count);
  return (
    <ScrollView
      ref={strip}
      horizontal
      {...listProps}
      style={[listProps.style, styles.strip]}
      contentContainerStyle={{ paddingHorizontal: Math.max(0, (width - TILE_SIZE) / 2) }}
      contentOffset={initialOffset}
      showsHorizontalScrollIndicator={false}
      scrollEventThrottle={32}
      onScroll={(event) => {
        listProps.onScroll?.(event);
        setMiddleTile(getMiddleTile(event.nativeEvent.contentOffset.x, count));
      }}
      keyboardShouldPersistTaps="always"
    >
      <View style={{ width: (count - 1) * THUMBNAIL_STEP + TILE_SIZE, height: TILE_SIZE }}>
        {attachments.slice(first, last + 1).map((attachment, sliceIndex) => {
          const tile = first + sliceIndex;
          return (
            <View key={tile} style={[styles.tileContainer, { left: tile * THUMBNAIL_STEP }]}>
              <StripThumb
                attachment={attachment}
                isDeleted={deletedIds.has(attachment.attachmentId)}
                index={tile}
                label={`${tile + 1} из ${count}`}
                active={tile === index}
                onSelect={select}
              />
            </View>
          );
        })}
      </View>
    </ScrollView>
  );
}

interface StripThumbProps {
  attachment: MessageAttachment;
  isDeleted: boolean;
  index: number;
  /** For screen readers. */
  label: string;
  active: boolean;
  onSelect(index: number): void;
}

/** Shows the file if it is on the device, or else the preview from the message. Downloads nothing. */
const StripThumb = memo(function StripThumb(props: StripThumbProps) {
  const { attachment, isDeleted, index, label, active, onSelect } = props;
  const { uri } = useAttachmentFile(attachment);
  const { isHidden, reloads, onError } = useReloads();
  return (
    <Pressable
      style={[styles.tile, active ? null : styles.faint]}
      onPress={() => onSelect(index)}
      accessibilityRole="button"
      accessibilityLabel={label}
      aria-current={active}
    >
      {attachment.thumb && !isDeleted ? (
        <ImageView uri={`data:image/jpeg;base64,${attachment.thumb}`} syncDecoding />
      ) : null}
      {uri && !isHidden && !isDeleted ? (
        <ImageView key={`${uri} ${reloads}`} uri={uri} onError={onError} />
      ) : null}
      {active ? <View style={styles.ring} /> : null}
    </Pressable>
  );
});

/** Reloads an image that could not be displayed, up to three times. */
function useReloads() {
  const [reloads, setReloads] = useState(0);
  const [isHidden, setHidden] = useState(false);
  useEffect(() => {
    if (!isHidden || reloads === MAX_RELOADS) return;
    const timer = setTimeout(() => {
      setReloads(reloads + 1);
      setHidden(false);
    }, RELOAD_DELAY_MS);
    return () => clearTimeout(timer);
  }, [isHidden, reloads]);
  return { isHidden, reloads, onError: () => setHidden(true) };
}

const styles = StyleSheet.create({
  strip: { flexGrow: 0, marginBottom: 10 },
  tileContainer: { position: 'absolute', top: 0 },
  tile: {
    width: TILE_SIZE,
    height: TILE_SIZE,
    overflow: 'hidden',
    borderRadius: 8,
    backgroundColor: 'rgba(255,255,255,0.08)',
  },
  faint: { opacity: 0.55 },
  ring: {
    ...StyleSheet.absoluteFill,
    borderWidth: 2,
    borderColor: '#FFFFFF',
    borderRadius: 8,
    pointerEvents: 'none',
  },
});
