import { useSyncExternalStore } from 'react';
import { Pressable, Text } from 'react-native';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { makeStyles } from '@/ui/theme/make-styles';
import { useMayAnnounce } from '../sends/announce';
import { matchSlashCommands } from '../sends/slash-commands';
import type { ComposerDocument } from './composer-document';

/** Names the commands of a space's notices while one is being typed. */
export function SlashSuggestions({ message }: { message: ComposerDocument }) {
  const styles = useStyles();
  const mayAnnounce = useMayAnnounce();
  const text = useSyncExternalStore(message.subscribe, () => message.doc.text);
  if (!mayAnnounce) return null;
  return matchSlashCommands(text).map(({ name, description }) => (
    <Pressable
      key={name}
      {...keepFocusOnPress}
      accessibilityRole="button"
      style={({ pressed }) => [styles.command, pressed && styles.pressed]}
      onPress={() => message.replace(`/${name} `)}
    >
      <Text style={styles.name}>/{name}</Text>
      <Text style={styles.description}>{description}</Text>
    </Pressable>
  ));
}

const useStyles = makeStyles((colors) => ({
  command: { gap: 2, paddingHorizontal: 14, paddingVertical: 10, borderRadius: 20 },
  pressed: { backgroundColor: colors.fillSubtle },
  name: { color: colors.accent, fontSize: 15, fontWeight: '600' },
  description: { color: colors.textSecondary, fontSize: 13 },
}));
