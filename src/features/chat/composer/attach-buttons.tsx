import Feather from '@expo/vector-icons/Feather';
import { useEffect, useSyncExternalStore } from 'react';
import { Pressable, View } from 'react-native';
import Animated, { useAnimatedStyle, withTiming } from 'react-native-reanimated';
import { suppressClickAfterPress } from '@/ui/suppress-click';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatState, useChatView } from '../chat-view';
import { fetchAttachmentSheet, openAttachments, openCamera, openVideoNote } from '../sends/attach-media';
import type { ComposerDocument } from './composer-document';

const BUTTON_SIZE = 36;
const GAP = 6;
/** Width of the camera button, including the gaps on both sides. */
const CAMERA_WIDTH = GAP + BUTTON_SIZE + 9;
const SLIDE = { duration: 180 };
/** Lets the chat load first. */
const PRELOAD_DELAY_MS = 1000;
/** Holding the camera button this long records a video note. */
const HOLD_MS = 300;

/** The paperclip, and the camera while the composer is empty. */
export function AttachButtons({ message }: { message: ComposerDocument }) {
  const styles = useStyles();
  const view = useChatView();
  const isBlank = useSyncExternalStore(message.subscribe, () => message.isBlank);
  const hasCamera = useChatState(({ detail, staged }) => !detail?.participant?.isBot && staged.length === 0);
  const cameraWidth = isBlank ? CAMERA_WIDTH : 0;
  useEffect(() => {
    const timer = setTimeout(() => void fetchAttachmentSheet(), PRELOAD_DELAY_MS);
    return () => clearTimeout(timer);
  }, []);
  const slide = useAnimatedStyle(() => ({ width: withTiming(cameraWidth, SLIDE) }));
  return (
    <>
      <RoundButton icon="paperclip" label="Прикрепить" onPress={() => openAttachments(view)} />
      {hasCamera ? (
        <Animated.View style={[styles.camera, slide]} aria-hidden={!isBlank}>
          <View style={styles.besidePaperclip}>
            <RoundButton
              icon="camera"
              label="Камера"
              disabled={!isBlank}
              onPress={() => openCamera(view)}
              onHold={() => {
                suppressClickAfterPress(); // the recorder opens under the finger
                openVideoNote(view, { autoStart: true });
              }}
            />
          </View>
        </Animated.View>
      ) : null}
    </>
  );
}

interface RoundButtonProps {
  icon: 'paperclip' | 'camera';
  label: string;
  disabled?: boolean;
  onPress(): void;
  onHold?(): void;
}

function RoundButton({ icon, label, disabled, onPress, onHold }: RoundButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      disabled={disabled}
      style={styles.button}
      onPress={onPress}
      onLongPress={onHold}
      delayLongPress={HOLD_MS}
    >
      <Feather name={icon} size={19} color={colors.textSecondary} />
    </Pressable>
  );
}

const useStyles = makeStyles(() => ({
  button: { width: BUTTON_SIZE, height: BUTTON_SIZE, alignItems: 'center', justifyContent: 'center' },
  camera: { height: BUTTON_SIZE, marginLeft: -4, overflow: 'hidden' },
  besidePaperclip: { width: CAMERA_WIDTH, paddingLeft: GAP },
}));
