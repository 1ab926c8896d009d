export function AvatarCropModal() {
  return null;
}
