export function ImageViewerModal() {
  return null;
}
