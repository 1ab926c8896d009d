import { useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { openAppLink } from '@/features/navigation/open-app-link';
import { firstGraphemes, previewOf } from '@/model/graphemes';
import { linkHost } from '@/model/links';
import { stripMarkup } from '@/model/markup';
import type { SharedMediaEntry } from '@/model/types/groups';
import { openUrl } from '@/platform/links';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { selectOnLongPress } from './selectable-item';

export function LinkRow({ item }: { item: SharedMediaEntry }) {
  const { url = '', text } = item;
  const styles = useStyles();
  const { colors } = useTheme();
  const [hasFailed, setFailed] = useState(false);
  const address = /^https?:\/\//i.test(url) ? url : `https://${url}`;
  const domain = (linkHost(address) ?? url).replace(/^www\./i, '');
  const open = () => {
    if (!openAppLink(address)) void openUrl(address).catch(() => setFailed(true));
  };
  const caption = previewOf(stripMarkup(text)?.trim() ?? '');
  return (
    <Pressable
      style={pressFill(styles.row, colors.surfaceElevated)}
      accessibilityRole="link"
      onPress={open}
      onLongPress={() => selectOnLongPress(item)}
    >
      <View style={styles.tile}>
        <Text style={styles.letter}>{firstGraphemes(domain).toUpperCase() || '#'}</Text>
      </View>
      <View style={styles.texts}>
        <Text style={styles.domain} numberOfLines={1}>
          {previewOf(domain)}
        </Text>
        <Text style={[styles.link, hasFailed && styles.failed]} numberOfLines={1}>
          {previewOf(url)}
        </Text>
        {caption && caption !== url ? (
          <Text style={styles.caption} numberOfLines={2}>
            {caption}
          </Text>
        ) : null}
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', gap: 12, paddingHorizontal: 16, paddingVertical: 10 },
  tile: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
    backgroundColor: colors.accent,
  },
  letter: { color: colors.onAccent, fontSize: 20, fontWeight: '700' },
  texts: { flex: 1, minWidth: 0, gap: 1 },
  domain: { color: colors.text, fontSize: 15, lineHeight: 20, fontWeight: '600' },
  link: { color: colors.accent, fontSize: 14, lineHeight: 19 },
  failed: { color: colors.danger },
  caption: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
