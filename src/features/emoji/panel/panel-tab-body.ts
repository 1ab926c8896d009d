/** What the panel and the list under one of its tabs tell each other. */
export interface PanelTabBody<Choice> {
  onSelect(choice: Choice): void;
  /** How far the list has scrolled. */
  onScrollY(offset: number): void;
  /** The user drags the list, and lets it go. */
  onScrollTouch(): void;
  onScrollRelease(): void;
  /** Empty space below the last row, under the panel's own buttons. */
  bottomPad?: number;
  /** The height of the system's area under the panel. */
  bottomInset?: number;
  /** Also called when the body goes, with false. */
  onSearchFocusChange(focused: boolean): void;
}
