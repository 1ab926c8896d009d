import { useEffect, useEffectEvent } from 'react';

type HashtagListener = (hashtag: string) => void;

let listener: HashtagListener | null = null;

/** Passes a tapped hashtag, including its "#", to the open feed. */
export const handleHashtagPress: HashtagListener = (hashtag) => listener?.(hashtag);

/** Handles taps on hashtags in the feed while the calling screen is mounted. */
export function useHashtagHandler(onPress: HashtagListener) {
  const handle = useEffectEvent(onPress);
  useEffect(() => {
    const ownListener: HashtagListener = (hashtag) => handle(hashtag);
    listener = ownListener;
    return () => {
      if (listener === ownListener) listener = null;
    };
  }, []);
}
