import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';

/** Files with their own way of loading data. */
const OTHERS: Record<string, string> = {
  'bots/open-mini-app-screen.tsx': 'steps aside, with an alert if need be',
  'chat-list/search/use-suggested-bots.ts': 'goes on with its pages by itself when the line is back',
  'people/user-profile-screen.tsx': 'hands the question on to the picture',
};
/** An open chat is loaded as a whole, and again on each connection. */
const isOfChat = (file: string) => file.startsWith(`chat${path.sep}`);

const FEATURES = path.join(import.meta.dirname, 'features');
const files = readdirSync(FEATURES, { recursive: true, encoding: 'utf8' })
  .filter((file) => /(?<!\.test)\.tsx?$/.test(file) && !isOfChat(file))
  .map((file) => ({ file, code: readFileSync(path.join(FEATURES, file), 'utf8') }));

/** Functions that read from the server, such as `getSpace` and `listChildren`. */
const READS = /import \{[^}]*\b(get|list|fetch)[A-Z][^}]*\} from '@\/api\//;

test('displayed server data is loaded with `useContents` or `useAnswer`, which do not give up', () => {
  const byHand = files
    .filter(({ code }) => READS.test(code) && /\buse(Focus)?Effect\(/.test(code))
    .filter(({ code }) => !/\buse(Contents|Answer)\b/.test(code));
  expect(byHand.map(({ file }) => file).sort()).toEqual(Object.keys(OTHERS).sort());
});
