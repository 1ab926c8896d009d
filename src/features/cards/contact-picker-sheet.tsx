import Feather from '@expo/vector-icons/Feather';
import { useEffect, useState } from 'react';
import { FlatList, Pressable, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isDecoyMode } from '@/core/current-account';
import type { ContactCard } from '@/model/contents/contact';
import { canUsePhoneBook } from '@/platform/address-book';
import { contactsStatus, useContactsStore } from '@/store/contacts-store';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { pressFill } from '@/ui/press-fill';
import { LOADING_FAILED } from '@/ui/query-status';
import { Sheet } from '@/ui/sheet';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { UserListItem } from '@/ui/user-row';
import { type ContactPickerMode, listPickableContacts } from './card-contacts';
import { profileContactCard } from './contact-card';
import { phoneBookErrorAlert, pickPhoneBookContact } from './phone-book';

interface ContactPickerSheetProps {
  mode: ContactPickerMode;
  botName?: string;
  /** The caller closes the sheet. */
  onPick(card: ContactCard): void;
  onClose(): void;
}

export function ContactPickerSheet({ mode, botName, onPick, onClose }: ContactPickerSheetProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const [query, setQuery] = useState('');
  const contacts = useContactsStore((state) => state.contacts);
  const status = useContactsStore(contactsStatus);
  const isLoading = useRefreshContacts();
  const rows = listPickableContacts(contacts, mode, query);
  const isForBot = mode === 'bot';
  return (
    <Sheet
      size="tall"
      style={styles.sheet}
      title={isForBot ? 'Приложить контакт' : 'Контакт'}
      onClosed={onClose}
    >
      {isForBot ? (
        <Text style={styles.note}>
          {botName || 'Бот'} получит имя и номер телефона выбранного контакта. Здесь только контакты с
          подтверждённым номером.
        </Text>
      ) : null}
      <ListSearchField value={query} onChangeText={setQuery} placeholder="Поиск" raised />
      <FlatList
        style={styles.list}
        contentContainerStyle={{ paddingBottom: bottom + 12 }}
        data={rows}
        keyExtractor={({ id }) => id}
        {...SEARCHABLE_LIST_PROPS}
        ListHeaderComponent={
          !isForBot && canUsePhoneBook && !isDecoyMode() ? <PhoneBookRow onPick={onPick} /> : undefined
        }
        ListEmptyComponent={
          <ListNotice
            status={isLoading ? 'loading' : status}
            failure={LOADING_FAILED}
            onRetry={() => void useContactsStore.getState().refresh()}
          >
            {emptyText(mode, query)}
          </ListNotice>
        }
        renderItem={({ item }) => (
          <UserListItem
            user={item}
            contactAlias={item.displayAlias}
            subtitle={item.phone || (item.username ? `@${item.username}` : null)}
            onPress={() => onPick(profileContactCard(item, item.displayAlias))}
          />
        )}
      />
    </Sheet>
  );
}

function emptyText(mode: ContactPickerMode, query: string): string {
  if (query.trim()) return 'Никого не нашли';
  return mode === 'bot' ? 'Нет контактов с подтверждённым номером, который вам виден' : 'Контактов пока нет';
}

/** Refreshes the contacts once. Returns true until the request has finished. */
function useRefreshContacts(): boolean {
  const [isLoading, setIsLoading] = useState(true);
  useEffect(() => {
    void useContactsStore
      .getState()
      .refresh()
      .finally(() => setIsLoading(false));
  }, []);
  return isLoading;
}

function PhoneBookRow({ onPick }: Pick<ContactPickerSheetProps, 'onPick'>) {
  const styles = useStyles();
  const { colors } = useTheme();
  const pick = async () => {
    try {
      const card = await pickPhoneBookContact();
      if (card) onPick(card);
    } catch (error) {
      phoneBookErrorAlert(error);
    }
  };
  return (
    <Pressable
      style={pressFill(styles.phoneBook, colors.fillSubtle)}
      accessibilityRole="button"
      onPress={() => void pick()}
    >
      <View style={styles.phoneBookIcon}>
        <Feather name="book-open" size={20} color={colors.onAccent} />
      </View>
      <View style={styles.phoneBookTexts}>
        <Text style={styles.phoneBookTitle}>Из телефонной книги</Text>
        <Text style={styles.phoneBookNote}>Все номера и почта контакта</Text>
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  // Grows with its rows within these limits.
  sheet: { height: 'auto', minHeight: '60%', maxHeight: '85%' },
  note: { paddingHorizontal: 20, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  list: { marginTop: 8 },
  phoneBook: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 60,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  phoneBookIcon: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 20,
    backgroundColor: colors.accent,
  },
  phoneBookTexts: { flex: 1, gap: 2 },
  phoneBookTitle: { color: colors.text, fontSize: 15, lineHeight: 20, fontWeight: '600' },
  phoneBookNote: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
