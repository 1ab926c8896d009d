import { useLocalSearchParams } from 'expo-router';
import { ActivityIndicator, FlatList, Pressable, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useContactsStore } from '@/store/contacts-store';
import { Button } from '@/ui/button';
import { ErrorLine } from '@/ui/error-line';
import { ListNotice } from '@/ui/list-notice';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { pressFade } from '@/ui/press-fill';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { UserListItem } from '@/ui/user-row';
import { useDetailPopupLayout } from '@/ui/wide-layout';
import { ALL_REQUESTS, useJoinRequests } from './use-join-requests';

/** Lists the requests to join a channel whose admins approve members. */
export function JoinRequestsScreen() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const { chatId } = useLocalSearchParams<{ chatId: string }>();
  const contacts = useContactsStore((state) => state.contactsById);
  /** On a phone the name does not fit beside the buttons. */
  const isWide = useDetailPopupLayout();
  const { requests, loadError, busyRequest, error, approve, decline, approveAll } = useJoinRequests(chatId);
  return (
    <View style={styles.screen}>
      <PhoneScreenHeader
        title="Заявки на вступление"
        right={
          requests && requests.length > 1 ? (
            <Button
              variant="link"
              label="Принять всех"
              busy={busyRequest === ALL_REQUESTS}
              onPress={approveAll}
            />
          ) : null
        }
      />
      <ErrorLine text={error} style={styles.error} />
      {requests ? (
        <FlatList
          data={requests}
          keyExtractor={({ userId }) => userId}
          contentContainerStyle={[styles.list, { paddingBottom: bottom + 16 }]}
          ListEmptyComponent={<ListNotice style={styles.empty}>Новых заявок нет</ListNotice>}
          renderItem={({ item: { userId, user } }) => {
            const buttons = (
              <View style={styles.buttons}>
                {busyRequest === userId ? (
                  <ActivityIndicator size="small" color={colors.accent} />
                ) : (
                  <>
                    <DecisionButton label="Отклонить" onPress={() => decline(userId)} />
                    <DecisionButton label="Принять" accent onPress={() => approve(userId)} />
                  </>
                )}
              </View>
            );
            const alias = contacts[userId]?.displayAlias;
            return (
              <>
                <UserListItem
                  user={user}
                  contactAlias={alias}
                  showHandle
                  trailing={isWide ? buttons : null}
                />
                {isWide ? null : <View style={styles.below}>{buttons}</View>}
              </>
            );
          }}
        />
      ) : (
        <LoadingPlaceholder {...loadError} style={styles.waiting} />
      )}
    </View>
  );
}

interface DecisionButtonProps {
  label: string;
  accent?: boolean;
  onPress(): void;
}

function DecisionButton({ label, accent, onPress }: DecisionButtonProps) {
  const styles = useStyles();
  return (
    <Pressable
      style={pressFade([styles.button, accent && styles.accent])}
      accessibilityRole="button"
      onPress={onPress}
    >
      <Text style={[styles.buttonText, accent && styles.accentText]}>{label}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  error: { paddingHorizontal: 16, paddingTop: 12 },
  list: { flexGrow: 1, width: '100%', maxWidth: 720, alignSelf: 'center', paddingTop: 8 },
  empty: { margin: 'auto' },
  waiting: { marginTop: 40 },
  buttons: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 34 },
  below: { paddingLeft: 68, paddingBottom: 10 },
  button: {
    minHeight: 34,
    justifyContent: 'center',
    paddingHorizontal: 12,
    borderRadius: 17,
    backgroundColor: colors.fillSubtle,
  },
  accent: { backgroundColor: colors.accent },
  buttonText: { color: colors.text, fontSize: 13, fontWeight: '600' },
  accentText: { color: colors.onAccent },
}));
