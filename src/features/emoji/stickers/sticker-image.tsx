import { Image } from 'expo-image';
import { useRef, useState } from 'react';
import { type HostInstance, type StyleProp, View, type ViewStyle } from 'react-native';
import { gifMediaUrl } from '@/api/gifs-api';
import { StickerSkeleton } from './sticker-skeleton';
import { useInViewport } from './sticker-visibility';

export { StickerSkeleton };

export interface StickerImageProps {
  uri: string;
  mime?: string | null;
  /** The box it is fitted into. */
  style: StyleProp<ViewStyle>;
  /** False shows one still picture of an animation. */
  autoPlay?: boolean;
  onLoad?: () => void;
  onError?: () => void;
  accessibilityLabel?: string;
}

/** One sticker, wherever the app shows one. Nothing is fetched before it was in view. */
export function StickerImage({ uri, style, onLoad, onError, accessibilityLabel }: StickerImageProps) {
  const box = useRef<HostInstance>(null);
  const inView = useInViewport(box);
  const [isLoaded, setLoaded] = useState(false);
  return (
    <View ref={box} style={style} accessible={!!accessibilityLabel} accessibilityLabel={accessibilityLabel}>
      {isLoaded ? null : <StickerSkeleton />}
      {inView ? (
        <Image
          source={gifMediaUrl(uri)}
          style={{ flex: 1 }}
          contentFit="contain"
          cachePolicy="memory-disk"
          accessible={false}
          onLoad={() => {
            setLoaded(true);
            onLoad?.();
          }}
          onError={onError}
        />
      ) : null}
    </View>
  );
}
