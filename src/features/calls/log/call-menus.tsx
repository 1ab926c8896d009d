import { router } from 'expo-router';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { openOrDraftDirectChat } from '@/features/navigation/open-chat';
import type { CallMedia, LocalCallRecord } from '@/model/types/calls';
import { useCallsStore } from '@/store/calls-store';
import { useContactsStore } from '@/store/contacts-store';
import { ActionMenu } from '@/ui/action-menu';
import { getPeerName } from './call-log';

/** The menu of one call, opened at `pageY`; the menu of the log; or the confirmation for clearing it. */
export type CallMenu =
  { kind: 'row'; call: LocalCallRecord; pageY: number } | { kind: 'header' } | { kind: 'confirm' };

const EDGE_GAP = 16;
const HEADER_HEIGHT = 56;

interface CallMenuProps {
  onCall(call: LocalCallRecord, media: CallMedia): void;
  /** Runs an action on the log, and shows `failure` if it fails. */
  attempt(failure: string, action: () => Promise<unknown>): void;
  screenHeight: number;
  onChange(menu: CallMenu | null): void;
}

export function CallMenuLayer({ menu, ...props }: CallMenuProps & { menu: CallMenu }) {
  const { top } = useSafeAreaInsets();
  const { onChange, attempt } = props;
  const close = () => onChange(null);
  if (menu.kind === 'row') return <RowMenu {...menu} {...props} />;
  if (menu.kind === 'header') {
    return (
      <ActionMenu
        items={[
          {
            icon: 'trash-2',
            label: 'Очистить историю',
            destructive: true,
            onPress: () => onChange({ kind: 'confirm' }),
          },
        ]}
        topOffset={top + HEADER_HEIGHT}
        rightOffset={12}
        onClose={close}
      />
    );
  }
  const clear = () => attempt('Не удалось очистить историю', () => useCallsStore.getState().clearAll());
  return (
    <ActionMenu
      title="Очистить историю звонков?"
      items={[{ icon: 'trash-2', label: 'Очистить', destructive: true, onPress: clear }]}
      onClose={close}
    />
  );
}

type RowMenuProps = CallMenuProps & { call: LocalCallRecord; pageY: number };

function RowMenu({ call, pageY, screenHeight, onCall, attempt, onChange }: RowMenuProps) {
  const { callId, peerUserId: userId } = call;
  const alias = useContactsStore((state) => state.contactsById[userId]?.displayAlias);
  const close = () => onChange(null);
  const position =
    pageY > screenHeight / 2
      ? { bottomOffset: Math.max(EDGE_GAP, screenHeight - pageY) }
      : { topOffset: Math.max(EDGE_GAP, pageY) };
  return (
    <ActionMenu
      title={getPeerName(call, alias)}
      items={[
        { icon: 'phone', label: 'Позвонить', onPress: () => onCall(call, 'AUDIO') },
        { icon: 'video', label: 'Видеозвонок', onPress: () => onCall(call, 'VIDEO') },
        {
          icon: 'message-circle',
          label: 'Открыть чат',
          onPress: () => attempt('Не удалось открыть чат', () => openOrDraftDirectChat(userId)),
        },
        {
          icon: 'user',
          label: 'Профиль',
          onPress: () => router.push({ pathname: '/profile/[userId]', params: { userId } }),
        },
        {
          icon: 'trash-2',
          label: 'Удалить из журнала',
          destructive: true,
          onPress: () => attempt('Не удалось удалить запись', () => useCallsStore.getState().remove(callId)),
        },
      ]}
      onClose={close}
      {...position}
    />
  );
}
