import { Text, View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { type MemberTag, withTagColor } from './member-tags';

/** Tag beside a member's name, in its own colour unless another one is given. */
export function MemberTagChip({ tag, color: customColor }: { tag: MemberTag; color?: string }) {
  const styles = useStyles();
  const { text, color: tagColor } = withTagColor(tag, useTheme().colors);
  const color = customColor ?? tagColor;
  return (
    <View style={[styles.chip, { backgroundColor: `${color}2E` }]}>
      <Text style={[styles.text, { color }]} numberOfLines={1}>
        {text}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  chip: { flexShrink: 0, maxWidth: 120, paddingHorizontal: 6, paddingVertical: 1, borderRadius: 6 },
  text: { fontSize: 10, fontWeight: '600' },
}));
