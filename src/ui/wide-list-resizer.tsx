/** Would resize the chat list. There is no handle, as the list keeps its share of the window. */
export function WideListResizer(_props: { listLeft: number }) {
  return null;
}
