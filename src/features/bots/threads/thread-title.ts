import { deleteBackward } from '@/features/emoji/backspace';

const MAX_LENGTH = 12;
/** Long enough for any emoji that crosses the limit. */
const MAX_SCANNED_LENGTH = 48;

/** Derives a thread's title from its first message. */
export function threadTitleFromText(text: string): string {
  const line = text
    .split('\n')
    .find((candidate) => candidate.trim())
    ?.trim()
    .replace(/\s+/g, ' ');
  if (!line) return 'Новая тема';
  if (line.length <= MAX_LENGTH) return line;
  let title = line.slice(0, MAX_SCANNED_LENGTH);
  while (title.length > MAX_LENGTH) title = deleteBackward(title, title.length, title.length).text;
  return `${title.trimEnd()}…`;
}
