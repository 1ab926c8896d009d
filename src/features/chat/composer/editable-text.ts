import type { MarkupDoc } from '@/model/markup';
import { segmentMarkup } from '@/model/markup-render';
import type { Selection } from './composer-document';

/** Space kept between the caret and the edge of the field when it scrolls. */
const CARET_MARGIN = 4;

/**
 * Renders a document into an editable element, with one span for each styled run. The browser handles typing,
 * deleting and composition; this class reads the text back, and re-renders only the runs that differ.
 */
export class EditableText {
  private readonly element: HTMLElement;

  constructor(element: HTMLElement) {
    this.element = element;
  }

  readText(): string {
    return this.textUntil(null, 0);
  }

  /**
   * Returns the text up to a DOM position, or all of it. Lines typed on a phone are wrapped in block
   * elements.
   */
  private textUntil(endNode: Node | null, endOffset: number): string {
    let text = '';
    /** `ended`: a block element has closed the line, so any text that follows starts another one. */
    let line: 'new' | 'started' | 'ended' = 'new';
    const startLine = () => {
      if (line === 'ended') text += '\n';
      line = 'started';
    };
    /** Returns true once it has reached the end position. */
    const read = (parent: Node): boolean => {
      for (const [index, child] of [...parent.childNodes].entries()) {
        if (parent === endNode && index === endOffset) return true;
        if (child instanceof Text) {
          startLine();
          text += child === endNode ? child.data.slice(0, endOffset) : child.data;
          if (child === endNode) return true;
        } else if (child.nodeName === 'BR') {
          startLine();
          if (child === endNode) return true;
          if (!this.isTrailingBreak(child)) text += '\n';
        } else if (isBlock(child)) {
          if (line !== 'new') text += '\n';
          line = 'new';
          if (read(child)) return true;
          line = 'ended';
        } else if (read(child)) return true;
      }
      return parent === endNode;
    };
    read(this.element);
    return text;
  }

  /** Returns whether the browser added this line break at the end of a line. It is not part of the text. */
  private isTrailingBreak(lineBreak: Node): boolean {
    // A break at the end of styled text is inside its spans: what matters is what follows them.
    let node = lineBreak;
    while (
      !node.nextSibling &&
      node.parentNode &&
      node.parentNode !== this.element &&
      !isBlock(node.parentNode)
    ) {
      node = node.parentNode;
    }
    return !node.nextSibling || isBlock(node.nextSibling);
  }

  /** Returns true if anything was re-rendered, which loses the browser's selection. */
  render(doc: MarkupDoc): boolean {
    const runs = segmentMarkup(doc, /* withQuotes */ true)
      .filter(({ text }) => text !== '')
      .map((run) => ({ text: run.text, format: getFormat(run) }));
    // Without a trailing line break, an empty last line is invisible.
    const needsTrailingBreak = doc.text === '' || doc.text.endsWith('\n');
    const { childNodes } = this.element;
    const isUpToDate = (node: Node | undefined, index: number) => {
      const run = runs[index];
      return (
        run !== undefined &&
        node instanceof HTMLSpanElement &&
        node.dataset.format === run.format &&
        node.childNodes.length === 1 &&
        node.firstChild instanceof Text &&
        node.firstChild.data === run.text
      );
    };
    let unchangedCount = 0;
    while (unchangedCount < runs.length && isUpToDate(childNodes[unchangedCount], unchangedCount))
      unchangedCount += 1;
    const outdated = [...childNodes].slice(unchangedCount);
    const endsCorrectly = needsTrailingBreak
      ? outdated.length === 1 && outdated[0]?.nodeName === 'BR'
      : outdated.length === 0;
    if (unchangedCount === runs.length && endsCorrectly) return false;

    for (const node of outdated) node.remove();
    for (const run of runs.slice(unchangedCount)) {
      const span = document.createElement('span');
      span.dataset.format = run.format;
      span.append(run.text);
      this.element.append(span);
    }
    if (needsTrailingBreak) this.element.append(document.createElement('br'));
    return true;
  }

  /** Returns null while the selection is elsewhere. `end` moves with Shift and the arrow keys. */
  readSelection(): Selection | null {
    const selection = getSelection();
    if (!selection?.anchorNode || !selection.focusNode) return null;
    if (!this.element.contains(selection.anchorNode) || !this.element.contains(selection.focusNode))
      return null;
    return {
      start: this.textUntil(selection.anchorNode, selection.anchorOffset).length,
      end: this.textUntil(selection.focusNode, selection.focusOffset).length,
    };
  }

  writeSelection({ start, end }: Selection) {
    const anchor = this.findPosition(start);
    const focus = this.findPosition(end);
    getSelection()?.setBaseAndExtent(anchor.node, anchor.offset, focus.node, focus.offset);
    this.showCaret();
  }

  /** Browsers do not scroll to a caret set by a script. */
  private showCaret() {
    const selection = getSelection();
    if (!selection || selection.rangeCount === 0) return;
    const caret = selection.getRangeAt(0).getBoundingClientRect();
    const box = this.element.getBoundingClientRect();
    // An empty last line has no box; it is below everything that has one.
    if (caret.height === 0) {
      if (selection.focusNode === this.element) this.element.scrollTop = this.element.scrollHeight;
      return;
    }
    if (caret.bottom > box.bottom) this.element.scrollTop += caret.bottom - box.bottom + CARET_MARGIN;
    else if (caret.top < box.top) this.element.scrollTop -= box.top - caret.top + CARET_MARGIN;
  }

  private findPosition(offset: number): { node: Node; offset: number } {
    const texts = document.createTreeWalker(this.element, NodeFilter.SHOW_TEXT);
    let remaining = offset;
    while (texts.nextNode()) {
      const node = texts.currentNode as Text;
      // After a final line feed, the caret belongs on the next line, which the trailing break makes visible.
      const isAfterLastLineFeed =
        remaining === node.length && node.data.endsWith('\n') && !node.parentNode?.nextSibling;
      if (remaining <= node.length && !isAfterLastLineFeed) return { node, offset: remaining };
      remaining -= node.length;
    }
    const hasTrailingBreak = this.element.lastChild?.nodeName === 'BR';
    return { node: this.element, offset: this.element.childNodes.length - (hasTrailingBreak ? 1 : 0) };
  }
}

const isBlock = (node: Node) => node.nodeName === 'DIV';

function getFormat({ styles, url, quote }: ReturnType<typeof segmentMarkup>[number]): string {
  return [...styles, url && 'link', quote && 'quote'].filter(Boolean).sort().join(' ');
}
