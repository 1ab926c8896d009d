import type { VideoPlayer } from 'expo-video';

/** Phones say so when they cannot show a video. */
export const lacksPicture = (_player: VideoPlayer): boolean => false;
