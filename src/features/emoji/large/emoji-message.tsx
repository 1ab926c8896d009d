import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useThemeStore } from '@/store/theme-store';
import { AnimatedImage } from '@/ui/animated-image';
import { markAnimatedEmojiPlayed, useShouldPlayAnimatedEmoji } from '../emoji-playback';
import { NOTO_ANIMATION_DURATIONS } from '../noto-animations';
import { notoEmojiWebpUrl, splitNotoEmojiOnlyText } from '../noto-emoji';
import { DESKTOP_EMOJI_GAP, EMOJI_GAP, emojiBoxSize, emojiSize } from './emoji-size';
import { useNotoEmojiOnceUri } from './once-animation';
import { StaticNotoEmoji } from './static-emoji';

/**
 * Time until an animation starts. The original animations loop; the copies that play only once start later,
 * because each play reloads them.
 */
const LOOPING_START_DELAY_MS = 80;
const PLAY_ONCE_START_DELAY_MS = 500;

interface EmojiMessageProps {
  /** Without markup. */
  text: string;
  messageKey: string;
  /** Everything is slightly larger with a mouse. */
  desktop: boolean;
}

/**
 * A message that consists only of emoji. Animated ones play once when the message comes into view, and
 * occasionally again.
 */
export function AnimatedNotoEmojiMessage({ text, messageKey, desktop }: EmojiMessageProps) {
  const [isPlaying, stop] = useShouldPlayAnimatedEmoji(messageKey);
  const isAnimationEnabled = useThemeStore((state) => state.animateEmoji);
  const playback = useRef({ hasStarted: false, finishedCount: 0 });
  const emojis = splitNotoEmojiOnlyText(text);
  if (!emojis) return null;

  const size = emojiSize(emojis.length, desktop);
  const animatedCount = emojis.filter((emoji) => NOTO_ANIMATION_DURATIONS[emoji]).length;
  const onStarted = () => {
    if (!playback.current.hasStarted) markAnimatedEmojiPlayed(messageKey);
    playback.current.hasStarted = true;
  };
  const onFinished = () => {
    playback.current.finishedCount += 1;
    if (playback.current.finishedCount < animatedCount) return;
    playback.current = { hasStarted: false, finishedCount: 0 };
    markAnimatedEmojiPlayed(messageKey); // the pause starts when the animation ends
    stop();
  };
  return (
    <View style={[styles.line, { gap: desktop ? DESKTOP_EMOJI_GAP : EMOJI_GAP }]}>
      {emojis.map((emoji, index) => {
        const key = `${index} ${emoji}`;
        return isAnimationEnabled && NOTO_ANIMATION_DURATIONS[emoji] ? (
          <AnimatedNotoEmoji
            key={key}
            emoji={emoji}
            size={size}
            onStarted={onStarted}
            onFinished={onFinished}
            play={isPlaying}
          />
        ) : (
          <StaticNotoEmoji key={key} emoji={emoji} size={emojiBoxSize(emoji, size)} />
        );
      })}
    </View>
  );
}

interface AnimatedNotoEmojiProps {
  emoji: string;
  /** Size of the emoji itself. Its animation takes a box of twice the size. */
  size: number;
  play: boolean;
  onStarted(): void;
  onFinished(): void;
}

/** Shows the static image until the animation has loaded, or if it never does. */
function AnimatedNotoEmoji({ emoji, size, play, onStarted, onFinished }: AnimatedNotoEmojiProps) {
  const source = useNotoEmojiOnceUri(emoji, /* enabled */ true);
  const playsOnce = source !== null && source !== notoEmojiWebpUrl(emoji);
  const [isLoaded, setLoaded] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const [run, setRun] = useState(0);
  const [isAnimating, setAnimating] = useState(false);
  const isReady = isLoaded && !hasFailed;
  const notifyStarted = useEffectEvent(onStarted);
  const notifyFinished = useEffectEvent(onFinished);

  useEffect(() => {
    if (!play || !isReady) return;
    notifyStarted();
    setAnimating(true);
    if (playsOnce) setRun((previous) => previous + 1);
    const durationMs =
      NOTO_ANIMATION_DURATIONS[emoji]! + (playsOnce ? PLAY_ONCE_START_DELAY_MS : LOOPING_START_DELAY_MS);
    const timer = setTimeout(() => {
      if (!playsOnce) setAnimating(false); // would loop otherwise
      notifyFinished();
    }, durationMs);
    return () => clearTimeout(timer);
  }, [emoji, play, isReady, playsOnce]);

  const boxSize = emojiBoxSize(emoji, size);
  return (
    <View style={{ width: boxSize, height: boxSize }}>
      {isReady ? null : <StaticNotoEmoji emoji={emoji} size={boxSize} />}
      {source && !hasFailed ? (
        <AnimatedImage
          source={source}
          playing={isAnimating}
          run={run}
          label={isReady ? emoji : undefined}
          style={StyleSheet.absoluteFill}
          onLoad={() => setLoaded(true)}
          onError={() => setFailed(true)}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center' },
});
