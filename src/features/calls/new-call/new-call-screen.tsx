import Feather from '@expo/vector-icons/Feather';
import { useLocalSearchParams } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { FlatList, type TextInputInstance, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isDecoyMode } from '@/core/current-account';
import { formatContactLabel, resolveAvatarUri } from '@/model/people';
import { formatPhoneInput, isPlausiblePhone } from '@/model/phone';
import type { CallMedia } from '@/model/types/calls';
import type { Contact } from '@/model/types/people';
import { useCallStore } from '@/store/call-store';
import { contactsStatus, useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useGoBackIfFocused } from '@/ui/back-button';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { ErrorLine } from '@/ui/error-line';
import { IconButton } from '@/ui/icon-button';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { keepNumberCaret } from '@/ui/number-caret';
import { LOADING_FAILED } from '@/ui/query-status';
import { SectionHeading } from '@/ui/section-heading';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useRequest } from '@/ui/use-request';
import { dialPhoneNumber } from '../call-service';
import { startDirectCall } from '../direct-call';
import { DialPane } from './dial-pane';
import { findPeople, getRecentContacts } from './find-people';
import { PersonRow } from './person-row';

/** Opens with the dial pad when the URL contains a number. */
export function NewCallScreen() {
  const styles = useStyles();
  const params = useLocalSearchParams<{ number?: string }>();
  // It would belong to a real person: decoy contacts have no numbers.
  const number = isDecoyMode() ? null : params.number;
  const [isDialling, setDialling] = useState(Boolean(number));
  const [text, setText] = useState(number ? formatPhoneInput(number) : '');
  const { isBusy, error, placeCall, clearError } = usePlaceCall();

  const dial = (media: CallMedia) => placeCall(() => dialPhoneNumber(text, media));
  const switchMode = () => {
    setDialling(!isDialling);
    setText('');
    clearError();
  };
  return (
    <View style={styles.screen}>
      <View style={styles.column}>
        {isDialling ? (
          <NumberField
            number={text}
            onChange={setText}
            onSubmit={() => isPlausiblePhone(text) && dial('AUDIO')}
            onSwitch={switchMode}
          />
        ) : (
          <ListSearchField
            value={text}
            onChangeText={setText}
            placeholder="Имя, номер, @имя_пользователя"
            trailing={<ModeButton icon="grid" label="Набрать номер" onPress={switchMode} />}
          />
        )}
        <ErrorLine text={error} style={styles.error} />
        {isDialling ? (
          <DialPane number={text} isBusy={isBusy} onChange={setText} onDial={dial} />
        ) : (
          <People
            query={text}
            onCall={(contact, media) =>
              placeCall(() => callContact(contact, media), 'Не удалось начать звонок')
            }
          />
        )}
      </View>
      <BottomNavScrim />
    </View>
  );
}

function callContact(contact: Contact, media: CallMedia) {
  const name = formatContactLabel(contact, contact.displayAlias);
  const avatarUri = resolveAvatarUri(contact, contact.customPhotoUri);
  return startDirectCall({ id: contact.id, name, avatarUri }, media);
}

/**
 * Places one call at a time. The screen closes as soon as the call is on its way, and stays open if it could
 * not be placed.
 */
function usePlaceCall() {
  const goBack = useGoBackIfFocused();
  const { isBusy, error, setError, run } = useRequest();
  const placeCall = (call: () => Promise<void>, failure: string | null = null) =>
    void run(async () => {
      await call();
      if (useCallStore.getState().phase !== 'idle') goBack();
    }, failure);
  return { isBusy, error, placeCall, clearError: () => setError(null) };
}

interface NumberFieldProps {
  number: string;
  onChange(number: string): void;
  onSubmit(): void;
  onSwitch(): void;
}

function NumberField({ number, onChange, onSubmit, onSwitch }: NumberFieldProps) {
  const { colors } = useTheme();
  const ref = useRef<TextInputInstance>(null);
  useEffect(() => ref.current?.focus(), []);
  return (
    <ListSearchField
      ref={ref}
      value={number}
      onChangeText={(newText) => {
        keepNumberCaret('phone-pad');
        onChange(formatPhoneInput(newText, number));
      }}
      placeholder="Номер телефона"
      inputMode="none"
      icon={<Feather name="phone" size={16} color={colors.textSecondary} />}
      trailing={<ModeButton icon="type" label="Найти по имени" onPress={onSwitch} />}
      onSubmit={onSubmit}
    />
  );
}

function ModeButton(props: { icon: 'type' | 'grid'; label: string; onPress(): void }) {
  const { colors } = useTheme();
  return <IconButton {...props} color={colors.accent} hitSlop={12} />;
}

type Row = { key: string; contact: Contact } | { key: string; heading: string };

function buildRows(contacts: Contact[], recentContacts: Contact[]): Row[] {
  const all = contacts.map((contact) => ({ key: contact.id, contact }));
  if (recentContacts.length === 0) return all;
  return [
    { key: 'recent', heading: 'Часто общаетесь' },
    ...recentContacts.map((contact) => ({ key: `recent ${contact.id}`, contact })),
    { key: 'all', heading: 'Контакты' },
    ...all,
  ];
}

interface PeopleProps {
  query: string;
  onCall(contact: Contact, media: CallMedia): void;
}

function People({ query, onCall }: PeopleProps) {
  const { bottom } = useSafeAreaInsets();
  const contacts = useContactsStore((state) => state.contacts);
  const status = useContactsStore(contactsStatus);
  const chats = useConversationListStore((state) => state.conversations);
  if (contacts.length === 0) {
    return (
      <ListNotice
        status={status}
        failure={LOADING_FAILED}
        onRetry={() => void useContactsStore.getState().refresh()}
      >
        Пока некому звонить — добавьте контакты, и они появятся здесь.
      </ListNotice>
    );
  }
  const recentContacts = query.trim() ? [] : getRecentContacts(contacts, chats);
  return (
    <FlatList
      data={buildRows(findPeople(contacts, query), recentContacts)}
      keyExtractor={({ key }) => key}
      {...SEARCHABLE_LIST_PROPS}
      contentContainerStyle={{ paddingBottom: bottom + 16 }}
      ListEmptyComponent={<ListNotice>Ничего не нашли</ListNotice>}
      renderItem={({ item }) =>
        'heading' in item ? (
          <SectionHeading text={item.heading} />
        ) : (
          <PersonRow contact={item.contact} onCall={onCall} />
        )
      }
    />
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  column: { flex: 1, width: '100%', maxWidth: 640, alignSelf: 'center' },
  error: { paddingHorizontal: 16, paddingTop: 8 },
}));
