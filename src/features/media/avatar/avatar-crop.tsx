import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { GestureDetector, GestureHandlerRootView } from 'react-native-gesture-handler';
import Animated from 'react-native-reanimated';
import type { AvatarSet } from '@/model/types/media';
import { encodeAreaAsBase64, getImageSize } from '@/platform/image-processing';
import type { ImageArea, ImageDimensions } from '@/platform/image-types';
import { appAlert } from '@/store/alert-store';
import { useAvatarCropStore } from '@/store/viewer-stores';
import { createDevLogger } from '@/tools/dev-logger';
import { ErrorLine } from '@/ui/error-line';
import { hitArea } from '@/ui/hit-area';
import { ImageView } from '@/ui/image-view';
import { ModalWindow } from '@/ui/modal-window';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { getCropArea, getCropStage } from './crop-geometry';
import { useCropGestures } from './use-crop-gestures';

const ZOOM_STEP = 0.3;
const SMALL_AVATAR = { width: 256, height: 256, quality: 0.6 };
const LARGE_AVATAR = { width: 800, height: 800, quality: 0.72 };

const log = createDevLogger('avatar-crop');

/** Lets the user crop an avatar for themselves, a group or a space. */
export function AvatarCropModal() {
  const session = useAvatarCropStore((state) => state.session);
  return session ? <CropView key={session.imageUri} imageUri={session.imageUri} /> : null;
}

async function encodeAvatar(uri: string, square: ImageArea): Promise<AvatarSet> {
  const [avatar, avatarFull] = await encodeAreaAsBase64(uri, square, [SMALL_AVATAR, LARGE_AVATAR]);
  const toDataUrl = (text: string | undefined) => `data:image/jpeg;base64,${text}`;
  return { avatar: toDataUrl(avatar), avatarFull: toDataUrl(avatarFull) };
}

function CropView({ imageUri }: { imageUri: string }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const size = useImageSize(imageUri);
  const cancel = () => useAvatarCropStore.getState().close();
  return (
    <ModalWindow label="Обрежьте фото" onRequestClose={cancel}>
      <GestureHandlerRootView style={styles.layer}>
        <Text style={styles.title} accessibilityRole="header">
          Обрежьте фото
        </Text>
        {size === 'loading' ? <ActivityIndicator color={colors.accent} /> : null}
        <ErrorLine text={size === 'unreadable' && 'Не удалось загрузить изображение'} style={styles.error} />
        {typeof size === 'string' ? (
          <CropButtons onCancel={cancel} />
        ) : (
          <CropStageView imageUri={imageUri} image={size} onCancel={cancel} />
        )}
      </GestureHandlerRootView>
    </ModalWindow>
  );
}

function useImageSize(uri: string) {
  const [size, setSize] = useState<ImageDimensions | 'loading' | 'unreadable'>('loading');
  useEffect(() => {
    getImageSize(uri).then(setSize, () => setSize('unreadable'));
  }, [uri]);
  return size;
}

interface CropStageViewProps {
  imageUri: string;
  image: ImageDimensions;
  onCancel(): void;
}

function CropStageView({ imageUri, image, onCancel }: CropStageViewProps) {
  const styles = useStyles();
  const stage = getCropStage(useWindowDimensions(), image);
  const layer = useRef<ComponentRef<typeof View>>(null);
  const crop = useCropGestures(layer, stage);
  const [isEncoding, setEncoding] = useState(false);

  const finish = async () => {
    const { session } = useAvatarCropStore.getState();
    setEncoding(true);
    const square = getCropArea(crop.getTransform(), stage, image);
    const result = await encodeAvatar(imageUri, square).catch((error) => {
      log('cropping failed', { error: String(error) });
      return null;
    });
    setEncoding(false);
    const { session: current, close } = useAvatarCropStore.getState();
    if (current !== session) return; // the dialog was closed in the meantime
    close(result);
    if (!result) appAlert('Не удалось обрезать фото', 'Попробуйте ещё раз или выберите другое.');
  };

  const imageLayout = {
    left: (stage.width - stage.baseWidth) / 2,
    top: (stage.height - stage.baseHeight) / 2,
    width: stage.baseWidth,
    height: stage.baseHeight,
  };
  return (
    <>
      <GestureDetector gesture={crop.gesture}>
        <View
          ref={layer}
          testID="avatar-stage"
          style={[styles.stage, { width: stage.width, height: stage.height }]}
        >
          <Animated.View style={[styles.image, imageLayout, crop.style]}>
            <ImageView uri={imageUri} />
          </Animated.View>
          <CircleMask diameter={stage.diameter} />
        </View>
      </GestureDetector>
      <View style={styles.zoomRow}>
        <ZoomButton sign="−" label="Уменьшить" onPress={() => crop.zoomBy(-ZOOM_STEP)} />
        <Text style={styles.hint}>Перетащите, чтобы выбрать область</Text>
        <ZoomButton sign="+" label="Увеличить" onPress={() => crop.zoomBy(ZOOM_STEP)} />
      </View>
      <CropButtons onCancel={onCancel} onFinish={() => void finish()} isEncoding={isEncoding} />
    </>
  );
}

