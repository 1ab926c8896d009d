export interface SoundButtonProps {
  compact: boolean;
  disabled: boolean;
}
