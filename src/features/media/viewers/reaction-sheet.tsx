import { View } from 'react-native';
import { useKeyboardState } from 'react-native-keyboard-controller';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Backdrop } from '@/ui/backdrop';
import { KeyboardAvoidingArea } from '@/ui/keyboard-avoiding-area';
import { lazyComponent } from '@/ui/lazy-component';
import { ModalWindow } from '@/ui/modal-window';
import { makeStyles } from '@/ui/theme/make-styles';

const ReactionEmojiPicker = lazyComponent(() =>
  import('@/features/emoji/reactions/reaction-picker').then((file) => file.ReactionEmojiPicker),
);

interface ReactionSheetProps {
  onSelect(emoji: string): void;
  onClose(): void;
}

/** Picker with all reactions, above a viewer. */
export function ReactionSheet({ onSelect, onClose }: ReactionSheetProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const isKeyboardVisible = useKeyboardState((state) => state.isVisible);
  return (
    <ModalWindow label="Реакция" animationType="fade" onRequestClose={onClose}>
      <KeyboardAvoidingArea style={styles.window}>
        <Backdrop onPress={onClose} />
        <View style={[styles.sheet, { paddingBottom: 12 + (isKeyboardVisible ? 0 : bottom) }]}>
          <ReactionEmojiPicker onSelect={onSelect} />
        </View>
      </KeyboardAvoidingArea>
    </ModalWindow>
  );
}

const useStyles = makeStyles((colors) => ({
  window: { flex: 1, alignItems: 'center', justifyContent: 'flex-end', backgroundColor: 'rgba(0,0,0,0.3)' },
  sheet: {
    width: '100%',
    maxWidth: 480,
    height: 360,
    paddingTop: 8,
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.surfaceElevated,
  },
}));
