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
  const { wasSeen } = useSeen(box);
  const [isLoaded, setLoaded] = useState(false);
  return (
    <StickerBox {...boxProps} box={box} isWaiting={!isLoaded}>
      <RasterSticker
        address={gifMediaUrl(uri)}
        canFetch={wasSeen}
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
  const { inView, wasSeen } = useSeen(box);
  const isListed = useContext(StickerVisibilityContext) !== null;
  const isCovered = useIsCovered();
  const mayMove = useThemeStore((state) => state.animateStickers);
  const [drawnUri, setDrawnUri] = useState<string | null>(null);
  const animation = useLottie(uri, wasSeen, onError);
  return (
    <StickerBox {...boxProps} box={box} isWaiting={drawnUri !== uri}>
      {animation && wasSeen && (inView || cachedLottie(uri)) ? (
        <LottiePlayer
          animation={animation}
          playing={autoPlay && mayMove && inView && (isListed || !isCovered)} // in a list it does not loop, so it stops on its own
          loop={!isListed}
          progress={STILL_PROGRESS}
          onLoad={() => {
            if (drawnUri === uri) return;
            setDrawnUri(uri);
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
  isWaiting: boolean;
  children: ReactNode;
}

function StickerBox({ box, isWaiting, style, accessibilityLabel, children }: StickerBoxProps) {
  return (
    <View
      ref={box}
      style={style}
      role={accessibilityLabel ? 'img' : undefined}
      accessible={!!accessibilityLabel}
      accessibilityLabel={accessibilityLabel}
    >
      {isWaiting ? <StickerSkeleton /> : null}
      {children}
    </View>
  );
}

function useSeen(box: RefObject<HostInstance | null>) {
  const inView = useInViewport(box);
  const [wasSeen, setSeen] = useState(inView);
  if (inView && !wasSeen) setSeen(true);
  return { inView, wasSeen };
}

/** Fetches the animation once the sticker has been in view. */
function useLottie(uri: string, wasSeen: boolean, onError?: () => void): LottieAnimation | undefined {
  const [own, setOwn] = useState<{ uri: string; animation: LottieAnimation }>();
  const fail = useEffectEvent(() => onError?.());
  useEffect(() => {
    if (!wasSeen) return;
    let isOver = false;
    loadLottie(uri).then(
      (animation) => isOver || setOwn({ uri, animation }),
      () => isOver || fail(),
    );
    return () => {
      isOver = true;
    };
  }, [uri, wasSeen]);
  return cachedLottie(uri) ?? (own?.uri === uri ? own.animation : undefined);
}
