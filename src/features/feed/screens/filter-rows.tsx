import Feather from '@expo/vector-icons/Feather';
import { useRouter } from 'expo-router';
import { Pressable, Text, View } from 'react-native';
import { useFeedStore, useMutedSources } from '@/store/feed-store';

import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { FEED_FILTER_OPTIONS } from './filter-options';

interface FilterRowsProps {
  /** Each row has a description. */
  hasHints?: boolean;
  /** Called when another page opens. */
  onLeave?: () => void;
}

/** Filters for the feed, and a link to the sources removed from it. */
export function FilterRows({ hasHints, onLeave }: FilterRowsProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  const hiddenKinds = useFeedStore((state) => state.hiddenKinds);
  const mutedCount = useMutedSources().length;
  const openMuted = () => {
    onLeave?.();
    router.push('/feed-muted');
  };
  const row = pressFill(styles.row, colors.fillSubtle);
  return (
    <>
      <Text style={styles.title} accessibilityRole="header">
        Показывать в ленте
      </Text>
      {FEED_FILTER_OPTIONS.map(({ kind, label, hint }) => {
        const isShown = !hiddenKinds.includes(kind);
        return (
          <Pressable
            key={kind}
            style={row}
            onPress={() => useFeedStore.getState().toggleKind(kind)}
            role="checkbox"
            aria-checked={isShown}
            accessibilityLabel={label}
          >
            <View style={[styles.box, isShown && styles.ticked]}>
              {isShown ? <Feather name="check" size={14} color={colors.onAccent} /> : null}
            </View>
            <Texts label={label} hint={hasHints ? hint : null} />
          </Pressable>
        );
      })}
      <View style={styles.divider} />
      <Pressable style={row} onPress={openMuted} accessibilityRole="button">
        <Feather name="bell-off" size={20} color={colors.textSecondary} />
        <Texts
          label={`Скрытые (${mutedCount})`}
          hint={hasHints ? 'Каналы и боты, которых нет в ленте' : null}
        />
        {hasHints ? <Feather name="chevron-right" size={18} color={colors.textSecondary} /> : null}
      </Pressable>
    </>
  );
}

function Texts({ label, hint }: { label: string; hint: string | null }) {
  const styles = useStyles();
  return (
    <View style={styles.texts}>
      <Text style={styles.label}>{label}</Text>
      {hint ? <Text style={styles.hint}>{hint}</Text> : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  title: {
    paddingHorizontal: 16,
    paddingTop: 14,
    paddingBottom: 6,
    color: colors.textSecondary,
    fontSize: 13,
    lineHeight: 18,
    fontWeight: '600',
  },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    minHeight: 44,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  box: {
    width: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.textSecondary,
    borderRadius: 6,
  },
  ticked: { borderColor: colors.accent, backgroundColor: colors.accent },
  texts: { flex: 1, minWidth: 0 },
  label: { color: colors.text, fontSize: 15, lineHeight: 20, fontWeight: '500' },
  hint: { color: colors.textSecondary, fontSize: 12, lineHeight: 16 },
  divider: { height: 1, marginVertical: 4, backgroundColor: colors.border },
}));
