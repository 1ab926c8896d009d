/** Smaller movements do not count as scrolling. */
const MIN_STEP = 6;
const MIN_EXPAND_OFFSET = 24;
/** A flung list may continue to scroll for this long. */
const FLING_MS = 1800;
const SETTLE_MS = 500;

/**
 * Controls the panel around a list by the way the list is dragged. Scrolling further down hides the panel's
 * buttons and, once the finger is lifted, expands the panel; scrolling back shows the buttons again.
 */
export class PanelScroll {
  private lastOffset = 0;
  private isDragged = false;
  private flingUntil = 0;
  private ignoreUntil = 0;
  private shouldExpand = false;

  /** Called for another list, which starts at its top. The previous one may have closed while it was moving. */
  reset() {
    this.lastOffset = 0;
    this.isDragged = false;
    this.flingUntil = 0;
    this.shouldExpand = false;
  }

  /** Called when the panel changes its size, which moves the list as well. */
  ignoreResize() {
    this.ignoreUntil = Date.now() + SETTLE_MS;
  }

  startDrag() {
    this.isDragged = true;
  }

  /** Returns true if the panel should expand now. */
  endDrag(): boolean {
    const { shouldExpand } = this;
    this.isDragged = false;
    this.shouldExpand = false;
    this.flingUntil = Date.now() + FLING_MS;
    return shouldExpand;
  }

  /** Returns what the panel's buttons should do, if anything. */
  handleScroll(offset: number, canExpand: boolean): 'show' | 'hide' | null {
    const step = offset - this.lastOffset;
    this.lastOffset = offset;
    const now = Date.now();
    const isResizing = now < this.ignoreUntil;
    const isMovedByUser = this.isDragged || now < this.flingUntil;
    if (isResizing || !isMovedByUser) return null;
    if (offset <= 0 || step < -MIN_STEP) {
      this.shouldExpand = false;
      return 'show';
    }
    if (step <= MIN_STEP) return null;
    if (canExpand && offset > MIN_EXPAND_OFFSET) this.shouldExpand = true;
    return 'hide';
  }
}
