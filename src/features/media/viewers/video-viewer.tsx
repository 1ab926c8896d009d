export function VideoViewerModal() {
  return null;
}
