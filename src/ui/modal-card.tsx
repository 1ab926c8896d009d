import type { ReactNode } from 'react';
import { Pressable, type StyleProp, type ViewStyle } from 'react-native';
import { KeyboardAvoidingArea } from './keyboard-avoiding-area';
import { ModalWindow } from './modal-window';
import { makeStyles } from './theme/make-styles';

interface ModalCardProps {
  visible?: boolean;
  /** Called for the back button or Escape. */
  onRequestClose(): void;
  /** Called once the card has opened. From then on, the focus stays where it is put. */
  onShow?(): void;
  /** Called for a tap outside the card. */
  onPressOutside?(): void;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** A card in the middle of the dimmed window, or of what a phone's keyboard leaves of it. */
export function ModalCard(props: ModalCardProps) {
  const { visible = true, onRequestClose, onShow, onPressOutside, style, children } = props;
  const styles = useStyles();
  return (
    <ModalWindow
      label={null}
      animationType="fade"
      visible={visible}
      onRequestClose={onRequestClose}
      onShow={onShow}
    >
      {/* A phone's keyboard covers a modal window instead of shrinking it. */}
      <KeyboardAvoidingArea style={styles.dim}>
        <Pressable style={styles.container} accessible={false} tabIndex={-1} onPress={onPressOutside}>
          <Pressable style={[styles.card, style]} accessible={false} tabIndex={-1}>
            {children}
          </Pressable>
        </Pressable>
      </KeyboardAvoidingArea>
    </ModalWindow>
  );
}

const useStyles = makeStyles((colors) => ({
  dim: { flex: 1, backgroundColor: 'rgba(0,0,0,0.55)' },
  container: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 20 },
  card: {
    width: '100%',
    maxWidth: 360,
    maxHeight: '100%',
    padding: 20,
    borderRadius: 20,
    backgroundColor: colors.surfaceElevated,
  },
}));
