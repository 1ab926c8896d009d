import { effectiveSecretary, isOfScope, type SecretaryScope } from '@/model/secretaries';
import { useSecretariesStore } from '@/store/secretaries-store';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { openSecretaries, saveOrAlert, useBotLabel, useSecretariesLoaded } from './assistant-chats';

interface AssistantChat {
  conversationId: string;
  spaceId: string | null;
}

/** Names who answers in the chat, for the menu item that opens the choice. */
export function useChatAssistantLabel(chat: AssistantChat): string {
  const loaded = useSecretariesLoaded();
  const { rules, paused } = useSecretariesStore();
  const labelOf = useBotLabel();
  if (!loaded) return 'Ассистент';
  const botUserId = effectiveSecretary(rules, chat)?.botUserId;
  return botUserId ? `Ассистент: ${labelOf(botUserId)}${paused ? ' (пауза)' : ''}` : 'Ассистент: выключен';
}

export function ChatAssistantMenu({ chat, onClose }: { chat: AssistantChat; onClose(): void }) {
  const { loaded, rules, botUserIds } = useSecretariesStore();
  const labelOf = useBotLabel();
  const scope: SecretaryScope = { kind: 'chat', conversationId: chat.conversationId };
  const inForce = rules.find((rule) => isOfScope(rule, scope))?.botUserId;

  const choice = (
    botUserId: string | null | undefined,
    label: string,
    look: Pick<ActionMenuItem, 'icon' | 'destructive'>,
  ): ActionMenuItem => ({
    ...look,
    id: botUserId ?? label,
    label: loaded && botUserId === inForce ? `✓ ${label}` : label,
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
        ...botUserIds.map((id) => choice(id, labelOf(id), { icon: 'cpu' })),
        choice(undefined, 'Как в общих настройках', { icon: 'corner-up-left' }),
        choice(null, 'Выключить в этом чате', { icon: 'slash', destructive: true }),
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
