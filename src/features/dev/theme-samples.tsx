import { Text, View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';
import { COLOR_THEMES } from '@/ui/theme/palettes';
import { useTheme } from '@/ui/theme/use-theme';
import { ChatWallpaper } from '@/ui/theme/wallpaper';

export function WallpaperSamples() {
  const styles = useStyles();
  const { scheme } = useTheme();
  return (
    <>
      <View style={styles.chat}>
        <ChatWallpaper />
        <View style={[styles.bubble, styles.other]}>
          <Text style={styles.otherText}>Ветер сегодня с моря. Пойдём смотреть на пустельг?</Text>
          <Text style={styles.otherMeta}>12:40</Text>
        </View>
        <View style={[styles.bubble, styles.own]}>
          <Text style={styles.ownText}>Да! Возьму бинокль и чай 🫖</Text>
          <Text style={styles.ownMeta}>12:41</Text>
        </View>
      </View>
      <View style={styles.tiles}>
        {([1, 2] as const).map((id) => (
          <View key={id} style={styles.tile}>
            <ChatWallpaper choice={{ kind: 'pattern', id }} zoom={0.28} />
          </View>
        ))}
        <View style={styles.tile}>
          <ChatWallpaper choice={{ kind: 'color', color: '#5B7FA8', color2: '#B48AC9' }} />
        </View>
        {COLOR_THEMES.slice(1).map(({ id }) => (
          <View key={id} style={styles.tile}>
            <ChatWallpaper colorTheme={id} scheme={scheme} zoom={0.28} />
          </View>
        ))}
      </View>
    </>
  );
}

export function PaletteSamples() {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.tiles}>
      {Object.entries(colors).map(([name, color]) => (
        <View key={name} style={styles.swatch}>
          <View style={[styles.swatchColor, { backgroundColor: color }]} />
          <Text style={styles.swatchName} numberOfLines={1}>
            {name}
          </Text>
        </View>
      ))}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  chat: {
    height: 420,
    justifyContent: 'flex-end',
    gap: 8,
    padding: 12,
    overflow: 'hidden',
    borderRadius: 14,
    backgroundColor: colors.chatBackground,
  },
  bubble: { maxWidth: '78%', paddingHorizontal: 12, paddingVertical: 8, borderRadius: 16 },
  other: { alignSelf: 'flex-start', backgroundColor: colors.bubbleOther },
  own: { alignSelf: 'flex-end', backgroundColor: colors.bubbleOwn },
  otherText: { color: colors.bubbleOtherText, fontSize: 16, lineHeight: 21 },
  ownText: { color: colors.bubbleOwnText, fontSize: 16, lineHeight: 21 },
  otherMeta: { alignSelf: 'flex-end', color: colors.bubbleOtherMeta, fontSize: 12 },
  ownMeta: { alignSelf: 'flex-end', color: colors.bubbleOwnMeta, fontSize: 12 },
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  tile: { width: 76, height: 112, overflow: 'hidden', borderRadius: 12 },
  swatch: { width: 104, gap: 4 },
  swatchColor: { height: 28, borderRadius: 8, borderWidth: 1, borderColor: colors.border },
  swatchName: { color: colors.textSecondary, fontSize: 11 },
}));
