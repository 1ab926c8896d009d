import { useEffect, useEffectEvent } from 'react';

type HashtagListener = (hashtag: string) => void;

let listener: HashtagListener | null = null;

/** For the texts of cards. The hashtag begins with its "#". */
export const pressHashtag: HashtagListener = (hashtag) => listener?.(hashtag);

/** While its screen exists, presses on hashtags in the feed come here. */
export function useHashtagHandler(onPress: HashtagListener) {
  const handle = useEffectEvent(onPress);
  useEffect(() => {
    const own: HashtagListener = (hashtag) => handle(hashtag);
    listener = own;
    return () => {
      if (listener === own) listener = null;
    };
  }, []);
}
