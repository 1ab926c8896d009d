import { useEffect, useRef, useState } from 'react';
import { ScrollView, type ScrollViewInstance, Text, View } from 'react-native';
import { PIN_LENGTH, useAppLockStore } from '@/store/app-lock-store';
import { Button } from '@/ui/button';
import { ModalCard } from '@/ui/modal-card';
import { makeStyles } from '@/ui/theme/make-styles';
import { useRequest } from '@/ui/use-request';
import { NumericKeypad, PinDots, usePinLayout } from './pin-keypad';
import { INITIAL_PIN_SETUP, type PinSetupStep, submitPin } from './pin-setup';

const ERROR_SHOWN_MS = 400;

const PIN_HINT = '4 цифры — будет запрашиваться при открытии приложения';
const DECOY_HINT =
  'При входе по этому коду откроются фейковые чаты вместо настоящих. Необязательно — можно пропустить.';

const STEPS: Record<PinSetupStep, { title: string; hint: string }> = {
  enter: { title: 'Придумайте PIN-код', hint: PIN_HINT },
  confirm: { title: 'Повторите PIN-код', hint: PIN_HINT },
  decoy: { title: 'Фейковый PIN-код', hint: DECOY_HINT },
  'decoy-confirm': { title: 'Повторите фейковый PIN-код', hint: DECOY_HINT },
};

interface PinSetupSheetProps {
  visible: boolean;
  onDone(): void;
  onCancel(): void;
}

/** Sets up the PIN and the decoy PIN. The app lock stores only their hashes. */
export function PinSetupSheet({ visible, onDone, onCancel }: PinSetupSheetProps) {
  const styles = useStyles();
  const [setup, setSetup] = useState(INITIAL_PIN_SETUP);
  const [digits, setDigits] = useState('');
  const { isBusy, error, setError, run } = useRequest();
  const { isShortWindow, isTight } = usePinLayout();
  const scrollView = useRef<ScrollViewInstance>(null);
  const resetTimer = useRef<ReturnType<typeof setTimeout>>(undefined);

  // Scrolls up, so that a user who has scrolled down to the keys sees what to enter next.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each step
  useEffect(() => scrollView.current?.scrollTo({ y: 0, animated: false }), [setup.step]);

  const reset = () => {
    clearTimeout(resetTimer.current);
    setSetup(INITIAL_PIN_SETUP);
    setDigits('');
    setError(null);
  };

  const save = async (pin: string, decoyPin = '') => {
    const isSaved = await run(
      () => useAppLockStore.getState().setPin(pin, decoyPin),
      'Не удалось сохранить код, попробуйте ещё раз',
    );
    if (!isSaved) return setDigits('');
    reset();
    onDone();
  };

  const pressDigit = (digit: string) => {
    if (isBusy || digits.length >= PIN_LENGTH) return;
    const newDigits = digits + digit;
    setError(null);
    setDigits(newDigits);
    if (newDigits.length < PIN_LENGTH) return;
    const result = submitPin(setup, newDigits);
    if (result.kind === 'done') {
      void save(result.pin, result.decoyPin);
    } else if (result.kind === 'next') {
      setSetup(result.setup);
      setDigits('');
    } else {
      setError(result.reason);
      resetTimer.current = setTimeout(() => {
        setSetup(result.setup);
        setDigits('');
      }, ERROR_SHOWN_MS);
    }
  };

  const cancel = () => {
    reset();
    onCancel();
  };
  const skipDecoyPin = () => {
    if (!isBusy) void save(setup.pin);
  };
  const isSkippable = setup.step === 'decoy';
  const skipOrCancelButton = (
    <Button
      variant="link"
      label={isSkippable ? 'Пропустить' : 'Отмена'}
      style={styles.button}
      onPress={isSkippable ? skipDecoyPin : cancel}
    />
  );
  return (
    <ModalCard
      visible={visible}
      onRequestClose={cancel}
      style={[styles.card, isShortWindow && styles.shortWindowCard]}
    >
      <ScrollView
        ref={scrollView}
        contentContainerStyle={[styles.scrollView, isShortWindow && styles.beside, isTight && styles.tight]}
        keyboardShouldPersistTaps="always"
      >
        <View style={[isShortWindow && styles.texts, isTight && styles.tightTexts]}>
          <View accessibilityLiveRegion="polite">
            <View key={setup.step}>
              <Text style={styles.title} accessibilityRole="header">
                {STEPS[setup.step].title}
              </Text>
              <Text style={styles.hint}>{STEPS[setup.step].hint}</Text>
            </View>
          </View>
          <PinDots length={PIN_LENGTH} filled={digits.length} shake={error !== null} />
          <Text style={styles.error} accessibilityLiveRegion="polite">
            {error ?? ' '}
          </Text>
          {isShortWindow ? skipOrCancelButton : null}
        </View>
        <NumericKeypad onPressDigit={pressDigit} disabled={isBusy} />
        {isShortWindow ? null : skipOrCancelButton}
      </ScrollView>
    </ModalCard>
  );
}

const useStyles = makeStyles((colors) => ({
  card: { padding: 0, overflow: 'hidden' },
  shortWindowCard: { maxWidth: 640 },
  // The touch area of the keys extends beyond them, which must not make the content scrollable.
  scrollView: { padding: 20, overflow: 'hidden' },
  beside: { flexDirection: 'row', alignItems: 'center', gap: 24, paddingVertical: 4 },
  tight: { paddingHorizontal: 0 },
  tightTexts: { paddingHorizontal: 8 },
  texts: { flex: 1 },
  title: { color: colors.text, fontSize: 18, fontWeight: '700', textAlign: 'center' },
  hint: {
    marginTop: 6,
    marginBottom: 20,
    color: colors.textSecondary,
    fontSize: 14,
    lineHeight: 20,
    textAlign: 'center',
  },
  error: { marginTop: 12, marginBottom: 12, color: colors.danger, fontSize: 14, textAlign: 'center' },
  button: {
    alignSelf: 'center',
    marginTop: 12,
    paddingVertical: 10,
    paddingHorizontal: 20,
    borderRadius: 10,
  },
}));
