export interface VideoViewProps {
  stream: MediaStream;
  isMirrored: boolean;
  /** "cover" fills the view and crops the video. */
  fit: 'cover' | 'contain';
}
