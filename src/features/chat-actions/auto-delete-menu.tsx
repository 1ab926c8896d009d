import { useState } from 'react';
import { AccountChangedError } from '@/core/current-account';
import { AUTO_DELETE_PRESETS, formatAutoDeleteLabel } from '@/model/auto-delete-labels';
import { appAlert } from '@/store/alert-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { toast } from '@/store/toast';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { AutoDeleteSheet } from './auto-delete-sheet';

interface AutoDeleteMenuProps {
  conversationId: string;
  /** In seconds; null when auto-delete is off. */
  current: number | null;
  topOffset?: number;
  /** Returns to the parent menu. Without it, "Назад" closes this one. */
  onBack?(): void;
  onClose(): void;
  /** Called once the server has accepted the new period. */
  onChanged(seconds: number | null): void;
}

/** Sets the auto-delete period of a chat, for all its members. Render it only while it is open. */
export function AutoDeleteMenu(props: AutoDeleteMenuProps) {
  const { current, topOffset, onBack, onClose } = props;
  const [isChoosingPeriod, setChoosingPeriod] = useState(false);

  const choose = (seconds: number | null) => {
    if (seconds) askWhetherToDeleteHistory(props, seconds);
    else void changeAutoDelete(props, null);
  };
  if (isChoosingPeriod) {
    return (
      <AutoDeleteSheet
        current={current}
        onCancel={() => setChoosingPeriod(false)}
        onConfirm={(seconds) => {
          onClose();
          choose(seconds);
        }}
      />
    );
  }
  const disableItem: ActionMenuItem = {
    icon: 'slash',
    label: 'Выключить',
    destructive: true,
    onPress: () => choose(null),
  };
  return (
    <ActionMenu
      title={current ? `Автоудаление: ${formatAutoDeleteLabel(current)}` : undefined}
      footer="Сообщения, отправленные в этот чат, будут удалены через выбранное Вами время."
      topOffset={topOffset}
      onClose={onClose}
      items={[
        { icon: 'arrow-left', label: 'Назад', keepsOpen: true, onPress: onBack ?? onClose },
        ...AUTO_DELETE_PRESETS.map(
          ({ seconds, label }): ActionMenuItem => ({ icon: 'clock', label, onPress: () => choose(seconds) }),
        ),
        { icon: 'sliders', label: 'Настроить', keepsOpen: true, onPress: () => setChoosingPeriod(true) },
        current !== null && disableItem,
      ]}
    />
  );
}

function askWhetherToDeleteHistory(props: AutoDeleteMenuProps, seconds: number) {
  appAlert(
    `Автоудаление через ${formatAutoDeleteLabel(seconds)}`,
    'Удалять только новые сообщения или ещё и всю историю старше этого срока?',
    [
      { text: 'Только новые', onPress: () => void changeAutoDelete(props, seconds) },
      {
        text: 'И старую историю',
        style: 'destructive',
        onPress: () => void changeAutoDelete(props, seconds, { applyToHistory: true }),
      },
      { text: 'Отмена', style: 'cancel' },
    ],
    { cancelBelow: true },
  );
}

async function changeAutoDelete(
  { conversationId, onChanged }: AutoDeleteMenuProps,
  seconds: number | null,
  { applyToHistory = false } = {},
) {
  try {
    await useConversationListStore.getState().setAutoDelete(conversationId, seconds, applyToHistory);
  } catch (error) {
    if (error instanceof AccountChangedError) return;
    appAlert('Автоудаление', 'Не удалось изменить автоудаление');
    return;
  }
  onChanged(seconds);
  toast(
    seconds
      ? `Новые сообщения в чате будут автоматически удаляться через ${formatAutoDeleteLabel(seconds)}`
      : 'Автоудаление отключено',
  );
}
