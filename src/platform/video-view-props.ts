export interface VideoViewProps {
  stream: MediaStream;
  /** As in a looking glass. */
  isMirrored: boolean;
  /** "cover" fills the view and crops the picture. */
  fit: 'cover' | 'contain';
}
