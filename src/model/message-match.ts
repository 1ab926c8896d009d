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

const LEAD = 24;

/** `wanted` must come from `foldForSearch`. */
export function matchMessage(renderText: string, wanted: string): MessageMatch | null {
  const { caption, attachments } = parseAttachmentMessage(renderText);
  for (const [index, text] of [stripMarkup(caption), ...attachments.flatMap(namesOf)].entries()) {
    if (!text || !foldForSearch(text).includes(wanted)) continue;
    return { matchedIn: index === 0 ? 'text' : 'attachment', ...snippetAround(normalizeLine(text), wanted) };
  }
  return null;
}

/** A song is displayed only by its artist and title. */
const namesOf = ({ name, audioArtist, audioTitle }: MessageAttachment) => [
  [audioArtist, audioTitle].filter(Boolean).join(' – '),
  name,
];

function snippetAround(line: string, wanted: string) {
  const { folded, places } = foldWithPlaces(line);
  const at = Math.max(0, folded.indexOf(wanted));
  const start = graphemeStart(line, places[at] ?? 0);
  const end = graphemeEnd(line, places[at + wanted.length] ?? line.length);
  const cut = start <= LEAD ? 0 : graphemeStart(line, start - LEAD);
  const dots = cut > 0 ? '…' : '';
  return {
    snippet: dots + previewOf(line.slice(cut)),
    matchStart: dots.length + start - cut,
    matchLength: end - start,
  };
}

/** Some letters change their length in lower case; `places` maps back to the line. */
function foldWithPlaces(line: string) {
  const places: number[] = [];
  let folded = '';
  let place = 0;
  for (const letter of line) {
    const lower = foldCase(letter);
    for (let index = 0; index < lower.length; index++) places.push(place);
    folded += lower;
    place += letter.length;
  }
  places.push(place);
  return { folded, places };
}
