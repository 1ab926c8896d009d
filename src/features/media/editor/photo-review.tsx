import Feather from '@expo/vector-icons/Feather';
import { type ComponentProps, type ComponentRef, useEffect, useRef, useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useStore } from 'zustand';
import type { ImageFile } from '@/model/types/media';
import type { ImageDimensions } from '@/platform/image-types';
import { useBackPress, useFocusTrap, useLayerFocus } from '@/ui/back-press';
import { Cover } from '@/ui/cover';
import { IconButton } from '@/ui/icon-button';
import { pressFade } from '@/ui/press-fill';
import { askToLeave, useUnsavedGuard } from '@/ui/unsaved-guard';
import { FilterStrip } from './filter-strip';
import { FilteredImage } from './filtered-image';
import { ImageEditor } from './image-editor';
import { createPhotoReviewSession, type PhotoReviewSession } from './photo-review-session';

const MIN_SWIPE_UP = 40;

interface CapturedPhotoReviewProps {
  uri: string;
  onRetake(): void;
  onAttach(image: ImageFile): void;
  onClose(): void;
}

/** Review of a photo just taken, above the camera: filter it, draw on it, retake it or attach it. */
export function CapturedPhotoReview(props: CapturedPhotoReviewProps) {
  return (
    <Cover>
      <Review key={props.uri} {...props} />
    </Cover>
  );
}

function Review({ uri, onRetake, onAttach, onClose }: CapturedPhotoReviewProps) {
  const { top, bottom } = useSafeAreaInsets();
  const [review] = useState(() => createPhotoReviewSession(uri));
  const [isEditing, setEditing] = useState(false);
  const { image, isFilterPanelOpen } = useStore(review.store);
  const layer = useRef<ComponentRef<typeof View>>(null);
  useLayerFocus(layer);
  useFocusTrap(layer, /* withArrows */ false);
  useEffect(() => {
    void review.measure();
    return review.dispose;
  }, [review]);
  useUnsavedGuard(true); // a photo just taken is not saved anywhere yet
  // Only edits need a confirmation: these buttons return to the camera, where the photo can be taken again.
  const isChanged = image !== null && image.uri !== uri;
  const withConfirmation = (leave: () => void) => (isChanged ? () => askToLeave(leave) : leave);
  const close = withConfirmation(onClose);
  useBackPress(true, isFilterPanelOpen ? review.closeFilters : close);

  return (
    <View ref={layer} style={styles.page} tabIndex={-1}>
      <View style={[styles.topBar, { marginTop: top }]}>
        <IconButton icon="x" size={24} color="#FFFFFF" backgroundSize={44} label="Закрыть" onPress={close} />
        <IconButton
          icon="edit-2"
          size={24}
          color="#FFFFFF"
          backgroundSize={44}
          label="Редактировать"
          disabled={isFilterPanelOpen}
          onPress={image ? () => setEditing(true) : undefined}
        />
      </View>
      <Stage review={review} />
      <View style={[styles.bottom, { paddingBottom: bottom + 12 }]}>
        {isFilterPanelOpen ? (
          <FilterPanel review={review} />
        ) : (
          <View style={styles.row}>
            <TextButton icon="rotate-ccw" label="Переснять" onPress={withConfirmation(onRetake)} />
            <TextButton
              icon="paperclip"
              label="Прикрепить"
              disabled={!image}
              onPress={() => review.attach(onAttach)}
            />
          </View>
        )}
      </View>
      {isEditing && image ? (
        <ImageEditor
          sourceUri={image.uri}
          onClose={() => setEditing(false)}
          onDone={(edited) => {
            review.replace(edited);
            setEditing(false);
          }}
        />
      ) : null}
    </View>
  );
}

function Stage({ review }: { review: PhotoReviewSession }) {
  const [size, setSize] = useState<ImageDimensions | null>(null);
  const { image, isFilterPanelOpen, filter } = useStore(review.store);
  const swipe = usePanGesture({
    runOnJS: true,
    activeOffsetY: [-20, Number.MAX_SAFE_INTEGER], // only upwards
    failOffsetX: [-30, 30],
    onDeactivate: ({ translationY, canceled }) => {
      if (!canceled && translationY < -MIN_SWIPE_UP && !isFilterPanelOpen) review.openFilters();
    },
  });
  const scale = image && size ? Math.min(size.width / image.width, size.height / image.height) : 0;
  return (
    <GestureDetector gesture={swipe}>
      <View style={styles.stage} onLayout={({ nativeEvent }) => setSize(nativeEvent.layout)}>
        {image && size ? (
          <FilteredImage
            image={image}
            matrix={filter.matrix}
            box={{ width: image.width * scale, height: image.height * scale }}
          />
        ) : (
          <ActivityIndicator size="large" color="#FFFFFF" />
        )}
        {image && !isFilterPanelOpen ? (
          <Pressable style={pressFade(styles.hint)} onPress={review.openFilters} accessibilityRole="button">
            <Feather name="chevron-up" size={20} color="#FFFFFF" />
            <Text style={styles.hintText}>Проведите вверх для выбора фильтра</Text>
          </Pressable>
        ) : null}
      </View>
    </GestureDetector>
  );
}

function FilterPanel({ review }: { review: PhotoReviewSession }) {
  const { image, filter, isApplying } = useStore(review.store);
  return (
    <>
      {image ? <FilterStrip image={image} selected={filter} onSelect={review.selectFilter} /> : null}
      <View style={styles.row}>
        <TextButton label="Отменить" disabled={isApplying} onPress={review.closeFilters} />
        <TextButton
          label="Применить"
          disabled={isApplying}
          isBusy={isApplying}
          onPress={() => void review.applyFilter()}
        />
      </View>
    </>
  );
}

type IconName = ComponentProps<typeof Feather>['name'];

interface TextButtonProps {
  icon?: IconName;
  label: string;
  disabled?: boolean;
  isBusy?: boolean;
  onPress(): void;
}

function TextButton({ icon, label, disabled, isBusy, onPress }: TextButtonProps) {
  return (
    <Pressable
      style={pressFade(styles.textButton)}
      disabled={disabled}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={label}
    >
      {icon ? <Feather name={icon} size={20} color="#FFFFFF" /> : null}
      {isBusy ? <ActivityIndicator color="#FFFFFF" /> : <Text style={styles.textButtonLabel}>{label}</Text>}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  page: { ...StyleSheet.absoluteFill, backgroundColor: '#0B0F14', outlineWidth: 0 },
  topBar: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    height: 52,
    paddingHorizontal: 8,
  },
  stage: { flex: 1, alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  hint: {
    position: 'absolute',
    bottom: 12,
    alignItems: 'center',
    paddingHorizontal: 14,
    paddingVertical: 6,
    borderRadius: 16,
    backgroundColor: 'rgba(0,0,0,0.45)',
  },
  hintText: { color: '#FFFFFF', fontSize: 13 },
  bottom: { gap: 10, paddingTop: 12 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    alignSelf: 'center',
    width: '100%',
    maxWidth: 560,
    paddingHorizontal: 12,
  },
  textButton: {
    minWidth: 110,
    height: 44,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    paddingHorizontal: 16,
    borderRadius: 22,
    backgroundColor: 'rgba(255,255,255,0.14)',
  },
  textButtonLabel: { color: '#FFFFFF', fontSize: 16, fontWeight: '600' },
});
