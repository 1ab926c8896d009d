import { type MarkupDoc, parseMarkup, serializeMarkup } from './markup';
import { applyReplacements, type DocCaretEdit, expandToLines, findTextChange } from './rich-text-editing';

/*
 * Lists are plain text: every item is a line that starts with a marker, so a list is readable without any
 * formatting.
 */

export const CHECK_OPEN = '☐';
export const CHECK_DONE = '☑';

export type ListKind = 'checklist' | 'numbered' | 'bulleted';

export interface TextCaretEdit {
  text: string;
  caret: number;
}

const MARKERS: Record<ListKind, RegExp> = {
  checklist: /^[ \t]*[☐☑] /,
  numbered: /^[ \t]*\d{1,3}[.)] /,
  bulleted: /^[ \t]*[•\-–*] /,
};

/** Returns the length of the line's marker including indentation, or 0 without one. */
function markerLength(line: string, kinds = Object.keys(MARKERS) as ListKind[]): number {
  return Math.max(...kinds.map((kind) => MARKERS[kind].exec(line)?.[0].length ?? 0));
}

/** Turns the selected lines into list items, or back into plain lines if all of them are items already. */
export function toggleList(doc: MarkupDoc, a: number, b: number, kind: ListKind): DocCaretEdit {
  const { start, end } = expandToLines(doc.text, Math.min(a, b), Math.max(a, b));
  let lineStart = start;
  const lines = doc.text
    .slice(start, end)
    .split('\n')
    .map((text) => {
      const line = { text, start: lineStart, isItem: markerLength(text, [kind]) > 0 };
      lineStart += text.length + 1;
      return line;
    });
  const isRemoval = lines.every((line) => line.isItem);
  let number = 0;
  const nextMarker = () => {
    if (kind === 'checklist') return `${CHECK_OPEN} `;
    if (kind === 'bulleted') return '• ';
    number += 1;
    return `${number}. `;
  };
  const edited = applyReplacements(
    doc,
    lines
      .filter((line) => isRemoval || !line.isItem)
      .map((line) => ({
        start: line.start,
        end: line.start + markerLength(line.text),
        text: isRemoval ? '' : nextMarker(),
      })),
  );
  return { doc: edited, caret: end + edited.text.length - doc.text.length };
}

export function toggleChecklist(doc: MarkupDoc, a: number, b: number): DocCaretEdit {
  return toggleList(doc, a, b, 'checklist');
}

/**
 * Handles Enter in a list item: starts the next item, or ends the list after an empty one. Returns null for
 * any other change. `caretHint` is the start of the selection before the change.
 */
export function continueList(oldText: string, newText: string, caretHint?: number): TextCaretEdit | null {
  if (newText.length <= oldText.length) return null;
  const { start, oldEnd, newEnd } = findTextChange(oldText, newText, caretHint);
  const inserted = newText.slice(start, newEnd);
  const endsWithOnlyLineFeed = inserted !== '' && inserted.indexOf('\n') === inserted.length - 1;
  if (!endsWithOnlyLineFeed) return null;
  if (oldText.slice(start, oldEnd).includes('\n')) return null;

  const lineFeed = newEnd - 1;
  const lineStart = expandToLines(newText, lineFeed, lineFeed).start;
  const line = newText.slice(lineStart, lineFeed);
  const marker = /^(\s*)(?:(\d{1,3})([.)])|([•\-–*☐☑])) /.exec(line);
  if (!marker) return null;

  const rest = newText.slice(newEnd);
  const isEmptyItem = line.length === marker[0].length && !rest.split('\n', 1)[0]!.trim();
  if (isEmptyItem) return { text: newText.slice(0, lineStart) + rest, caret: lineStart };

  const [, indentation, number, punctuation, symbol] = marker;
  let nextMarker = symbol;
  if (number) nextMarker = `${Number(number) + 1}${punctuation}`;
  else if (symbol === CHECK_DONE) nextMarker = CHECK_OPEN;
  const textBeforeCaret = `${newText.slice(0, newEnd)}${indentation}${nextMarker} `;
  return { text: textBeforeCaret + rest, caret: textBeforeCaret.length };
}

/** Turns "[ ]" or "[x]" at the start of a line into a checkbox when a space is typed after it. */
export function autoChecklist(oldText: string, newText: string): TextCaretEdit | null {
  if (newText.length !== oldText.length + 1) return null;
  const { start } = findTextChange(oldText, newText);
  if (newText[start] !== ' ') return null;
  const lineStart = expandToLines(newText, start, start).start;
  // The second letter is the Cyrillic one on the same key.
  const match = /^([ \t]*)(?:- )?\[([ xх]?)\] $/i.exec(newText.slice(lineStart, start + 1));
  if (!match) return null;
  const box = match[2]?.trim() ? CHECK_DONE : CHECK_OPEN;
  const textBeforeCaret = `${newText.slice(0, lineStart)}${match[1]}${box} `;
  return { text: textBeforeCaret + newText.slice(start + 1), caret: textBeforeCaret.length };
}

/** Returns the positions of the checkboxes in a plain text. */
export function checklistBoxes(text: string): number[] {
  if (!text.includes(CHECK_OPEN) && !text.includes(CHECK_DONE)) return [];
  return Array.from(text.matchAll(/(?:^|\n)[ \t]*[☐☑] /g), (match) => match.index + match[0].length - 2);
}

/** Ticks or clears a checkbox of a stored message text. Returns null if there is no such box. */
export function toggleChecklistItem(markup: string, boxIndex: number): string | null {
  const { text, spans } = parseMarkup(markup);
  const position = checklistBoxes(text)[boxIndex];
  if (position === undefined) return null;
  const box = text[position] === CHECK_OPEN ? CHECK_DONE : CHECK_OPEN;
  return serializeMarkup({ text: text.slice(0, position) + box + text.slice(position + 1), spans });
}

/** Merges two edits of a text. Returns null unless one of them has only ticked or cleared boxes. */
export const mergeChecklistEdits = (before: string, first: string, second: string): string | null =>
  applyTicks(before, first, second) ?? applyTicks(before, second, first);

/** Applies the changed boxes of `ticked` to the lines that `text` has in common with `before`. */
function applyTicks(before: string, ticked: string, text: string): string | null {
  const clearBoxes = (list: string) => list.replaceAll(CHECK_DONE, CHECK_OPEN);
  if (clearBoxes(before) !== clearBoxes(ticked)) return null;
  const linesBefore = before.split('\n');
  const tickedLines = ticked.split('\n');
  const tickLine = (line: string, index: number) => {
    const indexBefore = linesBefore[index] === line ? index : linesBefore.indexOf(line);
    return tickedLines[indexBefore] ?? line;
  };
  return text.split('\n').map(tickLine).join('\n');
}
