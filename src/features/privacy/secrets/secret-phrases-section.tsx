import { useIsFocused } from 'expo-router';
import { useEffect, useState } from 'react';
import { Text } from 'react-native';
import {
  confirmSpaceVisibility,
  requestHiddenChatsPhraseCode,
  requestSpaceCodeWordCode,
} from '@/api/space-visibility-api';
import { HIDDEN_CHATS_PHRASE_MIN, useHiddenChatsStore } from '@/store/hidden-chats-store';
import { toast } from '@/store/toast';
import { SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import type { SecretKind } from './secret-change';
import { codeConfirmError, codeRequestError } from './secret-errors';
import { SecretSheet } from './secret-sheet';

const SPACE_CODE_WORD_MIN = 4;

const CHATS_PHRASE: SecretKind = {
  codeRequestKey: 'phrase-code',
  minLength: HIDDEN_CHATS_PHRASE_MIN,
  normalize: (text) => text,
  mismatchText: 'Фразы не совпадают',
  requestCode: requestHiddenChatsPhraseCode,
  getRequestErrorMessage: (reason) => codeRequestError(reason),
  save: (requestId, code, phrase) =>
    useHiddenChatsStore.getState().setPhraseWithCode(requestId, code, phrase),
  getSaveErrorMessage: codeConfirmError,
  onSaved: (phrase) =>
    toast(phrase === null ? 'Фраза удалена. Любая новая откроет скрытые чаты' : 'Фраза сохранена'),
};

const SPACE_CODE_WORD: SecretKind = {
  codeRequestKey: 'code-word-code',
  minLength: SPACE_CODE_WORD_MIN,
  normalize: (text) => text.trim(),
  mismatchText: 'Слова не совпадают',
  requestCode: requestSpaceCodeWordCode,
  getRequestErrorMessage: (reason) => codeRequestError(reason, 'Сервер ещё не поддерживает кодовое слово'),
  save: (requestId, code, word) => confirmSpaceVisibility(requestId, code, word ?? undefined),
  getSaveErrorMessage: codeConfirmError,
  onSaved: () => toast('Кодовое слово сохранено'),
};

/** Settings for the phrases that reveal hidden chats and spaces. */
export function SecretPhrasesSection() {
  const styles = useStyles();
  const [sheet, setSheet] = useState<'chats' | 'spaces' | null>(null);
  const isFocused = useIsFocused(); // in a wide window the page may also be mounted beneath another screen
  const shouldOpenPhraseSheet = useHiddenChatsStore((state) => state.shouldOpenPhraseSheet) && isFocused;
  const close = () => {
    setSheet(null);
    useHiddenChatsStore.setState({ shouldOpenPhraseSheet: false });
  };
  useEffect(() => {
    void useHiddenChatsStore.getState().load();
  }, []);
  const setLabel = <Text style={styles.setLabel}>Задать</Text>;
  return (
    <>
      <SettingsSection
        label="Скрытые чаты и пространства"
        hint="Фраза, набранная в поиске чатов, показывает папку скрытых чатов. Кодовое слово, набранное в поиске пространств, показывает пространства, скрытые на этом устройстве. Всё снова скрывается при закрытии приложения."
      >
        <SettingsRow chevron title="Фраза скрытых чатов" right={setLabel} onPress={() => setSheet('chats')} />
        <SettingsRow
          chevron
          title="Кодовое слово пространств"
          right={setLabel}
          onPress={() => setSheet('spaces')}
        />
      </SettingsSection>
      <SecretSheet
        kind={CHATS_PHRASE}
        visible={sheet === 'chats' || shouldOpenPhraseSheet}
        onClose={close}
        title="Фраза скрытых чатов"
        text={`Любые символы и пробелы, не меньше ${HIDDEN_CHATS_PHRASE_MIN}. Наберите её в поиске чатов и подождите секунду — появится папка скрытых чатов. Сохранение подтверждается кодом из письма.`}
        placeholder="Фраза"
        repeatPlaceholder="Повторите фразу"
        removeLabel="Удалить фразу"
        removeNote="Без фразы скрытые чаты не открыть. Любая новая вернёт их."
      />
      <SecretSheet
        kind={SPACE_CODE_WORD}
        visible={sheet === 'spaces'}
        onClose={close}
        title="Кодовое слово пространств"
        text="Если потеряете устройство, наберите это слово в поиске на экране «Пространства» любого другого — там покажутся все скрытые на нём пространства до закрытия приложения. Изменение подтверждается кодом из письма."
        placeholder="Кодовое слово"
        repeatPlaceholder="Повторите"
      />
    </>
  );
}

const useStyles = makeStyles((colors) => ({ setLabel: { color: colors.textSecondary, fontSize: 15 } }));