/** Wide enough to reach the corners of every stage. */
const SHADE_WIDTH = 520;

/** Darkens everything outside the crop. */
function CircleMask({ diameter }: { diameter: number }) {
  const styles = useStyles();
  const outerDiameter = diameter + 2 * SHADE_WIDTH;
  return (
    <View style={styles.mask}>
      <View
        style={[
          styles.shade,
          { width: outerDiameter, height: outerDiameter, borderRadius: outerDiameter / 2 },
        ]}
      />
      <View style={[styles.outline, { width: diameter, height: diameter, borderRadius: diameter / 2 }]} />
    </View>
  );
}

function ZoomButton({ sign, label, onPress }: { sign: string; label: string; onPress(): void }) {
  const styles = useStyles();
  return (
    <Pressable
      {...hitArea(8)}
      accessibilityRole="button"
      accessibilityLabel={label}
      style={pressFade(styles.zoom)}
      onPress={onPress}
    >
      <Text style={styles.sign}>{sign}</Text>
    </Pressable>
  );
}

interface CropButtonsProps {
  onCancel(): void;
  /** Missing while there is nothing to crop. */
  onFinish?(): void;
  isEncoding?: boolean;
}

function CropButtons({ onCancel, onFinish, isEncoding }: CropButtonsProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isDisabled = !onFinish || isEncoding;
  return (
    <View style={styles.buttons}>
      <Pressable
        accessibilityRole="button"
        style={pressFade([styles.button, isEncoding && styles.disabled])}
        disabled={isEncoding}
        onPress={onCancel}
      >
        <Text style={styles.cancel}>Отмена</Text>
      </Pressable>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel="Обрезать"
        style={pressFade([styles.button, styles.finish, !onFinish && styles.disabled])}
        disabled={isDisabled}
        onPress={onFinish}
      >
        {isEncoding ? (
          <ActivityIndicator color={colors.onAccent} />
        ) : (
          <Text style={styles.finishText}>Обрезать</Text>
        )}
      </Pressable>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  layer: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 20,
    backgroundColor: 'rgba(11, 15, 20, 0.96)',
  },
  title: { color: '#FFFFFF', fontSize: 18, lineHeight: 24, fontWeight: '700' },
  error: { fontSize: 15 },
  stage: { overflow: 'hidden', backgroundColor: '#000000' },
  image: { position: 'absolute' },
  mask: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  shade: { position: 'absolute', borderWidth: SHADE_WIDTH, borderColor: 'rgba(0, 0, 0, 0.6)' },
  outline: { position: 'absolute', borderWidth: 2, borderColor: colors.accent },
  zoomRow: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
    width: '100%',
    maxWidth: 352,
    paddingHorizontal: 16,
  },
  zoom: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 20,
    backgroundColor: 'rgba(255, 255, 255, 0.14)',
  },
  sign: { color: '#FFFFFF', fontSize: 22, lineHeight: 26, fontWeight: '500' },
  hint: { flex: 1, color: 'rgba(255, 255, 255, 0.7)', fontSize: 13, lineHeight: 18, textAlign: 'center' },
  buttons: { flexDirection: 'row', gap: 12 },
  button: {
    minWidth: 132,
    height: 46,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 20,
    borderRadius: 23,
    backgroundColor: 'rgba(255, 255, 255, 0.14)',
  },
  finish: { backgroundColor: colors.accent },
  disabled: { opacity: 0.5 },
  cancel: { color: '#FFFFFF', fontSize: 15, fontWeight: '600' },
  finishText: { color: colors.onAccent, fontSize: 15, fontWeight: '600' },
}));
