import { useState } from 'react';
import { Pressable, Text, TextInput, View } from 'react-native';
import { isAllowedLinkUrl } from '@/model/markup';
import { ErrorLine } from '@/ui/error-line';
import { ModalCard } from '@/ui/modal-card';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import type { ComposerDocument, Selection } from './composer-document';

interface FormatLinkSheetProps {
  message: ComposerDocument;
  range: Selection;
  onClose(): void;
}

/** Adds, changes or removes the link of the selected text, which can be edited as well. */
export function FormatLinkSheet({ message, range, onClose }: FormatLinkSheetProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [text, setText] = useState(() => message.doc.text.slice(range.start, range.end));
  const [currentUrl] = useState(message.linkUrl);
  const [url, setUrl] = useState(currentUrl ?? '');
  const [error, setError] = useState(false);

  const submit = () => {
    const address = url.trim();
    if (!isAllowedLinkUrl(address)) return setError(true);
    message.link(range, text.trim() ? text : address, address);
    onClose();
  };
  const remove = () => {
    message.link(range, text, null);
    onClose();
  };

  return (
    <ModalCard onRequestClose={onClose} onPressOutside={onClose}>
      <Text style={styles.title} accessibilityRole="header">
        Ссылка
      </Text>
      <Text style={styles.label}>Текст</Text>
      <TextInput
        style={styles.field}
        value={text}
        onChangeText={setText}
        placeholder="Текст ссылки"
        placeholderTextColor={colors.textSecondary}
        accessibilityLabel="Текст"
      />
      <Text style={styles.label}>Адрес</Text>
      <TextInput
        style={[styles.field, error && styles.invalid]}
        value={url}
        onChangeText={(address) => {
          setUrl(address);
          setError(false);
        }}
        onSubmitEditing={submit}
        blurOnSubmit={false}
        placeholder="https://"
        placeholderTextColor={colors.textSecondary}
        accessibilityLabel="Адрес"
        keyboardType="url"
        autoCapitalize="none"
        autoCorrect={false}
        autoFocus
      />
      <ErrorLine
        text={error && 'Ссылка должна начинаться с https://, http:// или kestrup://'}
        style={styles.error}
      />
      <View style={styles.buttons}>
        {currentUrl ? <SheetButton label="Удалить" color={colors.danger} onPress={remove} /> : null}
        <View style={styles.gap} />
        <SheetButton label="Отмена" color={colors.textSecondary} onPress={onClose} />
        <SheetButton label="Готово" color={colors.accent} onPress={submit} />
      </View>
    </ModalCard>
  );
}

function SheetButton({ label, color, onPress }: { label: string; color: string; onPress(): void }) {
  const styles = useStyles();
  return (
    <Pressable accessibilityRole="button" style={styles.button} onPress={onPress}>
      <Text style={[styles.buttonText, { color }]}>{label}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  title: { color: colors.text, fontSize: 18, fontWeight: '700' },
  label: { marginTop: 14, marginBottom: 6, color: colors.textSecondary, fontSize: 13 },
  field: {
    paddingHorizontal: 12,
    paddingVertical: 10,
    borderRadius: 10,
    borderWidth: 1,
    borderColor: colors.border,
    color: colors.text,
    fontSize: 15,
  },
  invalid: { borderColor: colors.danger },
  error: { marginTop: 6, fontSize: 13, lineHeight: 18 },
  buttons: { flexDirection: 'row', alignItems: 'center', marginTop: 14 },
  gap: { flex: 1 },
  button: { paddingHorizontal: 12, paddingVertical: 8 },
  buttonText: { fontSize: 15, fontWeight: '600' },
}));
