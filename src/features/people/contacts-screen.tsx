import { type ComponentProps, type ReactNode, useDeferredValue, useMemo, useRef, useState } from 'react';
import { type FlatList, useWindowDimensions, View } from 'react-native';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { isSpaceKnown, useContactSpacesStore } from '@/store/contact-spaces-store';
import { contactsStatus, useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useDeviceContactsStore } from '@/store/device-contacts-store';
import type { DeviceContactEntry } from '@/store/phone-book/people-to-invite';
import { useSpacesStore } from '@/store/spaces-store';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, useSearchFieldFocus } from '@/ui/list-search-field';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { PageCarousel, useCarousel } from '@/ui/page-carousel';
import { PillStrip } from '@/ui/pill-strip';
import { PillTab } from '@/ui/pill-tabs';
import { LOADING_FAILED } from '@/ui/query-status';
import { HeaderButton, TabScreenHeader } from '@/ui/screen-header';
import { ScrollAwayHeaderArea, useScrollAwayHeader } from '@/ui/scroll-away-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useConfirm } from '@/ui/use-confirm';
import type { LoadErrorProps } from '@/ui/use-page-query';
import { buildContactsPaneRows, type ContactsPaneRow, findContacts } from './contact-rows';
import { ContactsPane } from './contacts-pane';
import { inviteContactToApp } from './invite-to-app';
import { useContactsLoading } from './use-contacts-loading';

/** Rows rendered on each keystroke of a search; the others follow right after. */
const ROWS_IN_VIEW = 12;

/** Returns the search results, which all panes share. */
function useContactSearch(query: string, showsChatPartnersFirst: boolean) {
  const contacts = useContactsStore((state) => state.contacts);
  const toInvite = useDeviceContactsStore((state) => state.entries);
  const chats = useConversationListStore((state) => state.conversations);
  return useMemo(() => {
    const chatPartnerIds = showsChatPartnersFirst
      ? new Set(chats.flatMap(({ type, participantId }) => (type === 'direct' ? (participantId ?? []) : [])))
      : null;
    return findContacts(contacts, toInvite, query, chatPartnerIds);
  }, [contacts, toInvite, chats, query, showsChatPartnersFirst]);
}

export function ContactsScreen() {
  const styles = useStyles();
  const header = useScrollAwayHeader();
  const { ref: field, focusSoon } = useSearchFieldFocus();
  const list = useRef<FlatList<ContactsPaneRow>>(null);
  const [query, setQuery] = useState('');
  const confirmDialog = useConfirm();
  const { showsChatPartnersFirst, spacesLoadError } = useContactsLoading();
  const searchResults = useContactSearch(query, showsChatPartnersFirst);
  const panes = usePanes();
  const status = useContactsStore(contactsStatus);
  const hasContacts = useContactsStore((state) => state.contacts.length > 0);
  const hasPeopleToInvite = useDeviceContactsStore((state) => state.entries.length > 0);

  const askToInvite = ({ name, phone }: DeviceContactEntry) =>
    confirmDialog.ask({
      title: 'Контакт не в приложении',
      message: `${name} ещё не пользуется Kestrup. Отправить приглашение?`,
      cancelLabel: 'Отменить',
      confirmLabel: 'Пригласить',
      dismissOnBackdrop: true,
      onConfirm: () => void inviteContactToApp(phone),
    });
  const openSearch = () => {
    list.current?.scrollToOffset({ offset: 0, animated: true });
    header.reset();
    focusSoon();
  };
  if (status === 'loading') {
    return (
      <View style={styles.screen}>
        <TabScreenHeader title="Контакты" />
        <LoadingPlaceholder style={styles.waiting} />
      </View>
    );
  }
  return (
    <View style={styles.screen}>
      <TabScreenHeader
        title="Контакты"
        right={
          header.collapsed && query === '' ? (
            <HeaderButton icon="search" label="Поиск" onPress={openSearch} />
          ) : null
        }
      />
      <ScrollAwayHeaderArea
        header={header}
        search={
          <ListSearchField
            ref={field}
            value={query}
            onChangeText={setQuery}
            placeholder="Поиск контактов"
            onClear={() => setQuery('')}
          />
        }
        sticky={panes.keys.length > 1 ? <PaneTabs panes={panes} /> : null}
      >
        {!hasContacts && !hasPeopleToInvite ? (
          <EmptyContacts />
        ) : (
          <Panes panes={panes} onChange={() => header.reset()}>
            {(spaceId, isShown) => (
              <Pane
                ref={isShown ? list : undefined}
                searchResults={searchResults}
                spaceId={spaceId}
                query={query}
                spacesLoadError={spacesLoadError}
                topInset={header.height}
                scrollHandler={isShown ? header.scrollHandler : undefined}
                onAskToInvite={askToInvite}
              />
            )}
          </Panes>
        )}
      </ScrollAwayHeaderArea>
      {confirmDialog.element}
    </View>
  );
}

