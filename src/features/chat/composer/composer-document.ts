import { deleteBackward } from '@/features/emoji/backspace';
import { EMPTY_DOC, type MarkupDoc, parseMarkup, serializeMarkup } from '@/model/markup';
import { applyCodeFences } from '@/model/markup-render';
import {
  applyTextEdit,
  clearFormatting,
  findTextChange,
  insertDoc,
  linkAt,
  linkSpanAt,
  pastedLinkEdit,
  setLink,
  toggleStyle,
  trimDoc,
} from '@/model/rich-text-editing';
import { autoChecklist, continueList, toggleList } from '@/model/rich-text-lists';
import type { FormatAction } from './format-actions';

/** `start` is where the user began to select: after `end` if they selected backwards. */
export interface Selection {
  start: number;
  end: number;
}

interface Snapshot {
  doc: MarkupDoc;
  selection: Selection;
}

/** Letters typed or erased within this time of each other are undone in one step. */
const UNDO_GROUPING_MS = 500;
type EditKind = 'insert' | 'delete' | null;
const MAX_UNDO_STEPS = 200;

interface DocumentChange {
  /** The caret is not where the input has put it. */
  selectionMoved: boolean;
  /** The input displays the change even while a word is being composed. */
  interruptsComposition: boolean;
}

export type DocumentListener = (change: DocumentChange) => void;

/**
 * The message being written. The input reports plain text and its selection; the formatting is kept here.
 * Everything that displays the document subscribes to it, and every change goes through it.
 */
export class ComposerDocument {
  doc: MarkupDoc;
  selection: Selection;
  private readonly listeners = new Set<DocumentListener>();
  private redoStack: Snapshot[] = [];
  private undoStack: Snapshot[] = [];
  private lastTypedAt = 0;
  private lastEditKind: EditKind = null;

  constructor(markup: string) {
    this.doc = parseMarkup(markup);
    this.selection = caretAt(this.doc.text.length);
  }

  subscribe = (listener: DocumentListener): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  get isBlank(): boolean {
    return this.doc.text.trim() === '';
  }

  /** The text as the chat stores it. */
  get markup(): string {
    return serializeMarkup(this.doc);
  }

  /** The text as it is sent: trimmed, with fences turned into code. */
  get finishedMarkup(): string {
    return serializeMarkup(applyCodeFences(trimDoc(this.doc)));
  }

  /** Called when the user moves the caret. */
  select(selection: Selection) {
    if (selection.start === this.selection.start && selection.end === this.selection.end) return;
    this.selection = selection;
    this.notify({ selectionMoved: false, interruptsComposition: false });
  }

  /** Applies a change made by the user: the new text of the input, and its caret position. */
  changeText(text: string, caret?: number) {
    const old = this.doc;
    if (text === old.text) return;
    const { start, end } = normalizeSelection(this.selection);
    // Typing over selected text is a separate undo step.
    if (start !== end) this.lastEditKind = null;
    const lengthWithoutSelection = old.text.length - (end - start);
    this.saveUndoStep(text.length > lengthWithoutSelection ? 'insert' : 'delete');

    const list = continueList(old.text, text, start) ?? autoChecklist(old.text, text);
    const pastedLink = list ? null : pastedLinkEdit(old, text, start);
    this.doc = pastedLink ? pastedLink.doc : applyTextEdit(old, list?.text ?? text, start);

    const movedCaret = list?.caret ?? pastedLink?.caret;
    const typedCaret = caret ?? findTextChange(old.text, text, start).newEnd;
    this.selection = caretAt(Math.min(movedCaret ?? typedCaret, this.doc.text.length));
    this.notify({ selectionMoved: movedCaret !== undefined, interruptsComposition: false });
  }

  /** Replaces the selection with a fragment. */
  insert(fragment: MarkupDoc) {
    const { start, end } = normalizeSelection(this.selection);
    this.set(insertDoc(this.doc, start, end, fragment), caretAt(start + fragment.text.length));
  }

  insertText(text: string) {
    this.insert({ text, spans: [] });
  }

  /** Handles the backspace key of the emoji panel. */
  deleteBackward() {
    const { start, end } = normalizeSelection(this.selection);
    const { text, cursor } = deleteBackward(this.doc.text, start, end);
    this.set(applyTextEdit(this.doc, text, cursor), caretAt(cursor));
  }

  /** Replaces the start of a word before the caret with the whole word, even during composition. */
  complete(typed: string, completion: string) {
    const caret = normalizeSelection(this.selection).start;
    const start = caret - typed.length;
    const doc = insertDoc(this.doc, start, caret, { text: completion, spans: [] });
    this.set(doc, caretAt(start + completion.length));
  }

