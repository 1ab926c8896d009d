import Feather from '@expo/vector-icons/Feather';
import { Fragment } from 'react';
import { Pressable, Text } from 'react-native';
import { useStickersStore } from '@/store/stickers-store';
import { Card, CardDivider, CardTextInput } from '@/ui/cards';
import type { GlyphName } from '@/ui/glyphs';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { NEW_PACK } from './use-new-sticker';

const MAX_TITLE_LENGTH = 64;

interface StickerPackPickerProps {
  /** Id of the selected pack, or `NEW_PACK`. */
  target: string;
  onChoose(target: string): void;
  /** Title of the new pack. */
  title: string;
  onChangeTitle(title: string): void;
}

/** Choice between the user's packs and a new one with a title. */
export function StickerPackPicker({ target, onChoose, title, onChangeTitle }: StickerPackPickerProps) {
  const packs = useStickersStore((state) => state.packs);
  return (
    <Card>
      {packs
        .filter(({ isOwn }) => isOwn)
        .map((pack) => (
          <Fragment key={pack.id}>
            <ChoiceRow
              icon="circle"
              label={pack.title}
              count={pack.stickerCount}
              isSelected={target === pack.id}
              onPress={() => onChoose(pack.id)}
            />
            <CardDivider />
          </Fragment>
        ))}
      <ChoiceRow
        icon="plus"
        label="Новый набор"
        isSelected={target === NEW_PACK}
        onPress={() => onChoose(NEW_PACK)}
      />
      {target === NEW_PACK ? (
        <CardTextInput
          value={title}
          onChangeText={onChangeTitle}
          placeholder="Название набора"
          maxLength={MAX_TITLE_LENGTH}
        />
      ) : null}
    </Card>
  );
}

interface ChoiceRowProps {
  icon: GlyphName;
  label: string;
  count?: number;
  isSelected: boolean;
  onPress(): void;
}

function ChoiceRow({ icon, label, count, isSelected, onPress }: ChoiceRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      style={pressFill(styles.row, colors.fillSubtle)}
      onPress={onPress}
      accessibilityRole="radio"
      aria-checked={isSelected}
    >
      <Feather
        name={isSelected ? 'check-circle' : icon}
        size={20}
        color={isSelected ? colors.accent : colors.textSecondary}
      />
      <Text style={styles.label} numberOfLines={1}>
        {label}
      </Text>
      {count === undefined ? null : <Text style={styles.count}>{count}</Text>}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 48, paddingHorizontal: 16 },
  label: { flex: 1, minWidth: 0, color: colors.text, fontSize: 16, lineHeight: 22 },
  count: { color: colors.textSecondary, fontSize: 15, lineHeight: 20 },
}));
