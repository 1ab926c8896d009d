import { useEffect, useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { StickerImage } from '@/features/emoji/stickers/sticker-image';
import type { StickerLink } from '@/model/contents/sticker';
import { SkeletonBar } from '@/ui/skeleton-bar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useChatState, useChatView } from '../chat-view';
import { handleSendSticker } from '../sends/send-media';
import { chooseGreeting } from './choose-greeting';

const STICKER_SIZE = 132;

export function EmptyChatGreeting() {
  const styles = useStyles();
  const hasComposer = useChatState((state) => state.composerHeight > 0);
  return (
    <View style={styles.card}>
      <Text style={styles.title}>Здесь пока тихо…</Text>
      {hasComposer ? (
        <>
          <Text style={styles.text}>Напишите сообщение или отправьте приветствие стикером</Text>
          <GreetingSticker />
        </>
      ) : null}
    </View>
  );
}

function GreetingSticker() {
  const styles = useStyles();
  const view = useChatView();
  const [sticker, setSticker] = useState<StickerLink | null>();
  useEffect(() => {
    let isUnmounted = false;
    const show = (chosen: StickerLink | null) => {
      if (!isUnmounted) setSticker(chosen);
    };
    chooseGreeting().then(show, () => show(null)); // the text alone is a greeting, too
    return () => {
      isUnmounted = true;
    };
  }, []);
  if (sticker === undefined) {
    return <SkeletonBar width={STICKER_SIZE} height={STICKER_SIZE} style={styles.loading} />;
  }
  if (!sticker) return null;
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel="Отправить приветствие"
      onPress={() => void handleSendSticker(view, sticker)}
    >
      <StickerImage uri={sticker.url} mime={sticker.mime} style={styles.sticker} />
    </Pressable>
  );
}

const useStyles = makeStyles(() => ({
  // The same on every wallpaper, light or dark.
  card: {
    maxWidth: 280,
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 20,
    paddingVertical: 16,
    borderRadius: 20,
    backgroundColor: 'rgba(33,45,58,0.85)',
  },
  title: { color: '#FFFFFF', fontSize: 15, fontWeight: '600', textAlign: 'center' },
  text: { color: '#E6EDF3', fontSize: 15, textAlign: 'center' },
  sticker: { width: STICKER_SIZE, height: STICKER_SIZE },
  loading: { borderRadius: 24 },
}));
