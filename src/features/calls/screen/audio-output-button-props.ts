export interface AudioOutputButtonProps {
  compact: boolean;
  disabled: boolean;
}
