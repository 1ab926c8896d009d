import Feather from '@expo/vector-icons/Feather';
import { Text, View } from 'react-native';
import { forwardSharedItems, goToSharedMessage } from '@/features/navigation/shared-message';
import type { MessageAttachment } from '@/model/contents/attachments';
import type { SharedMediaEntry } from '@/model/types/groups';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useWideLayout } from '@/ui/wide-layout';
import { Control } from './player-controls';
import { songRefOf } from './song-refs';

interface PlaylistSelectionHeaderProps {
  /** Attachment ids. */
  selected: ReadonlySet<string>;
  onClear(): void;
  /** Called when another screen replaces the sheet. */
  onLeave(): void;
}

/**
 * Actions for the selected songs. Only those whose message is known can be shown in the chat or forwarded.
 */
export function PlaylistSelectionHeader({ selected, onClear, onLeave }: PlaylistSelectionHeaderProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isWide = useWideLayout();
  const playlist = useAudioPlaybackStore((state) => state.playlist);
  const entries = playlist
    .filter(({ attachmentId }) => selected.has(attachmentId))
    .flatMap(toSharedMediaEntries);
  const [first] = entries;
  return (
    <View style={styles.header}>
      <Control label="Отменить выделение" onPress={onClear}>
        <Feather name="x" size={22} color={colors.text} />
      </Control>
      <Text style={styles.count} accessibilityRole="header" accessibilityLiveRegion="polite">
        {selected.size}
      </Text>
      {first && entries.length === 1 ? (
        <Control
          label="Перейти к сообщению"
          onPress={() => {
            onLeave();
            goToSharedMessage(first, isWide);
          }}
        >
          <Feather name="eye" size={20} color={colors.text} />
        </Control>
      ) : null}
      {first ? (
        <Control
          label="Переслать"
          onPress={() => {
            onLeave();
            void forwardSharedItems(entries);
          }}
        >
          <Feather name="corner-up-right" size={20} color={colors.text} />
        </Control>
      ) : null}
    </View>
  );
}

function toSharedMediaEntries(attachment: MessageAttachment): SharedMediaEntry[] {
  const ref = songRefOf(attachment.attachmentId);
  return ref ? [{ ...ref, key: `${ref.messageId}:${attachment.attachmentId}`, attachment }] : [];
}

const useStyles = makeStyles((colors) => ({
  header: { flexDirection: 'row', alignItems: 'center', gap: 8, height: 52, paddingHorizontal: 10 },
  count: { flex: 1, color: colors.text, fontSize: 16, fontWeight: '700' },
}));
