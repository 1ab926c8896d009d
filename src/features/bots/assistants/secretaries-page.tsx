import { useState } from 'react';
import { Text } from 'react-native';
import { SwitchRow } from '@/features/settings/switch-row';
import { matchesScope, type SecretaryScope } from '@/model/secretaries';
import { LEGACY_SPACE_ID, type Space } from '@/model/types/spaces';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useSecretariesStore } from '@/store/secretaries-store';
import { useSpacesStore } from '@/store/spaces-store';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { Card } from '@/ui/cards';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { SettingsPage, SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { usePageQuery } from '@/ui/use-page-query';
import { ChatPicker } from './assistant-chat-picker';
import { saveOrAlert, useBotLabel, useChatTitle } from './assistant-chats';

/** The scope whose assistant is being chosen. */
interface SecretaryChoice {
  scope: SecretaryScope;
  title: string;
  /** Offers to remove the scope's own rule, so that the more general one applies. */
  allowInherit: boolean;
}

const save = (change: Promise<void>) =>
  void saveOrAlert(change, 'Не удалось сохранить', 'Проверьте соединение и попробуйте снова.');

/** Settings for the bots that answer on the user's behalf: everywhere, per space and per chat. */
export function SecretariesPage() {
  const isLoaded = useSecretariesStore((state) => state.loaded);
  const rules = useSecretariesStore((state) => state.rules);
  const { loadError } = usePageQuery(
    'secretaries',
    () => useSecretariesStore.getState().load(),
    'Не удалось загрузить настройки',
  );
  const chatTitle = useChatTitle();
  const [choice, setChoice] = useState<SecretaryChoice | null>(null);
  const [isPicking, setPicking] = useState(false);
  return (
    <SettingsPage
      title="Ассистенты"
      overlay={
        <>
          <ChatPicker
            visible={isPicking}
            exclude={rules.flatMap(({ conversationId }) => conversationId ?? [])}
            onClose={() => setPicking(false)}
            onPick={(chat) => {
              const scope: SecretaryScope = { kind: 'chat', conversationId: chat.conversationId };
              setPicking(false);
              setChoice({ scope, title: chatTitle(chat), allowInherit: false });
            }}
          />
          {choice ? <ChoiceMenu {...choice} onClose={() => setChoice(null)} /> : null}
        </>
      }
    >
      {isLoaded ? (
        <Sections onChoose={setChoice} onAddChat={() => setPicking(true)} />
      ) : (
        <LoadingPlaceholder {...loadError} />
      )}
    </SettingsPage>
  );
}

interface SectionsProps {
  onChoose(choice: SecretaryChoice): void;
  onAddChat(): void;
}

function Sections({ onChoose, onAddChat }: SectionsProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { paused, rules, botUserIds } = useSecretariesStore();
  const { spaces, spaceNames } = useSpacesStore();
  const chats = useConversationListStore((state) => state.conversations);
  const getBotLabel = useBotLabel();
  const chatTitle = useChatTitle();
  const hasBots = botUserIds.length > 0;

  const renderRow = (choice: SecretaryChoice, labelWithoutRule: string, title = choice.title) => {
    const rule = rules.find((candidate) => matchesScope(candidate, choice.scope));
    const botLabel = rule?.botUserId ? getBotLabel(rule.botUserId) : 'Выключен';
    return (
      <SettingsRow
        key={JSON.stringify(choice.scope)}
        chevron
        title={title}
        subtitle={rule ? botLabel : labelWithoutRule}
        // The rule of a chat can be removed even without any bots.
        disabled={!hasBots && choice.scope.kind !== 'chat'}
        onPress={() => onChoose(choice)}
      />
    );
  };
  return (
    <>
      <SettingsSection hint="Бот-ассистент читает новые сообщения в выбранных чатах и отвечает в них от Вашего имени. Выключатель останавливает всех ассистентов сразу, настройки сохраняются.">
        <SwitchRow
          title="Ассистент включён"
          value={!paused}
          onChange={(isOn) => save(useSecretariesStore.getState().setPaused(!isOn))}
        />
      </SettingsSection>
      {hasBots ? null : (
        <Card>
          <Text style={styles.noBots}>
            Пока нет ботов-ассистентов. Откройте чат с ботом, у которого включён «Режим ассистента», и нажмите
            «Начать» — он появится здесь.
          </Text>
        </Card>
      )}
      <SettingsSection label="Общий ассистент" hint="Отвечает везде, где не настроен другой ассистент.">
        {renderRow(
          { scope: { kind: 'default' }, title: 'Общий ассистент', allowInherit: false },
          'Не выбран',
          'Для всех остальных чатов',
        )}
      </SettingsSection>
      {spaces.length > 0 ? (
        <SettingsSection label="Пространства">
          {spaces.map((space) => {
            const title = spaceTitle(space, spaceNames[space.id]);
            return renderRow(
              { scope: { kind: 'space', spaceId: space.id }, title, allowInherit: true },
              'Как общий',
            );
          })}
        </SettingsSection>
      ) : null}
      <SettingsSection
        label="Отдельные чаты"
        hint="Свой ассистент или «Выключить здесь» для конкретного чата. Это же можно сделать в меню «⋮» самого чата."
      >
        {rules.flatMap(({ conversationId }) => {
          if (!conversationId) return [];
          const chat = chats.find((candidate) => candidate.conversationId === conversationId);
          const title = chat ? chatTitle(chat) : 'Чат';
          return renderRow({ scope: { kind: 'chat', conversationId }, title, allowInherit: true }, '');
        })}
        <SettingsRow
          icon="plus"
          iconBackground={null}
          iconColor={colors.accent}
          title="Добавить чат"
          titleColor={colors.accent}
          onPress={onAddChat}
        />
      </SettingsSection>
    </>
  );
}

const spaceTitle = ({ id, isLegacy }: Space, name: string | undefined) =>
  id === LEGACY_SPACE_ID || isLegacy ? 'Глобальное' : name || 'Пространство';

function ChoiceMenu({ scope, title, allowInherit, onClose }: SecretaryChoice & { onClose(): void }) {
  const botUserIds = useSecretariesStore((state) => state.botUserIds);
  const getBotLabel = useBotLabel();
  const choose = (botUserId: string | null | undefined) => () =>
    save(useSecretariesStore.getState().setRule(scope, botUserId));
  const inherit: ActionMenuItem = {
    icon: 'corner-up-left',
    label: scope.kind === 'space' ? 'Как общий ассистент' : 'Как в пространстве',
    onPress: choose(undefined),
  };
  return (
    <ActionMenu
      title={title}
      items={[
        ...botUserIds.map(
          (id): ActionMenuItem => ({ icon: 'cpu', id, label: getBotLabel(id), onPress: choose(id) }),
        ),
        ...(allowInherit ? [inherit] : []),
        {
          icon: 'slash',
          label: scope.kind === 'default' ? 'Не выбран' : 'Выключить здесь',
          destructive: true,
          onPress: choose(null),
        },
      ]}
      onClose={onClose}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  noBots: { padding: 16, color: colors.text, fontSize: 15, lineHeight: 21 },
}));
