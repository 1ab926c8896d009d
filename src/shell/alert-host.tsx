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

/** Gives a user who is tapping on a mini app time to notice that an alert has appeared under their finger. */
const TAP_GUARD_MS = 700;

function useIsTappable({ options }: AppAlertRequest): boolean {
  const [isTappable, setTappable] = useState(!options?.isFromMiniApp);
  useEffect(() => {
    const timer = setTimeout(() => setTappable(true), TAP_GUARD_MS);
    return () => clearTimeout(timer);
  }, []);
  return isTappable;
}

function AlertDialog({ request }: { request: AppAlertRequest }) {
  const styles = useStyles();
  const [isChecked, setChecked] = useState(request.options?.checkbox?.initial ?? false);
  const isTappable = useIsTappable(request);
  const rules = alertRules(request);
  const { checkbox } = request.options ?? {};

  // The alert leaves the queue first, so that one raised by a handler waits behind the others.
  const finish = (button: AppAlertButton | undefined) => {
    useAppAlertStore.getState().shift();
    if (button) button.onPress?.(undefined, checkbox ? isChecked : undefined);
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
        onPress={() => rules.cancelable && isTappable && finish(rules.dismissTarget)}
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
            <CheckboxRow
              label={checkbox.label}
              isChecked={isChecked}
              onPress={() => setChecked(!isChecked)}
            />
          ) : null}
          <AlertButtons request={request} isTappable={isTappable} onPress={finish} />
        </Pressable>
      </Pressable>
    </ModalWindow>
  );
}

function CheckboxRow({ label, isChecked, onPress }: { label: string; isChecked: boolean; onPress(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      style={styles.checkboxRow}
      accessibilityRole="checkbox"
      aria-checked={isChecked}
      onPress={onPress}
    >
      <View style={[styles.checkbox, isChecked && styles.checkboxChecked]}>
        {isChecked ? <Feather name="check" size={16} color={colors.onAccent} /> : null}
      </View>
      <Text style={styles.checkboxLabel}>{label}</Text>
    </Pressable>
  );
}

function AlertButtons({
  request,
  isTappable,
  onPress,
}: {
  request: AppAlertRequest;
  isTappable: boolean;
  onPress(button: AppAlertButton): void;
}) {
  const styles = useStyles();
  const { split, stacked, cancelButton } = alertRules(request);
  const renderButton = (button: AppAlertButton, layout?: 'cell' | 'line') => (
    <AlertButton
      key={request.buttons.indexOf(button)}
      button={button}
      layout={layout}
      disabled={!isTappable && button !== cancelButton}
      onPress={() => onPress(button)}
    />
  );
  if (split && cancelButton) {
    return (
      <View style={styles.buttonColumn}>
        <View style={styles.cells}>
          {request.buttons
            .filter((button) => button !== cancelButton)
            .map((button) => renderButton(button, 'cell'))}
        </View>
        <View style={styles.cancelBelow}>{renderButton(cancelButton)}</View>
      </View>
    );
  }
  if (stacked)
    return (
      <View style={styles.buttonColumn}>{request.buttons.map((button) => renderButton(button, 'line'))}</View>
    );
  return <View style={styles.buttonRow}>{request.buttons.map((button) => renderButton(button))}</View>;
}

function AlertButton({
  button,
  layout,
  disabled,
  onPress,
}: {
  button: AppAlertButton;
  layout?: 'cell' | 'line';
  disabled: boolean;
  onPress(): void;
}) {
  const styles = useStyles();
  const { colors } = useTheme();
  const textColors = { default: colors.accent, cancel: colors.textSecondary, destructive: colors.danger };
  const color = textColors[button.style ?? 'default'];
  return (
    <Pressable
      accessibilityRole="button"
      disabled={disabled}
      style={({ pressed }) => [
        styles.button,
        layout === 'cell' && styles.cell,
        pressed && styles.buttonPressed,
      ]}
      onPress={onPress}
    >
      <Text
        style={[
          styles.buttonText,
          { color },
          layout === 'cell' && styles.cellText,
          layout === 'line' && styles.lineText,
        ]}
        numberOfLines={layout === 'cell' ? 1 : undefined}
        adjustsFontSizeToFit={layout === 'cell'}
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
  // A long text leaves space for the buttons.
  text: { flexGrow: 0, flexShrink: 1 },
  message: { marginTop: 8, color: colors.textSecondary, fontSize: 15, lineHeight: 21 },
  messageAlone: { color: colors.text, fontSize: 15, lineHeight: 21 },
  checkboxRow: { flexDirection: 'row', alignItems: 'center', gap: 12, marginTop: 14, paddingVertical: 4 },
  checkbox: {
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 6,
    borderWidth: 1.5,
    borderColor: colors.textSecondary,
  },
  checkboxChecked: { borderColor: colors.accent, backgroundColor: colors.accent },
  checkboxLabel: { flex: 1, color: colors.text, fontSize: 15 },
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
