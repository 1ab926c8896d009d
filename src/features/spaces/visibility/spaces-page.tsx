import Feather from '@expo/vector-icons/Feather';
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, Pressable, ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { foldForSearch } from '@/model/graphemes';
import type { Space } from '@/model/types/spaces';
import { appAlert } from '@/store/alert-store';
import { useAppLockStore } from '@/store/app-lock-store';
import { applySpaceVisibilityLocally } from '@/store/conversation-list-store';
import { useMediaToastStore } from '@/store/media-toast-store';
import { GLOBAL_SPACE_LABEL, useSpacesStore } from '@/store/spaces-store';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { ListSearchField, SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { pressFill } from '@/ui/press-fill';
import { REORDERABLE_ROW_HEIGHT, ReorderableRow } from '@/ui/reorderable-row';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CreateSpaceModal } from '../joining/create-space-modal';
import { PendingBar } from './pending-bar';
import { LeaveOrDeleteButton, SpaceRow, VisibilityButton } from './space-row';
import { SpaceVisibilitySheet, type SpaceVisibilityTarget } from './space-visibility-sheet';
import { REVEALED_TEXT, useCodeWord } from './use-code-word';
import { useLeaveOrDeleteSpace } from './use-leave-or-delete-space';
import { useSpaceOrder } from './use-space-order';
import { useSpaceVisibilityDraft } from './use-space-visibility-draft';
import { useVisibilityOverview } from './use-visibility-overview';

const MAX_SEARCH_LENGTH = 64;

