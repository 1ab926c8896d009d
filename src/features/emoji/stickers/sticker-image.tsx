import {
  type ReactNode,
  type RefObject,
  useContext,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import { type HostInstance, type StyleProp, View, type ViewStyle } from 'react-native';
import { gifMediaUrl } from '@/api/gifs-api';
import { useThemeStore } from '@/store/theme-store';
import { useIsCovered } from '@/ui/cover';
import { LottiePlayer } from '@/ui/lottie-player';
import type { LottieAnimation } from '@/ui/lottie-player-props';
import { cachedLottie, isLottieSticker, loadLottie } from './lottie-loading';
import { RasterSticker } from './raster-sticker';
import { StickerSkeleton } from './sticker-skeleton';
import { StickerVisibilityContext, useInViewport } from './sticker-visibility';

export { StickerSkeleton };

/** The frame shown while an animation is not playing: its middle says more than its start. */
const STILL_PROGRESS = 0.5;

export interface StickerImageProps {
  uri: string;
  mime?: string | null;
  /** Box that the sticker is fitted into. */
  style: StyleProp<ViewStyle>;
  /** False shows a single still frame of an animation. */
  autoPlay?: boolean;
  onLoad?: () => void;
  onError?: () => void;
  accessibilityLabel?: string;
}

/** A sticker, wherever the app shows one. Nothing is fetched until it has been in view. */
export function StickerImage(props: StickerImageProps) {
  return isLottieSticker(props.mime, props.uri) ? <LottieSticker {...props} /> : <PlainSticker {...props} />;
}

function PlainSticker({ uri, onLoad, onError, ...boxProps }: StickerImageProps) {
  const box = useRef<HostInstance>(null);
  const { wasVisible } = useVisibility(box);
  const [isLoaded, setLoaded] = useState(false);
  return (
    <StickerBox {...boxProps} box={box} isLoading={!isLoaded}>
      <RasterSticker
        url={gifMediaUrl(uri)}
        canFetch={wasVisible}
        onLoad={() => {
          setLoaded(true);
          onLoad?.();
        }}
        onError={onError}
      />
    </StickerBox>
  );
}

function LottieSticker({ uri, autoPlay = true, onLoad, onError, ...boxProps }: StickerImageProps) {
  const box = useRef<HostInstance>(null);
  const { inView, wasVisible } = useVisibility(box);
  const isInList = useContext(StickerVisibilityContext) !== null;
  const isCovered = useIsCovered();
  const isAnimationEnabled = useThemeStore((state) => state.animateStickers);
  const [loadedUri, setLoadedUri] = useState<string | null>(null);
  const animation = useLottie(uri, wasVisible, onError);
  // Animations in a list do not loop, so they end on their own when another screen covers the list.
  const isPlaying = autoPlay && isAnimationEnabled && inView && (isInList || !isCovered);
  return (
    <StickerBox {...boxProps} box={box} isLoading={loadedUri !== uri}>
      {/* Out of view, only cached animations keep their player. */}
      {animation && wasVisible && (inView || cachedLottie(uri)) ? (
        <LottiePlayer
          animation={animation}
          playing={isPlaying}
          loop={!isInList}
          progress={STILL_PROGRESS}
          onLoad={() => {
            if (loadedUri === uri) return;
            setLoadedUri(uri);
            onLoad?.();
          }}
          onError={() => onError?.()}
        />
      ) : null}
    </StickerBox>
  );
}

interface StickerBoxProps extends Pick<StickerImageProps, 'style' | 'accessibilityLabel'> {
  box: RefObject<HostInstance | null>;
  isLoading: boolean;
  children: ReactNode;
}

function StickerBox({ box, isLoading, style, accessibilityLabel, children }: StickerBoxProps) {
  return (
    <View
      ref={box}
      style={style}
      role={accessibilityLabel ? 'img' : undefined}
      accessible={!!accessibilityLabel}
      accessibilityLabel={accessibilityLabel}
    >
      {isLoading ? <StickerSkeleton /> : null}
      {children}
    </View>
  );
}

function useVisibility(box: RefObject<HostInstance | null>) {
  const inView = useInViewport(box);
  const [wasVisible, setVisible] = useState(inView);
  if (inView && !wasVisible) setVisible(true);
  return { inView, wasVisible };
}

/** Fetches the animation once the sticker has been in view. */
function useLottie(uri: string, wasVisible: boolean, onError?: () => void): LottieAnimation | undefined {
  const [loaded, setLoaded] = useState<{ uri: string; animation: LottieAnimation }>();
  const notifyFailed = useEffectEvent(() => onError?.());
  useEffect(() => {
    if (!wasVisible) return;
    let isCancelled = false;
    loadLottie(uri).then(
      (animation) => {
        if (!isCancelled) setLoaded({ uri, animation });
      },
      () => {
        if (!isCancelled) notifyFailed();
      },
    );
    return () => {
      isCancelled = true;
    };
  }, [uri, wasVisible]);
  return cachedLottie(uri) ?? (loaded?.uri === uri ? loaded.animation : undefined);
}
