import Feather from '@expo/vector-icons/Feather';
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, Pressable, ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { FieldHint, FieldSection } from '@/features/auth/field-section';
import { getAvatarColor, getDisplayName, resolveAvatarUri } from '@/model/people';
import type { Contact } from '@/model/types/people';
import { contactsStatus, useContactsStore } from '@/store/contacts-store';
import { Avatar } from '@/ui/avatar';
import { Button } from '@/ui/button';
import { Card, CardTextInput } from '@/ui/cards';
import { ErrorLine } from '@/ui/error-line';
import { KeyboardAvoidingArea } from '@/ui/keyboard-avoiding-area';
import { ListNotice } from '@/ui/list-notice';
import { pressFade } from '@/ui/press-fill';
import { LOADING_FAILED } from '@/ui/query-status';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useContactForm } from './use-contact-form';

const NAME_RULE = 'Только буквы и цифры';
const NOT_DECRYPTED_HINT = 'Здесь уже есть текст, но он ещё не открылся. Новый заменит его.';

export function EditContactScreen() {
  const styles = useStyles();
  const { userId } = useLocalSearchParams<{ userId: string }>();
  const storedContact = useContactsStore((state) => state.contactsById[userId]);
  const status = useContactsStore(contactsStatus);
  // A deleted contact stays visible until the screen has closed.
  const [contact, setContact] = useState(storedContact);
  if (storedContact && storedContact !== contact) setContact(storedContact);
  return (
    <View style={styles.screen}>
      {contact ? (
        <ContactForm key={userId} contact={contact} />
      ) : (
        <ListNotice
          status={status}
          failure={LOADING_FAILED}
          onRetry={() => void useContactsStore.getState().refresh()}
          style={styles.empty}
        >
          Этот пользователь не в ваших контактах
        </ListNotice>
      )}
    </View>
  );
}

function ContactForm({ contact }: { contact: Contact }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const form = useContactForm(contact);
  return (
    <KeyboardAvoidingArea style={styles.screen}>
      <ScrollView
        contentContainerStyle={[styles.content, { paddingBottom: bottom + 24 }]}
        keyboardShouldPersistTaps="handled"
      >
        <PhotoChoice contact={contact} form={form} />
        <FieldSection label="Имя" error={form.isFirstNameAllowed ? null : NAME_RULE}>
          <Card invalid={!form.isFirstNameAllowed}>
            <CardTextInput placeholder="Имя" value={form.firstName} onChangeText={form.setFirstName} />
          </Card>
          {form.isNameEncrypted ? <FieldHint>{NOT_DECRYPTED_HINT}</FieldHint> : null}
        </FieldSection>
        <FieldSection label="Фамилия" error={form.isLastNameAllowed ? null : NAME_RULE}>
          <Card invalid={!form.isLastNameAllowed}>
            <CardTextInput placeholder="Фамилия" value={form.lastName} onChangeText={form.setLastName} />
          </Card>
        </FieldSection>
        <FieldSection label="Заметка">
          <Card>
            <CardTextInput
              placeholder="Заметку видите только Вы"
              value={form.note}
              onChangeText={form.setNote}
              multiline
            />
          </Card>
          {form.isNoteEncrypted ? <FieldHint>{NOT_DECRYPTED_HINT}</FieldHint> : null}
          <FieldHint>Заметку видите только Вы</FieldHint>
        </FieldSection>
        <Button
          label="Сохранить"
          busy={form.state === 'saving'}
          disabled={!form.canSave}
          onPress={() => void form.save()}
        />
        {form.state === 'failed' ? (
          <ErrorLine isBelowField text="Не удалось сохранить — проверьте соединение" />
        ) : null}
        <Button icon="trash-2" label="Удалить контакт" variant="danger" onPress={form.confirmRemove} />
      </ScrollView>
    </KeyboardAvoidingArea>
  );
}

function PhotoChoice({ contact, form }: { contact: Contact; form: ReturnType<typeof useContactForm> }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const name = getDisplayName(contact);
  return (
    <View style={styles.photo}>
      <Pressable
        style={pressFade(null)}
        accessibilityRole="button"
        accessibilityLabel={`Установить фото для ${name}`}
        onPress={() => void form.pickPhoto()}
      >
        <Avatar
          size={88}
          name={name}
          color={getAvatarColor(contact.id)}
          uri={resolveAvatarUri(contact, contact.customPhotoUri)}
        />
        <View style={styles.badge}>
          {form.isPicking ? (
            <ActivityIndicator size="small" color={colors.onAccent} />
          ) : (
            <Feather name="camera" size={14} color={colors.onAccent} />
          )}
        </View>
      </Pressable>
      <Pressable style={pressFade(null)} accessibilityRole="button" onPress={() => void form.pickPhoto()}>
        <Text style={styles.link}>{`Установить фото для ${name}`}</Text>
      </Pressable>
      {contact.customPhotoUri ? (
        <Pressable style={pressFade(null)} accessibilityRole="button" onPress={() => void form.removePhoto()}>
          <Text style={[styles.link, styles.remove]}>Убрать фото</Text>
        </Pressable>
      ) : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  empty: { margin: 'auto' },
  content: { width: '100%', maxWidth: 640, alignSelf: 'center', gap: 18, padding: 16 },
  photo: { alignItems: 'center', gap: 10 },
  badge: {
    position: 'absolute',
    right: -2,
    bottom: -2,
    width: 30,
    height: 30,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.background,
    borderRadius: 15,
    backgroundColor: colors.accent,
  },
  link: { color: colors.accent, fontSize: 15, lineHeight: 20, fontWeight: '500', textAlign: 'center' },
  remove: { color: colors.danger },
}));
