import type { VideoPlayer } from 'expo-video';

/** Phones report an error if they cannot display a video. */
export const lacksPicture = (_player: VideoPlayer): boolean => false;
