import { Text, View } from 'react-native';
import { Button } from './button';
import { Layer } from './layer';
import { PopIn } from './pop-in';
import { makeStyles } from './theme/make-styles';

export interface ConfirmDialogProps {
  title: string;
  message?: string;
  cancelLabel: string;
  confirmLabel: string;
  destructive?: boolean;
  dismissOnBackdrop?: boolean;
  onCancel: () => void;
  onConfirm: () => void;
}

/** A question over its parent. Render it only while waiting for the answer. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { title, message, cancelLabel, confirmLabel, destructive, dismissOnBackdrop, onCancel, onConfirm } =
    props;
  const styles = useStyles();
  return (
    <Layer style={styles.layer} onLeave={onCancel} onPressOutside={dismissOnBackdrop ? onCancel : null}>
      <PopIn style={styles.card}>
        <View role="alertdialog" aria-label={title}>
          <Text style={styles.title}>{title}</Text>
          {message ? <Text style={styles.message}>{message}</Text> : null}
          <View style={styles.buttons}>
            <Button variant="quiet" small label={cancelLabel} onPress={onCancel} />
            <Button
              variant={destructive ? 'danger' : 'quiet'}
              small
              label={confirmLabel}
              onPress={onConfirm}
            />
          </View>
        </View>
      </PopIn>
    </Layer>
  );
}

const useStyles = makeStyles((colors) => ({
  layer: { zIndex: 40, alignItems: 'center', justifyContent: 'center' },
  card: {
    width: 300,
    maxWidth: '92%',
    paddingTop: 20,
    paddingBottom: 10,
    borderRadius: 16,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 10px 32px rgba(0,0,0,0.24)',
  },
  title: { paddingHorizontal: 20, color: colors.text, fontSize: 18, lineHeight: 24, fontWeight: '700' },
  message: {
    paddingHorizontal: 20,
    paddingTop: 8,
    color: colors.textSecondary,
    fontSize: 15,
    lineHeight: 20,
  },
  buttons: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    gap: 4,
    paddingTop: 14,
    paddingHorizontal: 10,
  },
}));
