import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useStore } from 'zustand';
import type { ImageFile } from '@/model/types/media';
import type { ImageDimensions } from '@/platform/image-types';
import { useBackPress, useFocusTrap, useLayerFocus } from '@/ui/back-press';
import { Cover } from '@/ui/cover';
import { IconButton } from '@/ui/icon-button';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useUnsavedGuard } from '@/ui/unsaved-guard';
import { type Brush, useBrush } from './brush';
import { CropStage } from './crop-stage';
import { DrawStage } from './draw-stage';
import { createImageEditSession, type ImageEditSession } from './image-edit-session';
import { SendPreview } from './send-preview';
import { SizeSlider } from './size-slider';
import { Toolbar } from './toolbar';

interface ImageEditorProps {
  sourceUri: string;
  onClose(): void;
  /** Called with the image and its caption. */
  onSend?(image: ImageFile, caption: string): void;
  /** Called as soon as the image is finished, instead of showing the preview with its caption. */
  onDone?(image: ImageFile): void;
}

/** Covers the screen that opens it, which also unmounts it. */
export function ImageEditor(props: ImageEditorProps) {
  return (
    <Cover>
      <Editor key={props.sourceUri} {...props} />
    </Cover>
  );
}

function Editor({ sourceUri, onClose, onSend, onDone }: ImageEditorProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const [session] = useState(() => createImageEditSession(sourceUri));
  const { history, isBusy, crop, result } = useStore(session.store);
  const brush = useBrush();
  const layer = useRef<ComponentRef<typeof View>>(null);
  useLayerFocus(layer);
  useFocusTrap(layer, /* withArrows */ false);
  useEffect(() => {
    void session.load();
    return session.dispose;
  }, [session]);
  const confirmLeave = useUnsavedGuard(history.length > 1);
  const leave = () => confirmLeave(onClose);
  useBackPress(true, () => {
    if (result) session.closePreview();
    else if (crop) session.cancelCrop();
    else leave();
  });

  const finish = () => {
    brush.setPaletteOpen(false);
    void session.finish(onDone);
  };
  const openCrop = () => {
    brush.setPaletteOpen(false);
    session.openCrop();
  };
  return (
    <View ref={layer} style={styles.page} tabIndex={-1}>
      {result ? (
        <SendPreview
          image={result}
          onBack={session.closePreview}
          onSend={(caption) => session.send((image) => onSend?.(image, caption))}
        />
      ) : (
        <>
          <TopBar session={session} />
          <Stage session={session} brush={brush} />
          <View style={[styles.controls, { paddingBottom: bottom + 12 }]}>
            {crop ? (
              <CropBar session={session} />
            ) : (
              <>
                <Toolbar brush={brush} canCrop={history.length > 0 && !isBusy} onCrop={openCrop} />
                <ActionRow session={session} onClose={leave} onFinish={finish} />
              </>
            )}
          </View>
        </>
      )}
    </View>
  );
}

function TopBar({ session }: { session: ImageEditSession }) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const { history, crop, isBusy } = useStore(session.store);
  const isDisabled = history.length < 2 || isBusy;
  return (
    <View style={[styles.topBar, { marginTop: top }]}>
      {crop ? null : (
        <>
          <IconButton
            icon="rotate-ccw"
            size={22}
            color="#FFFFFF"
            backgroundSize={44}
            disabled={isDisabled}
            onPress={session.undo}
            label="Отменить"
          />
          <Pressable
            style={pressFade([styles.textButton, isDisabled && styles.disabled])}
            disabled={isDisabled}
            onPress={session.reset}
            accessibilityRole="button"
          >
            <Text style={styles.textButtonLabel}>Сбросить</Text>
          </Pressable>
        </>
      )}
    </View>
  );
}

