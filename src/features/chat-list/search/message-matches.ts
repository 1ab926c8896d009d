import { letterEnd, letterStart, previewOf } from '@/model/letters';
import { stripMarkup } from '@/model/markup';
import { parseAttachmentMessage } from '@/model/message-content';
import type { DecodedMessageText } from '@/storage/types';

/** A message whose text, or the name of whose file, contains what is looked for. */
export interface MessageTextMatch {
  messageId: string;
  conversationId: string;
  createdAt: string;
  senderId: string | null;
  snippet: string;
  /** Place of the match within the snippet, in UTF-16 units; it never cuts a letter or an emoji in two. */
  matchStart: number;
  matchLength: number;
}

const LEAD = 24;

/** In the order of the texts. */
export function matchMessageTexts(
  texts: DecodedMessageText[],
  query: string,
  limit: number,
): MessageTextMatch[] {
  const wanted = query.trim().toLowerCase();
  const matches: MessageTextMatch[] = [];
  if (!wanted) return matches;
  for (const text of texts) {
    const found = findIn(text.renderText, wanted);
    if (!found) continue;
    const { messageId, conversationId, createdAt, senderId } = text;
    matches.push({ messageId, conversationId, createdAt, senderId, ...found });
    if (matches.length === limit) break;
  }
  return matches;
}

function findIn(renderText: string, wanted: string) {
  const { caption, attachments } = parseAttachmentMessage(renderText);
  for (const text of [stripMarkup(caption), ...attachments.map(({ name }) => name)]) {
    const line = text?.replace(/\s+/g, ' ') ?? '';
    const start = line.toLowerCase().indexOf(wanted);
    if (start >= 0) return snippetAround(line, wanted);
  }
  return null;
}

function snippetAround(line: string, wanted: string) {
  const { folded, places } = foldWithPlaces(line);
  const at = Math.max(0, folded.indexOf(wanted));
  const start = letterStart(line, places[at] ?? 0);
  const end = letterEnd(line, places[at + wanted.length] ?? line.length);
  const cut = start <= LEAD ? 0 : letterStart(line, start - LEAD);
  const dots = cut > 0 ? '…' : '';
  return {
    snippet: dots + previewOf(line.slice(cut)),
    matchStart: dots.length + start - cut,
    matchLength: end - start,
  };
}

/** Some letters change their length in lower case; `places` leads back to the line. */
function foldWithPlaces(line: string) {
  const places: number[] = [];
  let folded = '';
  let place = 0;
  for (const letter of line) {
    const lower = letter.toLowerCase();
    for (let index = 0; index < lower.length; index++) places.push(place);
    folded += lower;
    place += letter.length;
  }
  places.push(place);
  return { folded, places };
}
