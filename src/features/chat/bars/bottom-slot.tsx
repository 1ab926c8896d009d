import type { ReactNode } from 'react';
import { Pressable, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { unblockUserWithToast } from '@/features/people/block-actions';
import { makeStyles } from '@/ui/theme/make-styles';
import { getOtherPerson, useWriteRestriction } from '../actions/can-write';
import { useChatState, useChatView } from '../chat-view';
import { applyMute } from '../menus/mute';
import { ScheduledButton } from '../scheduled/scheduled-button';
import { useCanAnnounce } from '../sends/announce';
import { Bar } from './bar';
import { FloatingComposer, useResetComposerHeight } from './floating-composer';
import { ForwardBar } from './forward-bar';
import { SearchBar } from './search-bar';

/** The composer below the timeline, or the reason why there is none. */
export function BottomSlot() {
  const view = useChatView();
  const detail = useChatState((state) => state.detail);
  const isSearching = useChatState((state) => state.search !== null);
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  const canAnnounce = useCanAnnounce();
  const restriction = useWriteRestriction();
  const person = getOtherPerson(detail);
  const name = useChatState(({ people }) => (person ? people.names[person.id] : undefined));

  if (isSearching) return <SearchBar />;
  if (isSelecting) return <ForwardBar />;
  if (restriction === 'notices' && !canAnnounce) return <BottomInset />;
  if (restriction === 'read-only') {
    const isMuted = Boolean(detail?.muted);
    return (
      <BarButton
        label={isMuted ? 'Включить уведомления' : 'Отключить уведомления'}
        onPress={() => void applyMute(view, !isMuted, null)}
      />
    );
  }
  if (restriction === 'account deleted') return <BarNote text="Аккаунт удалён" />;
  if (person && restriction === 'blocked') {
    return (
      <BarButton
        label="Разблокировать"
        onPress={() => void unblockUserWithToast(person, name ?? 'Пользователь')}
      />
    );
  }
  if (restriction === 'banned') {
    return (
      <BarNote
        text={`${detail?.isChannel ? 'Канал заблокирован' : 'Группа заблокирована'} за нарушение правил`}
      />
    );
  }
  if (restriction === 'topic closed') return <BarNote text="Тема закрыта" />;
  return <FloatingComposer />;
}

/** Users who can no longer write here may still have scheduled messages. */
function ReaderBar({ children }: { children: ReactNode }) {
  const styles = useStyles();
  return (
    <Bar>
      <View style={styles.row}>
        {children}
        <ScheduledButton />
      </View>
    </Bar>
  );
}

function BarButton({ label, onPress }: { label: string; onPress(): void }) {
  const styles = useStyles();
  return (
    <ReaderBar>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={label}
        style={({ pressed }) => [styles.button, pressed && styles.pressed]}
        onPress={onPress}
      >
        <Text style={styles.buttonText}>{label}</Text>
      </Pressable>
    </ReaderBar>
  );
}

function BarNote({ text }: { text: string }) {
  const styles = useStyles();
  return (
    <ReaderBar>
      <Text style={styles.note}>{text}</Text>
    </ReaderBar>
  );
}

function BottomInset() {
  useResetComposerHeight();
  const { bottom } = useSafeAreaInsets();
  return <View style={{ height: bottom }} />;
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 12 },
  button: { flex: 1, alignItems: 'center', paddingVertical: 6 },
  pressed: { opacity: 0.7 },
  buttonText: { color: colors.accent, fontSize: 16, fontWeight: '600' },
  note: { flex: 1, paddingVertical: 6, color: colors.textSecondary, fontSize: 15, textAlign: 'center' },
}));
