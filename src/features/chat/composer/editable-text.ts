import type { MarkupDoc } from '@/model/markup';
import { segmentMarkup } from '@/model/markup-render';
import type { Selection } from './composer-document';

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

  /** Returns the text up to a point, or all of it. Lines typed on a phone are wrapped in block elements. */
  private textUntil(node: Node | null, offset: number): string {
    let text = '';
    let line: 'new' | 'begun' | 'over' = 'new';
    const begin = () => {
      if (line === 'over') text += '\n';
      line = 'begun';
    };
    /** Returns true once it has reached the point. */
    const read = (parent: Node): boolean => {
      for (const [index, child] of [...parent.childNodes].entries()) {
        if (parent === node && index === offset) return true;
        if (child instanceof Text) {
          begin();
          text += child === node ? child.data.slice(0, offset) : child.data;
          if (child === node) return true;
        } else if (child.nodeName === 'BR') {
          begin();
          if (child === node) return true;
          if (!this.endsLine(child)) text += '\n';
        } else if (isBlock(child)) {
          if (line !== 'new') text += '\n';
          line = 'new';
          if (read(child)) return true;
          line = 'over';
        } else if (read(child)) return true;
      }
      return parent === node;
    };
    read(this.element);
    return text;
  }

  /** Whether the browser added a line break at the end of a line. Such breaks are not part of the text. */
  private endsLine(lineBreak: Node): boolean {
    let at = lineBreak;
    while (!at.nextSibling && at.parentNode && at.parentNode !== this.element && !isBlock(at.parentNode)) {
      at = at.parentNode;
    }
    return !at.nextSibling || isBlock(at.nextSibling);
  }

  /** Returns true if anything was re-rendered, which loses the browser's selection. */
  draw(doc: MarkupDoc): boolean {
    const wanted = segmentMarkup(doc, true)
      .filter(({ text }) => text !== '')
      .map((run) => ({ text: run.text, look: lookOf(run) }));
    // Without a trailing line break, an empty last line is invisible.
    const closing = doc.text === '' || doc.text.endsWith('\n');
    const { childNodes } = this.element;
    const fits = (node: Node | undefined, index: number) => {
      const run = wanted[index];
      return (
        run !== undefined &&
        node instanceof HTMLSpanElement &&
        node.dataset.look === run.look &&
        node.childNodes.length === 1 &&
        node.firstChild instanceof Text &&
        node.firstChild.data === run.text
      );
    };
    let same = 0;
    while (same < wanted.length && fits(childNodes[same], same)) same += 1;
    const rest = [...childNodes].slice(same);
    const onlyClosing = closing ? rest.length === 1 && rest[0]?.nodeName === 'BR' : rest.length === 0;
    if (same === wanted.length && onlyClosing) return false;

    for (const node of rest) node.remove();
    for (const run of wanted.slice(same)) {
      const span = document.createElement('span');
      span.dataset.look = run.look;
      span.append(run.text);
      this.element.append(span);
    }
    if (closing) this.element.append(document.createElement('br'));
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
    const anchor = this.placeOf(start);
    const focus = this.placeOf(end);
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
    if (caret.bottom > box.bottom) this.element.scrollTop += caret.bottom - box.bottom + 4;
    else if (caret.top < box.top) this.element.scrollTop -= box.top - caret.top + 4;
  }

  private placeOf(offset: number): { node: Node; offset: number } {
    const texts = document.createTreeWalker(this.element, NodeFilter.SHOW_TEXT);
    let rest = offset;
    let last: Node | null = null;
    while (texts.nextNode()) {
      last = texts.currentNode;
      const { length } = last as Text;
      // After a line feed, the caret belongs on the next line, which only the trailing break makes visible.
      const endsInLineFeed =
        rest === length && (last as Text).data.endsWith('\n') && !last.parentNode?.nextSibling;
      if (rest <= length && !endsInLineFeed) return { node: last, offset: rest };
      rest -= length;
    }
    const closing = this.element.lastChild?.nodeName === 'BR';
    return { node: this.element, offset: this.element.childNodes.length - (closing ? 1 : 0) };
  }
}

const isBlock = (node: Node) => node.nodeName === 'DIV';

function lookOf({ styles, url, quote }: ReturnType<typeof segmentMarkup>[number]): string {
  return [...styles, url && 'link', quote && 'quote'].filter(Boolean).sort().join(' ');
}
