import { useSyncExternalStore } from 'react';
import { Text } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';
import { sendBotText } from '../../bots/send-to-bot';
import { useChatState, useChatView } from '../../chat-view';
import { useBotCommands } from '../../people/use-chat-bots';
import { useCanAnnounce } from '../../sends/announce';
import { matchSlashCommands } from '../../sends/slash-commands';
import type { ComposerDocument } from '../composer-document';
import type { SuggestionRow } from './suggestion-row';
import { getTypedCommand, matchBotCommands } from './typed-text';

/** Completes commands after a "/". Bot commands are sent immediately, those of the space wait for text. */
export function useCommandRows(message: ComposerDocument): SuggestionRow[] {
  const view = useChatView();
  const canAnnounce = useCanAnnounce();
  const botCommands = useBotCommands();
  const typed = useSyncExternalStore(message.subscribe, () => getTypedCommand(message));
  const isEditing = useChatState(({ editTarget }) => editTarget !== null);
  if (typed === null || isEditing) return [];
  const typedText = typed.toLowerCase();
  const matches = matchBotCommands(typed, botCommands);
  // Once a bot command is complete, Enter sends it as typed instead of choosing a row.
  const isComplete = matches.some(({ command, send }) =>
    [`/${command}`, send].some((text) => text.toLowerCase() === typedText),
  );
  const botRows = matches.map(({ command, botUsername, description, send }) => ({
    key: send,
    isDefault: !isComplete,
    render: () => (
      <Command name={botUsername ? `${command}@${botUsername}` : command} description={description} />
    ),
    onChoose: () => {
      message.replace('');
      void sendBotText(view, send);
    },
  }));
  const spaceRows = (canAnnounce ? matchSlashCommands(typed) : []).map((command) => ({
    key: command.name,
    isDefault: true,
    render: () => <Command {...command} />,
    onChoose: () => message.replace(`/${command.name} `),
  }));
  return [...botRows, ...spaceRows];
}

function Command({ name, description }: { name: string; description: string }) {
  const styles = useStyles();
  return (
    <>
      <Text style={styles.name} numberOfLines={1}>
        /{name}
      </Text>
      <Text style={styles.description} numberOfLines={1}>
        {description}
      </Text>
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  name: { maxWidth: '55%', color: colors.accent, fontSize: 15, fontWeight: '600' },
  description: { flex: 1, color: colors.textSecondary, fontSize: 13 },
}));
