import Feather from '@expo/vector-icons/Feather';
import { LinearGradient } from 'expo-linear-gradient';
import { type ComponentProps, useEffect, useMemo, useRef, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import {
  GestureDetector,
  GestureHandlerRootView,
  useCompetingGestures,
  usePanGesture,
  useTapGesture,
} from 'react-native-gesture-handler';
import { useSharedValue, withDecay } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import Svg from 'react-native-svg';
import { scheduleOnRN } from 'react-native-worklets';
import { IconButton } from '@/ui/icon-button';
import { ModalWindow } from '@/ui/modal-window';
import { pressFade } from '@/ui/press-fill';
import { shareLink } from '../share-link';
import { getCardFrame } from './card-frame';
import { EmojiField } from './emoji-field';
import { qrCardHeight } from './qr-card';
import { QrCardShape } from './qr-card-shape';
import { QrImage } from './qr-image';
import type { QrImageHandle } from './qr-image-props';
import { QrLinkScannerModal } from './qr-link-scanner-modal';
import { createQrMatrix } from './qr-matrix';
import { QrPanel, type QrPanelKind } from './qr-panels';
import {
  DEFAULT_QR_STYLE,
  getCachedQrStyle,
  loadQrStyle,
  MAX_EMOJIS,
  type QrStyle,
  saveQrStyle,
} from './qr-style';
import { findQrTheme } from './qr-themes';
import { saveImage } from './save-image';

interface ShareQrModalProps {
  /** Content of the code. */
  link: string;
  /** Text below the code. */
  label: string;
  onClose(): void;
}

/** Manages the style of the screen, and saves it whenever the wallpaper comes to rest. */
function useQrStyle() {
  const [{ themeKey, emojis }, setStyle] = useState<Pick<QrStyle, 'themeKey' | 'emojis'>>(
    () => getCachedQrStyle() ?? DEFAULT_QR_STYLE,
  );
  const offsetX = useSharedValue(getCachedQrStyle()?.ox ?? 0);
  const offsetY = useSharedValue(getCachedQrStyle()?.oy ?? 0);
  useEffect(() => {
    if (getCachedQrStyle()) return;
    let isCurrent = true;
    void loadQrStyle().then((style) => {
      if (!isCurrent) return;
      setStyle(style);
      offsetX.set(style.ox);
      offsetY.set(style.oy);
    });
    return () => {
      isCurrent = false;
    };
  }, [offsetX, offsetY]);

  const getOffset = () => ({ x: offsetX.get(), y: offsetY.get() });
  const saveStyle = (changes: Partial<QrStyle> = {}) =>
    saveQrStyle({ themeKey, emojis, ...changes, ox: offsetX.get(), oy: offsetY.get() });
  const changeStyle = (changes: Partial<QrStyle>) => {
    setStyle({ themeKey, emojis, ...changes });
    saveStyle(changes);
  };
  const toggleEmoji = (emoji: string) =>
    changeStyle({
      emojis: emojis.includes(emoji)
        ? emojis.filter((other) => other !== emoji)
        : [...emojis, emoji].slice(-MAX_EMOJIS),
    });
  return {
    themeKey,
    emojis,
    offsetX,
    offsetY,
    getOffset,
    saveStyle,
    toggleEmoji,
    setTheme: (key: string) => changeStyle({ themeKey: key }),
  };
}

type QrStyleState = ReturnType<typeof useQrStyle>;

/** Shows a link as a QR code for other people's cameras. */
export function ShareQrModal({ link, label, onClose }: ShareQrModalProps) {
  const insets = useSafeAreaInsets();
  const qrStyle = useQrStyle();
  const matrix = useMemo(() => createQrMatrix(link), [link]);
  const [size, setSize] = useState<{ width: number; height: number } | null>(null);
  const [panel, setPanel] = useState<QrPanelKind | null>(null);
  const [isScanning, setScanning] = useState(false);
  const imageExport = useImageExport(label, qrStyle);
  const theme = findQrTheme(qrStyle.themeKey);
  const close = () => {
    qrStyle.saveStyle();
    onClose();
  };
  const gesture = useWallpaperGesture(qrStyle, () => setPanel(null));
  const card = size && getCardFrame(size, insets, panel !== null);
  return (
    <ModalWindow
      label={`QR-код: ${label}`}
      opaque
      animationType="slide"
      onRequestClose={panel ? () => setPanel(null) : close}
    >
      <GestureHandlerRootView
        style={styles.screen}
        onLayout={({ nativeEvent: { layout } }) => setSize({ width: layout.width, height: layout.height })}
      >
        {imageExport.offset && size ? (
          <QrImage
            ref={imageExport.image}
            {...size}
            theme={theme}
            matrix={matrix}
            label={label}
            emojis={qrStyle.emojis}
            offset={imageExport.offset}
            card={getCardFrame(size, insets, /* hasPanel */ false)}
          />
        ) : null}
        <GestureDetector gesture={gesture}>
          <View style={styles.layer} collapsable={false}>
            <LinearGradient
              style={styles.layer}
              colors={[theme.top, theme.bottom]}
              start={{ x: 0, y: 0 }}
              end={{ x: 0.35, y: 1 }}
            />
            {size ? (
              <EmojiField
                emojis={qrStyle.emojis}
                {...size}
                offsetX={qrStyle.offsetX}
                offsetY={qrStyle.offsetY}
              />
            ) : null}
          </View>
        </GestureDetector>
        {size && card ? (
          <View
            style={[
              styles.card,
              {
                left: card.x,
                top: card.y,
                width: card.width,
                height: qrCardHeight(card.width),
                borderRadius: card.width / 10,
              },
            ]}
            accessible
            accessibilityRole="image"
            accessibilityLabel={`QR-код: ${label}`}
          >
            <Svg width={card.width} height={qrCardHeight(card.width)}>
              <QrCardShape x={0} y={0} width={card.width} matrix={matrix} label={label} color={theme.qr} />
            </Svg>
          </View>
        ) : null}
        <View style={[styles.top, { top: insets.top + 8 }]}>
          <RoundButton icon="x" label="Закрыть" onPress={close} />
          <Pressable
            style={pressFade(styles.scan)}
            accessibilityRole="button"
            onPress={() => setScanning(true)}
          >
            <Feather name="maximize" size={18} color="#FFFFFF" />
            <Text style={styles.scanText}>Сканировать QR-код</Text>
          </Pressable>
        </View>
        {panel && size ? (
          <QrPanel kind={panel} qrStyle={qrStyle} windowHeight={size.height} onDone={() => setPanel(null)} />
        ) : (
          <View style={[styles.tools, { bottom: insets.bottom + 18 }]}>
            <RoundButton icon="share-2" label="Поделиться ссылкой" onPress={() => void shareLink(link)} />
            <View style={styles.pill}>
              <ToolButton icon="droplet" label="Цвет фона" onPress={() => setPanel('colors')} />
              <ToolButton icon="smile" label="Эмодзи на фоне" onPress={() => setPanel('emoji')} />
            </View>
            <RoundButton
              icon="download"
              label="Скачать"
              busy={imageExport.offset !== null}
              onPress={() => size && imageExport.start()}
            />
          </View>
        )}
        {isScanning ? <QrLinkScannerModal onClose={() => setScanning(false)} onNavigated={close} /> : null}
      </GestureHandlerRootView>
    </ModalWindow>
  );
}

/** Lets the wallpaper follow the finger and coast to a stop. */
function useWallpaperGesture({ offsetX, offsetY, saveStyle }: QrStyleState, onTap: () => void) {
  const pan = usePanGesture({
    onUpdate: ({ changeX, changeY }) => {
      'worklet';
      offsetX.set(offsetX.get() + changeX);
      offsetY.set(offsetY.get() + changeY);
    },
    onDeactivate: ({ velocityX, velocityY }) => {
      'worklet';
      offsetX.set(withDecay({ velocity: velocityX, deceleration: 0.996 }));
      offsetY.set(
        withDecay({ velocity: velocityY, deceleration: 0.996 }, (finished) => {
          'worklet';
          if (finished) scheduleOnRN(saveStyle);
        }),
      );
    },
  });
  const tap = useTapGesture({
    onActivate: () => {
      'worklet';
      scheduleOnRN(onTap);
    },
  });
  return useCompetingGestures(pan, tap);
}

function useImageExport(label: string, qrStyle: QrStyleState) {
  const image = useRef<QrImageHandle>(null);
  /** Offset of the wallpaper while an image is being saved, otherwise null. */
  const [offset, setOffset] = useState<{ x: number; y: number } | null>(null);
  useEffect(() => {
    if (!offset) return;
    void saveImage(() => image.current?.render(), label).finally(() => setOffset(null));
  }, [offset, label]);
  const start = () => {
    if (offset) return;
    qrStyle.saveStyle();
    setOffset(qrStyle.getOffset());
  };
  return { image, offset, start };
}

interface ToolButtonProps {
  icon: ComponentProps<typeof Feather>['name'];
  label: string;
  busy?: boolean;
  onPress(): void;
}

function ToolButton({ icon, label, busy, onPress }: ToolButtonProps) {
  return (
    <IconButton
      busy={busy}
      icon={icon}
      size={21}
      color="#FFFFFF"
      style={styles.tool}
      label={label}
      onPress={onPress}
    />
  );
}

function RoundButton(props: ToolButtonProps) {
  return (
    <View style={styles.round}>
      <ToolButton {...props} />
    </View>
  );
}

const GLASS = 'rgba(0,0,0,0.28)';

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: '#000000' },
  layer: StyleSheet.absoluteFill,
  card: {
    position: 'absolute',
    backgroundColor: '#FFFFFF',
    boxShadow: '0 12px 36px rgba(0,0,0,0.28)',
    pointerEvents: 'none',
  },
  top: { position: 'absolute', left: 16, right: 16, flexDirection: 'row', justifyContent: 'space-between' },
  scan: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    height: 44,
    paddingHorizontal: 16,
    borderRadius: 22,
    backgroundColor: GLASS,
  },
  scanText: { color: '#FFFFFF', fontSize: 15, fontWeight: '600' },
  tools: {
    position: 'absolute',
    left: 20,
    right: 20,
    flexDirection: 'row',
    justifyContent: 'space-between',
    alignItems: 'center',
  },
  pill: { flexDirection: 'row', borderRadius: 26, backgroundColor: GLASS },
  tool: { width: 52, height: 44, alignItems: 'center', justifyContent: 'center' },
  round: { width: 52, alignItems: 'center', borderRadius: 26, backgroundColor: GLASS },
});
