import { effectiveSecretary, matchesScope, type SecretaryScope } from '@/model/secretaries';
import { useSecretariesStore } from '@/store/secretaries-store';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { openSecretaries, saveOrAlert, useBotLabel, useSecretariesLoaded } from './assistant-chats';

interface AssistantChat {
  conversationId: string;
  spaceId: string | null;
}

/** Returns the label of the menu item that opens `ChatAssistantMenu`, with the chat's current assistant. */
export function useChatAssistantLabel(chat: AssistantChat): string {
  const loaded = useSecretariesLoaded();
  const { rules, paused } = useSecretariesStore();
  const getBotLabel = useBotLabel();
  if (!loaded) return 'Ассистент';
  const botUserId = effectiveSecretary(rules, chat)?.botUserId;
  return botUserId
    ? `Ассистент: ${getBotLabel(botUserId)}${paused ? ' (пауза)' : ''}`
    : 'Ассистент: выключен';
}

export function ChatAssistantMenu({ chat, onClose }: { chat: AssistantChat; onClose(): void }) {
  const { loaded, rules, botUserIds } = useSecretariesStore();
  const getBotLabel = useBotLabel();
  const scope: SecretaryScope = { kind: 'chat', conversationId: chat.conversationId };
  const currentBotId = rules.find((rule) => matchesScope(rule, scope))?.botUserId;

  /** A `botUserId` of null turns the assistant off here, undefined applies the general settings. */
  const createMenuItem = (
    botUserId: string | null | undefined,
    label: string,
    appearance: Pick<ActionMenuItem, 'icon' | 'destructive'>,
  ): ActionMenuItem => ({
    ...appearance,
    id: botUserId ?? label,
    label: loaded && botUserId === currentBotId ? `✓ ${label}` : label,
    onPress() {
      void saveOrAlert(
        useSecretariesStore.getState().setRule(scope, botUserId),
        'Не удалось сохранить',
        'Проверьте подключение и попробуйте ещё раз.',
      );
    },
  });
  return (
    <ActionMenu
      title="Ассистент в этом чате"
      items={[
        ...botUserIds.map((id) => createMenuItem(id, getBotLabel(id), { icon: 'cpu' })),
        createMenuItem(undefined, 'Как в общих настройках', { icon: 'corner-up-left' }),
        createMenuItem(null, 'Выключить в этом чате', { icon: 'slash', destructive: true }),
        {
          icon: 'settings',
          label: 'Все настройки ассистента',
          onPress: openSecretaries,
        },
      ]}
      footer={
        loaded && botUserIds.length === 0
          ? 'Нет ботов-ассистентов: откройте бота с «Режимом ассистента» и нажмите «Начать».'
          : 'Бот читает новые сообщения этого чата и отвечает от Вашего имени.'
      }
      onClose={onClose}
    />
  );
}