/** Manages the user's spaces: their order, leaving or deleting them, and which devices show them. */
export function SpacesPage() {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  const { bottom } = useSafeAreaInsets();
  const isDecoyMode = useAppLockStore((state) => state.decoyMode);
  const spaces = useSpacesStore((state) => state.spaces);
  const spaceNames = useSpacesStore((state) => state.spaceNames);
  const globalSpace = spaces.find(({ isLegacy }) => isLegacy);
  const otherSpaces = spaces.filter(({ isLegacy }) => !isLegacy);
  const sortedSpaces = globalSpace ? [globalSpace, ...otherSpaces] : otherSpaces;
  const labelFor = ({ id, isLegacy }: Space) =>
    spaceNames[id] ?? (isLegacy ? GLOBAL_SPACE_LABEL : 'Пространство');

  const [search, setSearch] = useState('');
  const [isCreating, setCreating] = useState(false);
  const [target, setTarget] = useState<SpaceVisibilityTarget | null>(null);
  const visibility = useVisibilityOverview();
  const { overview } = visibility;
  const codeWord = useCodeWord(search, () => setSearch(''), visibility);
  /** The toast appears where the bar will be, with the same text. */
  const isToastVisible = useMediaToastStore(({ message }) => message === REVEALED_TEXT);
  const draft = useSpaceVisibilityDraft(overview, sortedSpaces);
  const order = useSpaceOrder(otherSpaces.map(({ id }) => id));
  const leaveOrDelete = useLeaveOrDeleteSpace();

  const devices = overview?.devices ?? [];
  const countHidingDevices = ({ id }: Space) =>
    devices.filter((device) => draft.isHidden(device.id, id)).length;
  const query = foldForSearch(search.trim());
  const isFound = (space: Space) => foldForSearch(labelFor(space)).includes(query);
  const rows = order.ids.flatMap((id) => otherSpaces.find((space) => space.id === id) ?? []).filter(isFound);

  const visibilityButton = (space: Space) =>
    devices.length > 0 ? (
      <VisibilityButton
        isHidden={countHidingDevices(space) > 0}
        onPress={() => setTarget({ kind: 'space', spaceId: space.id })}
      />
    ) : null;

  const renderSpace = (space: Space) => (
    <SpaceRow
      space={space}
      name={labelFor(space)}
      hiddenCount={countHidingDevices(space)}
      onPress={() => router.push({ pathname: '/space/details', params: { spaceId: space.id } })}
    >
      {visibilityButton(space)}
      <LeaveOrDeleteButton
        icon="log-out"
        label="Выйти из пространства"
        isBusy={leaveOrDelete.leavingId === space.id}
        onPress={() => leaveOrDelete.confirmLeave({ ...space, name: labelFor(space) })}
      />
      {space.myRole === 'OWNER' ? (
        <LeaveOrDeleteButton
          icon="trash-2"
          label="Удалить пространство"
          isBusy={leaveOrDelete.deletingId === space.id}
          onPress={() => leaveOrDelete.confirmDelete({ ...space, name: labelFor(space) })}
        />
      ) : null}
    </SpaceRow>
  );

  if (spaces.length === 0 && !visibility.areSpacesLoaded && !isDecoyMode) {
    return (
      <View style={styles.page}>
        <PhoneScreenHeader title="Пространства" />
        <LoadingPlaceholder {...visibility.spacesLoadError} style={styles.loading} />
      </View>
    );
  }
  return (
    <View style={styles.page}>
      <PhoneScreenHeader title="Пространства" />
      <ScrollView
        style={styles.list}
        contentContainerStyle={[styles.column, { paddingBottom: bottom + 32 }]}
        {...SEARCHABLE_LIST_PROPS}
      >
        <Pressable
          style={pressFill(styles.create, colors.fillSubtle)}
          accessibilityRole="button"
          onPress={() => setCreating(true)}
        >
          <View style={styles.plus}>
            <Feather name="plus" size={22} color={colors.onAccent} />
          </View>
          <Text style={styles.createText}>Создать пространство</Text>
        </Pressable>
        <ListSearchField
          value={search}
          onChangeText={(text) => setSearch(text.slice(0, MAX_SEARCH_LENGTH))}
          placeholder="Поиск пространств"
          trailing={codeWord.isBusy ? <ActivityIndicator size="small" color={colors.accent} /> : null}
          onClear={codeWord.isBusy ? undefined : () => setSearch('')}
        />
        {globalSpace && isFound(globalSpace) ? (
          <View style={styles.fixedRow}>
            <SpaceRow
              space={globalSpace}
              name={labelFor(globalSpace)}
              hiddenCount={countHidingDevices(globalSpace)}
            >
              {visibilityButton(globalSpace)}
            </SpaceRow>
          </View>
        ) : null}
        {rows.map((space, index) =>
          // Search results cannot be reordered: their positions differ from those in the full list.
          query ? (
            <View key={space.id} style={styles.fixedRow}>
              {renderSpace(space)}
            </View>
          ) : (
            <ReorderableRow
              key={space.id}
              style={styles.movableRow}
              index={index}
              count={rows.length}
              onMove={order.move}
              onDragEnd={order.endDrag}
            >
              {renderSpace(space)}
            </ReorderableRow>
          ),
        )}
        {rows.length === 0 ? <NoSpaces /> : null}
      </ScrollView>
      {draft.changedDeviceIds.length > 0 && !target ? (
        <PendingBar
          icon="edit-2"
          text={`Видимость изменена на ${draft.changedDeviceIds.length} устр. — изменения ещё не применены`}
          actions={[
            { label: 'Отменить', onPress: draft.reset },
            {
              label: 'Сохранить',
              onPress: () => setTarget({ kind: 'device', deviceId: draft.changedDeviceIds[0]! }),
            },
          ]}
        />
      ) : null}
      {visibility.isRevealed && !isToastVisible && !isDecoyMode && !target ? (
        <PendingBar
          icon="unlock"
          text={REVEALED_TEXT}
          actions={[{ label: 'Скрыть', onPress: () => void codeWord.hideAgain(), disabled: codeWord.isBusy }]}
        />
      ) : null}
      <BottomNavScrim />
      <CreateSpaceModal
        visible={isCreating}
        onClose={() => setCreating(false)}
        onCreate={useSpacesStore.getState().createSpace}
      />
      {overview ? (
        <SpaceVisibilitySheet
          target={target}
          overview={overview}
          spaces={sortedSpaces}
          labelFor={labelFor}
          draft={draft}
          onClose={() => setTarget(null)}
          onApplied={(changes) => {
            visibility.apply(changes);
            void visibility.reload();
            appAlert('Готово', 'Настройки видимости пространств применены на всех выбранных устройствах.');
            applySpaceVisibilityLocally().catch(() => {}); // the event for this change does the same
          }}
        />
      ) : null}
    </View>
  );
}

function NoSpaces() {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.empty}>
      <Feather name="layers" size={40} color={colors.textSecondary} />
      <Text style={styles.emptyTitle}>У вас пока нет пространств</Text>
      <Text style={styles.emptyText}>Создайте своё или дождитесь приглашения от кого-то ещё</Text>
    </View>
  );
}

/** Width of the drag handle of a movable row. */
const HANDLE_WIDTH = 46;

const useStyles = makeStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.background },
  loading: { marginTop: 40 },
  list: { flex: 1 },
  column: { width: '100%', maxWidth: 640, alignSelf: 'center' },
  create: { flexDirection: 'row', alignItems: 'center', gap: 14, paddingHorizontal: 16, paddingVertical: 12 },
  plus: {
    width: 42,
    height: 42,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 21,
    backgroundColor: colors.accent,
  },
  createText: { color: colors.accent, fontSize: 16, fontWeight: '600' },
  fixedRow: { flexDirection: 'row', height: REORDERABLE_ROW_HEIGHT, paddingLeft: HANDLE_WIDTH },
  movableRow: { backgroundColor: colors.background },
  empty: { alignItems: 'center', gap: 8, paddingHorizontal: 32, paddingVertical: 48 },
  emptyTitle: { color: colors.text, fontSize: 17, fontWeight: '600', textAlign: 'center' },
  emptyText: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
}));
