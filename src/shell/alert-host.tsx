import Feather from '@expo/vector-icons/Feather';
import { useEffect, useState } from 'react';
import { Pressable, ScrollView, Text, View } from 'react-native';
import { type AppAlertButton, type AppAlertRequest, useAppAlertStore } from '@/store/alert-store';
import { ModalWindow } from '@/ui/modal-window';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { alertRules } from './alert-rules';

/** Renders the first alert of the app-wide queue. Each window has one host. */
export function AppAlertHost() {
  const request = useAppAlertStore((state) => state.queue[0]);
  return request ? <AlertDialog key={request.id} request={request} /> : null;
}

/** Time for a user who is tapping on a page to notice that something else is under their finger. */
const TAPPING_MS = 700;

function useIsSeen({ options }: AppAlertRequest): boolean {
  const [isSeen, setSeen] = useState(!options?.isFromMiniApp);
  useEffect(() => {
    const timer = setTimeout(() => setSeen(true), TAPPING_MS);
    return () => clearTimeout(timer);
  }, []);
  return isSeen;
}

function AlertDialog({ request }: { request: AppAlertRequest }) {
  const styles = useStyles();
  const [ticked, setTicked] = useState(request.options?.checkbox?.initial ?? false);
  const rules = alertRules(request);
  const { checkbox } = request.options ?? {};

  // The alert leaves the queue first, so that one raised by a handler waits behind the others.
  const finish = (button: AppAlertButton | undefined) => {
    useAppAlertStore.getState().shift();
    if (button) button.onPress?.(undefined, checkbox ? ticked : undefined);
    else request.options?.onDismiss?.();
  };

  return (
    <ModalWindow
      label={request.title ? null : (request.message ?? null)}
      animationType="fade"
      onRequestClose={() => {
        if (rules.closesOnBack) finish(rules.dismissTarget);
      }}
    >
      <Pressable
        style={styles.dim}
        accessible={false}
        tabIndex={-1}
        onPress={() => rules.cancelable && finish(rules.dismissTarget)}
      >
        <Pressable style={styles.card} accessible={false} tabIndex={-1}>
          <ScrollView style={styles.text}>
            {request.title ? (
              <Text style={styles.title} accessibilityRole="header">
                {request.title}
              </Text>
            ) : null}
            {request.message ? (
              <Text style={request.title ? styles.message : styles.messageAlone}>{request.message}</Text>
            ) : null}
          </ScrollView>
          {checkbox ? (
            <TickRow label={checkbox.label} ticked={ticked} onPress={() => setTicked(!ticked)} />
          ) : null}
          <AlertButtons request={request} onPress={finish} />
        </Pressable>
      </Pressable>
    </ModalWindow>
  );
}

function TickRow({ label, ticked, onPress }: { label: string; ticked: boolean; onPress(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable style={styles.tickRow} accessibilityRole="checkbox" aria-checked={ticked} onPress={onPress}>
      <View style={[styles.tickBox, ticked && styles.tickBoxOn]}>
        {ticked ? <Feather name="check" size={16} color={colors.onAccent} /> : null}
      </View>
      <Text style={styles.tickLabel}>{label}</Text>
    </Pressable>
  );
}

function AlertButtons({
  request,
  onPress,
}: {
  request: AppAlertRequest;
  onPress(button: AppAlertButton): void;
}) {
  const styles = useStyles();
  const { split, stacked, cancelButton } = alertRules(request);
  const isSeen = useIsSeen(request);
  const draw = (button: AppAlertButton, look?: 'cell' | 'line') => (
    <AlertButton
      key={request.buttons.indexOf(button)}
      button={button}
      look={look}
      disabled={!isSeen && button !== cancelButton}
      onPress={() => onPress(button)}
    />
  );
  if (split && cancelButton) {
    return (
      <View style={styles.buttonColumn}>
        <View style={styles.cells}>
          {request.buttons.filter((button) => button !== cancelButton).map((button) => draw(button, 'cell'))}
        </View>
        <View style={styles.cancelBelow}>{draw(cancelButton)}</View>
      </View>
    );
  }
  if (stacked)
    return <View style={styles.buttonColumn}>{request.buttons.map((button) => draw(button, 'line'))}</View>;
  return <View style={styles.buttonRow}>{request.buttons.map((button) => draw(button))}</View>;
}

function AlertButton({
  button,
  look,
  disabled,
  onPress,
}: {
  button: AppAlertButton;
  look?: 'cell' | 'line';
  disabled: boolean;
  onPress(): void;
}) {
  const styles = useStyles();
  const { colors } = useTheme();
  const color =
    button.style === 'destructive'
      ? colors.danger
      : button.style === 'cancel'
        ? colors.textSecondary
        : colors.accent;
  return (
    <Pressable
      accessibilityRole="button"
      disabled={disabled}
      style={({ pressed }) => [
        styles.button,
        look === 'cell' && styles.cell,
        pressed && styles.buttonPressed,
      ]}
      onPress={onPress}
    >
      <Text
        style={[
          styles.buttonText,
          { color },
          look === 'cell' && styles.cellText,
          look === 'line' && styles.lineText,
        ]}
        numberOfLines={look === 'cell' ? 1 : undefined}
        adjustsFontSizeToFit={look === 'cell'}
        minimumFontScale={0.8}
      >
        {button.text ?? 'ОК'}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  dim: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: 24,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
  card: {
    width: '100%',
    maxWidth: 320,
    maxHeight: '100%',
    padding: 20,
    paddingBottom: 12,
    borderRadius: 20,
    backgroundColor: colors.surfaceElevated,
  },
  title: { color: colors.text, fontSize: 18, fontWeight: '700' },
  // A long text leaves room for the buttons.
  text: { flexGrow: 0, flexShrink: 1 },
  message: { marginTop: 8, color: colors.textSecondary, fontSize: 15, lineHeight: 21 },
  messageAlone: { color: colors.text, fontSize: 15, lineHeight: 21 },
  tickRow: { flexDirection: 'row', alignItems: 'center', gap: 12, marginTop: 14, paddingVertical: 4 },
  tickBox: {
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 6,
    borderWidth: 1.5,
    borderColor: colors.textSecondary,
  },
  tickBoxOn: { borderColor: colors.accent, backgroundColor: colors.accent },
  tickLabel: { flex: 1, color: colors.text, fontSize: 15 },
  buttonRow: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 4, marginTop: 16 },
  buttonColumn: { marginTop: 16 },
  cells: { flexDirection: 'row', gap: 4 },
  cancelBelow: { alignItems: 'center', marginTop: 4 },
  button: { paddingVertical: 10, paddingHorizontal: 12, borderRadius: 10 },
  buttonPressed: { backgroundColor: colors.fillSubtle },
  buttonText: { fontSize: 15, fontWeight: '600' },
  // The longer of two labels gets more space, because browsers do not shrink text.
  cell: { flexGrow: 1, flexShrink: 1, paddingHorizontal: 4 },
  cellText: { textAlign: 'center' },
  lineText: { textAlign: 'right' },
}));
