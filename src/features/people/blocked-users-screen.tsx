import { useState } from 'react';
import { FlatList, Pressable, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { resolveContactName } from '@/model/people';
import type { UserSummary } from '@/model/types/people';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { useContactsStore } from '@/store/contacts-store';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { Button } from '@/ui/button';
import { ListNotice } from '@/ui/list-notice';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { pressFill } from '@/ui/press-fill';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { usePageQuery } from '@/ui/use-page-query';
import { UserListItem } from '@/ui/user-row';
import { unblockUserWithToast } from './block-actions';
import { useOpenProfile } from './use-open-profile';

export function BlockedUsersScreen() {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { users, loadedFor } = useBlockedUsersStore();
  const { loadError } = usePageQuery(
    'blocked',
    () => useBlockedUsersStore.getState().load(),
    'Не удалось загрузить список — проверьте соединение',
  );
  return (
    <View style={styles.screen}>
      <PhoneScreenHeader title="Заблокированные" />
      <FlatList
        data={users}
        keyExtractor={({ id }) => id}
        contentContainerStyle={[styles.list, { paddingBottom: bottom + 16 }]}
        ListHeaderComponent={
          <Text style={styles.hint}>
            Заблокированные пользователи не могут писать Вам сообщения, звонить и добавлять Вас в группы.
          </Text>
        }
        ListEmptyComponent={
          loadedFor ? (
            <ListNotice>Список пуст</ListNotice>
          ) : (
            <LoadingPlaceholder {...loadError} style={styles.waiting} />
          )
        }
        renderItem={({ item }) => <BlockedUser user={item} />}
      />
      <BottomNavScrim />
    </View>
  );
}

function BlockedUser({ user }: { user: UserSummary }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const openProfile = useOpenProfile();
  const alias = useContactsStore((state) => state.contactsById[user.id]?.displayAlias);
  const [isBusy, setBusy] = useState(false);
  const unblock = async () => {
    setBusy(true);
    await unblockUserWithToast(user, resolveContactName(user, alias));
    setBusy(false);
  };
  return (
    <View style={styles.row}>
      <Pressable
        style={pressFill(styles.person, colors.fillSubtle)}
        accessibilityRole="button"
        onPress={() => openProfile(user.id)}
      >
        <UserListItem user={user} contactAlias={alias} />
      </Pressable>
      <Button
        variant="link"
        small
        label="Разблокировать"
        busy={isBusy}
        style={styles.unblock}
        onPress={() => void unblock()}
      />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  list: { width: '100%', maxWidth: 720, alignSelf: 'center' },
  hint: { padding: 16, color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
  waiting: { marginTop: 40 },
  row: { flexDirection: 'row', alignItems: 'center' },
  person: { flex: 1, minWidth: 0 },
  unblock: { minWidth: 120, justifyContent: 'flex-end', paddingHorizontal: 16, paddingVertical: 10 },
}));
