import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';

/** Files with their own way of loading data. */
const EXCEPTIONS: Record<string, string> = {
  'bots/open-mini-app-screen.tsx': 'closes itself, with an alert if necessary',
  'chat-list/search/use-suggested-bots.ts': 'continues loading pages on its own after reconnecting',
  'people/user-profile-screen.tsx': 'passes the query on to the avatar',
};
/** An open chat is loaded as a whole, and again on each connection. */
const isInChat = (file: string) => file.startsWith(`chat${path.sep}`);

const FEATURES = path.join(import.meta.dirname, 'features');
const files = readdirSync(FEATURES, { recursive: true, encoding: 'utf8' })
  .filter((file) => /(?<!\.test)\.tsx?$/.test(file) && !isInChat(file))
  .map((file) => ({ file, code: readFileSync(path.join(FEATURES, file), 'utf8') }));

/** Functions that read from the server, such as `getSpace` and `listChildren`. */
const READS = /import \{[^}]*\b(get|list|fetch)[A-Z][^}]*\} from '@\/api\//;

test('displayed server data is loaded with `useQuery` or `usePageQuery`, which repeat failed requests', () => {
  const withoutQuery = files
    .filter(({ code }) => READS.test(code) && /\buse(Focus)?Effect\(/.test(code))
    .filter(({ code }) => !/\buse(Page)?Query\b/.test(code));
  expect(withoutQuery.map(({ file }) => file).sort()).toEqual(Object.keys(EXCEPTIONS).sort());
});
