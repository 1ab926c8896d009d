import { Image } from 'expo-image';
import { useState } from 'react';
import { notoEmojiWebpUrl } from '../noto-emoji';
import { LOCAL_NOTO_EMOJI } from '../noto-images';
import { EmojiText } from './emoji-text';

export function StaticNotoEmoji({ emoji, size = 30 }: { emoji: string; size?: number }) {
  const [hasFailed, setFailed] = useState(false);
  if (hasFailed) return <EmojiText text={emoji} size={size} />;
  return (
    <Image
      source={LOCAL_NOTO_EMOJI[emoji] ?? notoEmojiWebpUrl(emoji)}
      style={{ width: size, height: size }}
      contentFit="contain"
      cachePolicy="memory-disk"
      transition={180}
      autoplay={false}
      accessibilityLabel={emoji}
      onError={() => setFailed(true)}
    />
  );
}
