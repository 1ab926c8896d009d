import type { ReactNode } from 'react';
import { Modal, Pressable } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';

interface ModalCardProps {
  visible: boolean;
  /** The back button, Escape and, where given, a press beside the card. */
  onRequestClose(): void;
  closesOnPressOutside?: boolean;
  children: ReactNode;
}

/** A card in the middle of the dimmed window. */
export function ModalCard({ visible, onRequestClose, closesOnPressOutside, children }: ModalCardProps) {
  const styles = useStyles();
  return (
    <Modal
      transparent
      statusBarTranslucent
      animationType="fade"
      visible={visible}
      onRequestClose={onRequestClose}
    >
      <Pressable
        style={styles.dim}
        accessible={false}
        onPress={closesOnPressOutside ? onRequestClose : undefined}
      >
        <Pressable style={styles.card} accessible={false} accessibilityViewIsModal>
          {children}
        </Pressable>
      </Pressable>
    </Modal>
  );
}

const useStyles = makeStyles((colors) => ({
  dim: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: 20,
    backgroundColor: 'rgba(0,0,0,0.55)',
  },
  card: {
    width: '100%',
    maxWidth: 360,
    padding: 20,
    borderRadius: 20,
    backgroundColor: colors.surfaceElevated,
  },
}));
