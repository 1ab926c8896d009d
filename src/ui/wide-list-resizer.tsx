/** Where the chat list's edge would be dragged. The list keeps its share of the window, so there is no handle. */
export function WideListResizer(_props: { listLeft: number }) {
  return null;
}
