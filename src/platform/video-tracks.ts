import type { VideoPlayer } from 'expo-video';

/** Phones report an error if they cannot display a video. */
export const isAudioOnly = (_player: VideoPlayer): boolean => false;