function EmptyContacts() {
  const styles = useStyles();
  const { hasFailed, refresh } = useContactsStore();
  if (hasFailed) {
    return (
      <LoadingPlaceholder failure={LOADING_FAILED} onRetry={() => void refresh()} style={styles.empty} />
    );
  }
  return (
    <ListNotice style={styles.empty}>
      Пока нет контактов — они появляются автоматически, когда приглашённые вами люди регистрируются, а также
      их можно добавить вручную из меню чата
    </ListNotice>
  );
}

/** Returns one pane with all contacts, then one for each space except the global one. */
function usePanes() {
  const spaces = useSpacesStore((state) => state.spaces);
  const [selectedKey, select] = useState<string | null>(null);
  const keys = [null, ...spaces.filter(({ isLegacy }) => !isLegacy).map(({ id }) => id)];
  // Falls back to all contacts if the space was left.
  const index = Math.max(0, keys.indexOf(selectedKey));
  return { keys, index, select: (paneIndex: number) => select(keys[paneIndex] ?? null) };
}
type PaneChoice = ReturnType<typeof usePanes>;

function PaneTabs({ panes: { keys, index, select } }: { panes: PaneChoice }) {
  const names = useSpacesStore((state) => state.spaceNames);
  return (
    <PillStrip centred>
      {keys.map((key, tabIndex) => (
        <PillTab
          key={key}
          index={tabIndex}
          active={tabIndex === index}
          label={key ? names[key] || 'Пространство' : 'Все'}
          onPress={() => select(tabIndex)}
        />
      ))}
    </PillStrip>
  );
}

interface PanesProps {
  panes: PaneChoice;
  onChange(): void;
  children(spaceId: string | null, isShown: boolean): ReactNode;
}

/** Key of the pane with all contacts. */
const ALL_CONTACTS = 'all';

function Panes({ panes: { keys, index, select }, onChange, children }: PanesProps) {
  const styles = useStyles();
  const window = useWindowDimensions();
  const [width, setWidth] = useState(window.width);
  const order = keys.map((key) => key ?? ALL_CONTACTS);
  const activeId = order[index] ?? ALL_CONTACTS;
  const carousel = useCarousel({
    order,
    activeId,
    onChoose: (id) => {
      select(order.indexOf(id));
      onChange();
    },
    width,
    focused: true,
  });
  if (keys.length === 1) return children(null, /* isShown */ true);
  return (
    <View style={styles.panes} onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
      <PageCarousel
        carousel={carousel}
        renderPage={(id) => children(id === ALL_CONTACTS ? null : id, id === activeId)}
      />
    </View>
  );
}

interface PaneProps
  extends Omit<ComponentProps<typeof ContactsPane>, 'rows' | 'loadError' | 'getSpacesLabel'> {
  searchResults: ReturnType<typeof useContactSearch>;
  spaceId: string | null;
  query: string;
  spacesLoadError: LoadErrorProps;
}

function Pane({ searchResults, spaceId, query, spacesLoadError, ...pane }: PaneProps) {
  const spaceIdsByUser = useContactSpacesStore((state) => state.byUserId);
  const names = useSpacesStore((state) => state.spaceNames);
  const rows = useMemo(
    () => buildContactsPaneRows(searchResults, spaceId, spaceIdsByUser),
    [searchResults, spaceId, spaceIdsByUser],
  );
  const areContactsKnown = spaceId === null || isSpaceKnown(spaceIdsByUser, spaceId);
  const isTyping = useDeferredValue(query) !== query;
  const getSpacesLabel = (userId: string) =>
    spaceIdsByUser &&
    (spaceIdsByUser[userId] ?? [])
      .filter((id) => id !== LEGACY_SPACE_ID)
      .map((id) => names[id] || 'Пространство')
      .join(', ');
  return (
    <ContactsPane
      {...pane}
      rows={isTyping ? rows.slice(0, ROWS_IN_VIEW) : rows}
      getSpacesLabel={getSpacesLabel}
      loadError={areContactsKnown ? null : spacesLoadError}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.surface },
  waiting: { marginTop: 60 },
  empty: { margin: 'auto' },
  panes: { flex: 1 },
}));
