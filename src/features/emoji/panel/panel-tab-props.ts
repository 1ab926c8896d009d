/** Interface between the panel and the list in one of its tabs. */
export interface PanelTabProps<Choice> {
  onSelect(choice: Choice): void;
  /** Reports the scroll offset of the list. */
  onScrollY(offset: number): void;
  /** Called when the user starts and stops dragging the list. */
  onScrollTouch(): void;
  onScrollRelease(): void;
  /** Empty space below the last row for the panel's own buttons. */
  bottomPad?: number;
  /** Height of the system area under the panel. */
  bottomInset?: number;
  /** Also called with false when the list unmounts. */
  onSearchFocusChange(focused: boolean): void;
}
