import Feather from '@expo/vector-icons/Feather';
import { Pressable, Text, View } from 'react-native';
import type { StorageCategory } from '@/messaging/storage-usage';
import { Button } from '@/ui/button';
import { Card } from '@/ui/cards';
import { pressFill } from '@/ui/press-fill';
import { SkeletonBar } from '@/ui/skeleton-bar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CATEGORY_STYLES } from './categories';
import { formatBytes, formatShare } from './format-bytes';
import type { StorageState } from './use-storage';

/** Shows what is stored on the device, and lets the user select what to delete. */
export function UsageCard({ storage, onClear }: { storage: StorageState; onClear(): void }) {
  const styles = useStyles();
  const { usage, categories, selectedSize, isClearing } = storage;
  const isEmpty = usage !== null && categories.length === 0;
  const sizeLabel = selectedSize > 0 ? `  ${formatBytes(selectedSize)}` : '';
  return (
    <Card>
      {usage === null ? (
        <>
          <SkeletonRow />
          <SkeletonRow />
          <SkeletonRow />
        </>
      ) : null}
      {isEmpty ? <Text style={styles.empty}>Кэш пуст</Text> : null}
      {categories.map((category) => (
        <CategoryRow key={category} storage={storage} category={category} />
      ))}
      <View style={styles.foot}>
        <Button
          label={`Очистить кэш${sizeLabel}`}
          busy={isClearing}
          disabled={selectedSize === 0}
          onPress={onClear}
        />
      </View>
    </Card>
  );
}

function CategoryRow({ storage, category }: { storage: StorageState; category: StorageCategory }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { label, color } = CATEGORY_STYLES[category];
  const size = storage.usage?.[category] ?? 0;
  const isSelected = storage.selection.has(category);
  return (
    <Pressable
      accessibilityRole="checkbox"
      aria-checked={isSelected}
      style={pressFill(styles.row, colors.fillSubtle)}
      onPress={() => storage.toggle(category)}
    >
      <View style={[styles.mark, isSelected && { borderColor: color, backgroundColor: color }]}>
        {isSelected ? <Feather name="check" size={13} color="#FFFFFF" /> : null}
      </View>
      <Text style={styles.label} numberOfLines={1}>
        {label} <Text style={styles.share}>{formatShare(size, storage.total)}</Text>
      </Text>
      <Text style={styles.size}>{formatBytes(size)}</Text>
    </Pressable>
  );
}

function SkeletonRow() {
  const styles = useStyles();
  return (
    <View style={styles.row}>
      <SkeletonBar width={20} height={20} />
      <SkeletonBar width="45%" />
      <View style={styles.gap} />
      <SkeletonBar width={60} />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 48, paddingHorizontal: 16 },
  mark: {
    width: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.border,
    borderRadius: 10,
  },
  label: { flex: 1, color: colors.text, fontSize: 16 },
  share: { fontWeight: '700' },
  size: { color: colors.accent, fontSize: 15 },
  gap: { flex: 1 },
  empty: { padding: 20, color: colors.textSecondary, fontSize: 15, textAlign: 'center' },
  foot: { padding: 12 },
}));
