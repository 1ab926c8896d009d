import { type ReactNode, useEffect, useState } from 'react';
import { ActivityIndicator, Pressable, Text, TextInput, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '@/ui/button';
import { ErrorLine } from '@/ui/error-line';
import { hitArea } from '@/ui/hit-area';
import { Sheet, SheetForm } from '@/ui/sheet';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { createSecretChange, type SecretKind } from './secret-change';
import { SecretInput } from './secret-input';

interface SecretSheetProps {
  kind: SecretKind;
  visible: boolean;
  onClose(): void;
  title: string;
  text: string;
  placeholder: string;
  repeatPlaceholder: string;
  /** For a secret that can be removed. */
  removeLabel?: string;
  /** Says what happens to the hidden items if the secret is removed. */
  removeNote?: string;
}

/** Changes a secret. Each opening starts from scratch and ignores responses to earlier ones. */
export function SecretSheet(props: SecretSheetProps) {
  const styles = useStyles();
  return (
    <Sheet visible={props.visible} onClosed={props.onClose} style={styles.sheet}>
      <SheetForm>
        <Steps {...props} />
      </SheetForm>
    </Sheet>
  );
}

function Steps(props: SecretSheetProps) {
  const { kind, visible, onClose, title, text, placeholder, repeatPlaceholder, removeLabel, removeNote } =
    props;
  const styles = useStyles();
  const [store] = useState(() => createSecretChange(kind));
  const change = useStore(store);
  const isSaved = change.step === 'saved';
  // biome-ignore lint/correctness/useExhaustiveDependencies: it closes only once
  useEffect(() => {
    if (isSaved && visible) onClose();
  }, [isSaved]);

  if (change.step !== 'entry') {
    return (
      <Step
        title={title}
        text={`Мы отправили код на ${change.email ?? 'вашу почту'}. Введите его, чтобы ${change.isRemoval ? 'удалить фразу' : 'сохранить'}.`}
      >
        <CodeField value={change.code} onChangeText={(typed) => void change.typeCode(typed)} />
        <ErrorLine text={change.error} />
        {change.isBusy ? <ActivityIndicator /> : null}
        <Pressable {...hitArea(8)} accessibilityRole="button" disabled={change.isBusy} onPress={change.back}>
          <Text style={[styles.link, change.isBusy && styles.dim]}>Назад</Text>
        </Pressable>
      </Step>
    );
  }
  return (
    <Step title={title} text={text}>
      <SecretInput
        placeholder={placeholder}
        value={change.text}
        onChangeText={(typed) => change.setTexts({ text: typed })}
      />
      <SecretInput
        placeholder={repeatPlaceholder}
        value={change.repeatedText}
        onChangeText={(typed) => change.setTexts({ repeatedText: typed })}
      />
      <ErrorLine text={change.error} />
      <Button label="Получить код" busy={change.isBusy} onPress={() => void change.requestCode('save')} />
      {removeLabel ? (
        <Button
          variant="danger"
          label={removeLabel}
          disabled={change.isBusy}
          onPress={() => void change.requestCode('remove')}
        />
      ) : null}
      {removeNote ? <Text style={styles.text}>{removeNote}</Text> : null}
    </Step>
  );
}

function Step({ title, text, children }: { title: string; text: string; children: ReactNode }) {
  const styles = useStyles();
  return (
    <View style={styles.step}>
      <Text style={styles.title} accessibilityRole="header">
        {title}
      </Text>
      <Text style={styles.text}>{text}</Text>
      {children}
    </View>
  );
}

/** Has no length limit, because a pasted code can contain spaces and dashes. */
function CodeField(props: { value: string; onChangeText(text: string): void }) {
  const styles = useStyles();
  const { colors, scheme } = useTheme();
  return (
    <TextInput
      {...props}
      autoFocus
      style={styles.code}
      accessibilityLabel="Код из письма"
      placeholder="••••••"
      placeholderTextColor={colors.textSecondary}
      keyboardType="number-pad"
      keyboardAppearance={scheme}
      autoComplete="one-time-code"
      textContentType="oneTimeCode"
    />
  );
}

const useStyles = makeStyles((colors) => ({
  sheet: { backgroundColor: colors.surface },
  step: { gap: 12 },
  title: { color: colors.text, fontSize: 18, fontWeight: '700' },
  text: { color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
  link: { padding: 8, color: colors.accent, fontSize: 15, fontWeight: '600', textAlign: 'center' },
  dim: { opacity: 0.5 },
  code: {
    minHeight: 56,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.background,
    color: colors.text,
    fontSize: 24,
    letterSpacing: 10,
    textAlign: 'center',
  },
}));
