import { useRouter } from 'expo-router';
import type { ReactNode } from 'react';
import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { stickerFileUrl } from '@/api/stickers-api';
import type { StickerPack } from '@/model/types/stickers';
import { useStickersStore } from '@/store/stickers-store';
import { Card } from '@/ui/cards';
import type { GlyphName } from '@/ui/glyphs';
import { IconButton } from '@/ui/icon-button';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { StickerImage } from '../stickers/sticker-image';
import { alertPackChangeFailed, stickerCountText } from './pack-texts';

interface InstalledPacksProps {
  packs: StickerPack[];
  busyId: string | null;
  isReordering: boolean;
  onOpenMenu(pack: StickerPack): void;
}

/** The user's packs, in the order of the panel. */
export function InstalledPacks({ packs, busyId, isReordering, onOpenMenu }: InstalledPacksProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const renderControls = (pack: StickerPack, index: number) => {
    if (pack.id === busyId) return <ActivityIndicator size="small" color={colors.accent} />;
    if (!isReordering) return <RowButton icon="more-vertical" label="Ещё" onPress={() => onOpenMenu(pack)} />;
    return (
      <>
        <RowButton
          icon="chevron-up"
          label="Выше"
          disabled={index === 0}
          onPress={() => movePack(packs, index, -1)}
        />
        <RowButton
          icon="chevron-down"
          label="Ниже"
          disabled={index === packs.length - 1}
          onPress={() => movePack(packs, index, 1)}
        />
      </>
    );
  };
  return (
    <View style={styles.card}>
      <Card divided>
        {packs.map((pack, index) => (
          <PackRow key={pack.id} pack={pack}>
            {renderControls(pack, index)}
          </PackRow>
        ))}
      </Card>
    </View>
  );
}

function movePack(packs: StickerPack[], index: number, direction: 1 | -1) {
  const ids = packs.map(({ id }) => id);
  const [moved] = ids.splice(index, 1);
  ids.splice(index + direction, 0, moved!);
  useStickersStore.getState().reorder(ids).catch(alertPackChangeFailed);
}

function PackRow({ pack, children }: { pack: StickerPack; children: ReactNode }) {
  const styles = useStyles();
  const router = useRouter();
  const [icon] = pack.stickers;
  return (
    <View style={styles.row}>
      {icon ? (
        <StickerImage uri={stickerFileUrl(icon.id)} mime={icon.mime} autoPlay={false} style={styles.icon} />
      ) : (
        <View style={[styles.icon, styles.emptyIcon]} />
      )}
      <Pressable
        style={pressFade(styles.texts)}
        onPress={() => router.push(`/stickers/pack/${encodeURIComponent(pack.id)}`)}
        accessibilityRole="button"
      >
        <Text style={styles.title} numberOfLines={1}>
          {pack.title}
        </Text>
        <Text style={styles.count}>
          {stickerCountText(pack.stickerCount)}
          {pack.isOwn ? ' · мой набор' : ''}
        </Text>
      </Pressable>
      {children}
    </View>
  );
}

interface RowButtonProps {
  icon: GlyphName;
  label: string;
  disabled?: boolean;
  onPress(): void;
}

function RowButton({ icon, label, disabled = false, onPress }: RowButtonProps) {
  const { colors } = useTheme();
  return (
    <IconButton
      icon={icon}
      color={colors.textSecondary}
      backgroundSize={32}
      hitSlop={4}
      disabled={disabled}
      onPress={onPress}
      label={label}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  card: { paddingHorizontal: 16 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 12, paddingVertical: 10 },
  icon: { width: 40, height: 40 },
  emptyIcon: { borderRadius: 8, backgroundColor: colors.fillSubtle },
  texts: { flex: 1, minWidth: 0 },
  title: { color: colors.text, fontSize: 16, lineHeight: 22, fontWeight: '500' },
  count: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
