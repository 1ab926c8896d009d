import type { MessageAttachment } from './contents/attachments';
import { foldCase, foldForSearch, graphemeEnd, graphemeStart, normalizeLine, previewOf } from './graphemes';
import { stripMarkup } from './markup';
import { parseAttachmentMessage } from './message-content';

/** Where a message matches a search. Its own text takes precedence over its file names. */
export interface MessageMatch {
  matchedIn: 'text' | 'attachment';
  /** One line that starts shortly before the match. */
  snippet: string;
  /** Position of the match in the snippet, in UTF-16 units. It never splits a character or emoji. */
  matchStart: number;
  matchLength: number;
}

const CONTEXT_LENGTH = 24;

/** `query` must come from `foldForSearch`. */
export function matchMessage(renderText: string, query: string): MessageMatch | null {
  const { caption, attachments } = parseAttachmentMessage(renderText);
  const texts = [stripMarkup(caption), ...attachments.flatMap(getFileNames)];
  const index = texts.findIndex((text) => text && foldForSearch(text).includes(query));
  if (index < 0) return null;
  const snippet = snippetAround(normalizeLine(texts[index]!), query);
  return { matchedIn: index === 0 ? 'text' : 'attachment', ...snippet };
}

/** A song is displayed only by its artist and title. */
const getFileNames = ({ name, audioArtist, audioTitle }: MessageAttachment) => [
  [audioArtist, audioTitle].filter(Boolean).join(' – '),
  name,
];

function snippetAround(line: string, query: string) {
  const { folded, positions } = foldWithPositions(line);
  const matchIndex = Math.max(0, folded.indexOf(query));
  const start = graphemeStart(line, positions[matchIndex] ?? 0);
  const end = graphemeEnd(line, positions[matchIndex + query.length] ?? line.length);
  const snippetStart = start <= CONTEXT_LENGTH ? 0 : graphemeStart(line, start - CONTEXT_LENGTH);
  const ellipsis = snippetStart > 0 ? '…' : '';
  return {
    snippet: ellipsis + previewOf(line.slice(snippetStart)),
    matchStart: ellipsis.length + start - snippetStart,
    matchLength: end - start,
  };
}

/** Some letters change their length in lower case; `positions` maps back to the line. */
function foldWithPositions(line: string) {
  const positions: number[] = [];
  let folded = '';
  let position = 0;
  for (const character of line) {
    const lower = foldCase(character);
    for (let index = 0; index < lower.length; index++) positions.push(position);
    folded += lower;
    position += character.length;
  }
  positions.push(position);
  return { folded, positions };
}