  format(action: Exclude<FormatAction, 'link'>) {
    const { start, end } = normalizeSelection(this.selection);
    switch (action) {
      case 'clear':
        return this.set(clearFormatting(this.doc, start, end), this.selection);
      case 'checklist':
      case 'numbered':
      case 'bulleted': {
        const { doc, caret } = toggleList(this.doc, start, end, action);
        return this.set(doc, caretAt(caret));
      }
      default:
        return this.set(toggleStyle(this.doc, action, start, end), this.selection);
    }
  }

  /** The URL of the link that contains the selection. */
  get linkUrl(): string | null {
    const { start, end } = normalizeSelection(this.selection);
    return linkAt(this.doc, start, end);
  }

  /** The range to link or unlink: the selection or, for a caret inside a link, that whole link. */
  get linkedRange(): Selection {
    const { start, end } = normalizeSelection(this.selection);
    return (start === end && linkSpanAt(this.doc, start, end)) || { start, end };
  }

  /** Links the range, replacing its text if a different one is given. Without a URL, removes its links. */
  link({ start, end }: Selection, text: string, url: string | null) {
    const isSameText = this.doc.text.slice(start, end) === text;
    const doc = isSameText || !url ? this.doc : insertDoc(this.doc, start, end, { text, spans: [] });
    const linkEnd = url ? start + text.length : end;
    this.set(setLink(doc, start, linkEnd, url), caretAt(linkEnd));
  }

  /** Replaces everything, as sending does. The input updates immediately, even during composition. */
  replace(markup: string) {
    this.undoStack = [];
    this.redoStack = [];
    this.doc = markup ? parseMarkup(markup) : EMPTY_DOC;
    this.selection = caretAt(this.doc.text.length);
    this.notify({ selectionMoved: true, interruptsComposition: true });
  }

  /** Restores text that could not be sent, in front of what was typed since. */
  restore(markup: string) {
    if (this.isBlank) return this.replace(markup);
    const { text, spans } = parseMarkup(markup);
    const { start, end } = this.selection;
    const shift = text.length + 1;
    this.set(insertDoc(this.doc, 0, 0, { text: `${text}\n`, spans }), {
      start: start + shift,
      end: end + shift,
    });
  }

  /** Appends plain text on a new line. */
  addLine(text: string) {
    const end = this.doc.text.length;
    const line = this.isBlank ? text : `\n${text}`;
    const doc = insertDoc(this.doc, end, end, { text: line, spans: [] });
    this.set(doc, caretAt(end + line.length));
  }

  /** Removes text that has been scheduled, and keeps what was typed next to it. */
  remove(markup: string) {
    if (markup === this.markup) return this.replace('');
    const { text } = parseMarkup(markup);
    const start = this.doc.text.indexOf(text);
    if (start >= 0) this.set(insertDoc(this.doc, start, start + text.length, EMPTY_DOC), caretAt(start));
  }

  undo() {
    this.moveInHistory(this.undoStack, this.redoStack);
  }

  redo() {
    this.moveInHistory(this.redoStack, this.undoStack);
  }

  private moveInHistory(from: Snapshot[], to: Snapshot[]) {
    const snapshot = from.pop();
    if (!snapshot) return;
    to.push({ doc: this.doc, selection: this.selection });
    this.lastEditKind = null;
    this.doc = snapshot.doc;
    this.selection = snapshot.selection;
    this.notify({ selectionMoved: true, interruptsComposition: true });
  }

  private set(doc: MarkupDoc, selection: Selection) {
    if (doc === this.doc) return;
    // The input would drop new text that it does not display; formatting can wait.
    const interruptsComposition = doc.text !== this.doc.text;
    this.saveUndoStep(null);
    this.doc = doc;
    this.selection = selection;
    this.notify({ selectionMoved: true, interruptsComposition });
  }

  private saveUndoStep(kind: EditKind) {
    const now = Date.now();
    const isSameStep =
      kind !== null && kind === this.lastEditKind && now - this.lastTypedAt < UNDO_GROUPING_MS;
    this.lastTypedAt = now;
    this.lastEditKind = kind;
    this.redoStack = [];
    if (isSameStep) return;
    this.undoStack.push({ doc: this.doc, selection: this.selection });
    if (this.undoStack.length > MAX_UNDO_STEPS) this.undoStack.shift();
  }

  private notify(change: DocumentChange) {
    for (const listener of this.listeners) listener(change);
  }
}

const caretAt = (offset: number): Selection => ({ start: offset, end: offset });

export const normalizeSelection = ({ start, end }: Selection): Selection => ({
  start: Math.min(start, end),
  end: Math.max(start, end),
});