function Stage({ session, brush }: { session: ImageEditSession; brush: Brush }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [size, setSize] = useState<ImageDimensions | null>(null);
  const { history, hasFailed, isBusy, crop } = useStore(session.store);
  const state = history.at(-1);
  const { tool, color, size: brushSize, setPaletteOpen } = brush;

  const renderContent = () => {
    if (hasFailed) return <Text style={styles.failed}>Не удалось открыть изображение</Text>;
    if (!size || !state) return <ActivityIndicator size="large" color={colors.accent} />;
    if (crop) {
      return <CropStage state={crop.draft} rect={crop.area} onRectChange={session.moveCrop} stage={size} />;
    }
    return (
      <>
        <DrawStage
          state={state}
          stage={size}
          tool={tool}
          color={color}
          brushSize={brushSize}
          onStroke={(stroke) => {
            setPaletteOpen(false);
            session.addStroke(stroke);
          }}
        />
        <View style={styles.slider}>
          <SizeSlider
            fraction={brush.sizeFraction}
            brushSize={brushSize}
            onChange={brush.setSizeFraction}
            color={tool === 'blur' ? '#FFFFFF' : color}
          />
        </View>
      </>
    );
  };
  return (
    <View style={styles.stage} onLayout={({ nativeEvent }) => setSize(nativeEvent.layout)}>
      {renderContent()}
      {isBusy && state ? (
        <View style={styles.busy}>
          <ActivityIndicator size="large" color="#FFFFFF" />
        </View>
      ) : null}
    </View>
  );
}

function CropBar({ session }: { session: ImageEditSession }) {
  const styles = useStyles();
  const isBusy = useStore(session.store, (state) => state.isBusy);
  return (
    <View style={styles.row}>
      <Pressable style={pressFade(styles.textButton)} onPress={session.cancelCrop} accessibilityRole="button">
        <Text style={styles.textButtonLabel}>Отмена</Text>
      </Pressable>
      <Pressable
        style={pressFade([styles.icon, styles.round, isBusy && styles.disabled])}
        disabled={isBusy}
        onPress={() => void session.rotateDraft()}
        accessibilityRole="button"
        accessibilityLabel="Повернуть на 90°"
      >
        <MaterialCommunityIcons name="rotate-left" size={24} color="#FFFFFF" />
      </Pressable>
      <Pressable
        style={pressFade([styles.textButton, isBusy && styles.disabled])}
        disabled={isBusy}
        onPress={() => void session.applyCrop()}
        accessibilityRole="button"
      >
        <Text style={[styles.textButtonLabel, styles.accent]}>Готово</Text>
      </Pressable>
    </View>
  );
}

interface ActionRowProps {
  session: ImageEditSession;
  onClose(): void;
  onFinish(): void;
}

function ActionRow({ session, onClose, onFinish }: ActionRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isDisabled = useStore(session.store, ({ history, isBusy }) => history.length === 0 || isBusy);
  return (
    <View style={styles.row}>
      <IconButton
        icon="x"
        size={26}
        color="#FFFFFF"
        backgroundSize={44}
        onPress={onClose}
        label="Закрыть редактор"
      />
      <IconButton
        icon="check"
        size={24}
        color={colors.onAccent}
        backgroundSize={44}
        backgroundColor={colors.accent}
        disabled={isDisabled}
        onPress={onFinish}
        label="Готово"
      />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  page: { ...StyleSheet.absoluteFill, zIndex: 1500, backgroundColor: '#000000', outlineWidth: 0 },
  topBar: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    height: 52,
    paddingHorizontal: 8,
  },
  icon: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 22 },
  round: { backgroundColor: 'rgba(255,255,255,0.14)' },
  textButton: { height: 44, justifyContent: 'center', paddingHorizontal: 12 },
  textButtonLabel: { color: '#FFFFFF', fontSize: 15, fontWeight: '600', textTransform: 'uppercase' },
  accent: { color: colors.accent },
  disabled: { opacity: 0.35 },
  stage: { flex: 1, alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  slider: {
    position: 'absolute',
    left: 4,
    top: 0,
    bottom: 0,
    justifyContent: 'center',
    pointerEvents: 'box-none',
  },
  busy: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0,0,0,0.35)',
  },
  failed: { color: '#FFFFFF', fontSize: 16 },
  controls: { gap: 8, paddingHorizontal: 12, paddingTop: 10 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    alignSelf: 'center',
    width: '100%',
    maxWidth: 560,
    height: 52,
  },
}));
