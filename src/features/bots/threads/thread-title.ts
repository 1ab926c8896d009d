import { deleteBackward } from '@/features/emoji/backspace';

const MOST_CHARACTERS = 12;
/** Long enough for any emoji that crosses the limit. */
const LOOKED_AT = 48;

/** Derives a thread's title from its first message. */
export function threadTitleFromText(text: string): string {
  const line = text
    .split('\n')
    .find((each) => each.trim())
    ?.trim()
    .replace(/\s+/g, ' ');
  if (!line) return 'Новая тема';
  if (line.length <= MOST_CHARACTERS) return line;
  let title = line.slice(0, LOOKED_AT);
  while (title.length > MOST_CHARACTERS) title = deleteBackward(title, title.length, title.length).text;
  return `${title.trimEnd()}…`;
}
