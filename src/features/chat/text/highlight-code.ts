export type HighlightKind =
  'plain' | 'punct' | 'string' | 'number' | 'keyword' | 'comment' | 'key' | 'heading' | 'emphasis' | 'code';

/** The texts of all tokens add up to the code. */
export interface HighlightToken {
  kind: HighlightKind;
  text: string;
}

interface ScanGrammar {
  /** What starts a comment that runs to the end of the line. */
  line: string[];
  /** What starts and ends a comment that can span lines. */
  block: [open: string, close: string] | null;
  /** The characters that enclose strings. */
  quotes: string;
  words: ReadonlySet<string>;
  /** Keywords are case-insensitive. */
  caseless?: boolean;
}

const splitWords = (text: string): ReadonlySet<string> => new Set(text.split(' '));
const SLASHES: ScanGrammar['block'] = ['/*', '*/'];

const C_WORDS = splitWords(
  'abstract as async await break case catch class const continue default defer delete do else enum export extends false final finally fn for fun func function go if impl implements import in instanceof interface let match mod mut new nil null object package private protected public pub return self static struct super switch this throw throws trait true try type typeof undefined use val var void when where while yield',
);
const PYTHON_WORDS = splitWords(
  'and as assert async await break class continue def del elif else end except False finally for from global if import in is lambda module None nonlocal not or pass raise require return self True try while with yield',
);
const SHELL_WORDS = splitWords(
  'case do done elif else esac export fi for function if in local return then until while true false null',
);
const SQL_WORDS = splitWords(
  'add all alter and as asc by case create delete desc distinct drop else end exists false from group having in index inner insert into is join key left like limit not null on or order outer primary references right select set table then true union update values view when where with',
);

const GRAMMARS: Record<string, ScanGrammar> = {
  c: { line: ['//'], block: SLASHES, quotes: '"\'`', words: C_WORDS },
  python: { line: ['#'], block: null, quotes: '"\'', words: PYTHON_WORDS },
  shell: { line: ['#'], block: null, quotes: '"\'', words: SHELL_WORDS },
  sql: { line: ['--'], block: SLASHES, quotes: '\'"', words: SQL_WORDS, caseless: true },
  css: { line: [], block: SLASHES, quotes: '"\'', words: splitWords('important') },
  json: { line: ['//'], block: SLASHES, quotes: '"', words: splitWords('true false null') },
};

const LANGUAGES_BY_GRAMMAR: Record<string, string> = {
  json: 'json jsonc',
  markdown: 'md markdown',
  c: 'js jsx ts tsx javascript typescript java kotlin kt swift go rust rs c cpp c++ cs c# csharp php dart',
  python: 'py python rb ruby',
  shell: 'sh bash shell zsh yaml yml toml ini dockerfile',
  sql: 'sql',
  markup: 'html xml svg vue',
  css: 'css scss less',
};
const GRAMMAR_BY_LANGUAGE = new Map(
  Object.entries(LANGUAGES_BY_GRAMMAR).flatMap(([grammar, names]) =>
    names.split(' ').map((name) => [name, grammar] as const),
  ),
);

export function highlightCode(code: string, language: string | null): HighlightToken[] {
  const grammar = GRAMMAR_BY_LANGUAGE.get(language?.toLowerCase() ?? '');
  if (!grammar) return [{ kind: 'plain', text: code }];
  if (grammar === 'markdown') return markdown(code);
  if (grammar === 'markup') return markup(code);
  const tokens = scan(code, GRAMMARS[grammar]!);
  return grammar === 'json' ? markKeys(tokens) : tokens;
}

/** Merges neighbouring tokens of one kind, so that a long text stays a few tokens. */
function createTokenCollector() {
  const tokens: HighlightToken[] = [];
  const add = (kind: HighlightKind, text: string) => {
    if (!text) return;
    const last = tokens.at(-1);
    if (last?.kind === kind) last.text += text;
    else tokens.push({ kind, text });
  };
  return { tokens, add };
}

const NUMBER = /-?\d[\d_]*(?:\.\d+)?(?:[eE][+-]?\d+)?/y;
const WORD = /[A-Za-z_$][\w$]*/y;
const PUNCTUATION = new Set('{}()[];,.:=<>+-*/%!&|^~?');

function scan(
  code: string,
  { line: lineComments, block: blockComment, quotes, words: keywords, caseless }: ScanGrammar,
): HighlightToken[] {
  const { tokens, add } = createTokenCollector();
  const matchAt = (pattern: RegExp, position: number) => {
    pattern.lastIndex = position;
    return pattern.exec(code)?.[0];
  };
  const endAfter = (text: string, from: number) => {
    const found = code.indexOf(text, from);
    return found < 0 ? code.length : found + text.length;
  };
  let position = 0;
  const addUntil = (kind: HighlightKind, end: number) => {
    add(kind, code.slice(position, end));
    position = end;
  };
  while (position < code.length) {
    const character = code[position]!;
    if (lineComments.some((opener) => code.startsWith(opener, position))) {
      const lineFeed = code.indexOf('\n', position);
      addUntil('comment', lineFeed < 0 ? code.length : lineFeed);
    } else if (blockComment && code.startsWith(blockComment[0], position)) {
      addUntil('comment', endAfter(blockComment[1], position + blockComment[0].length));
    } else if (quotes.includes(character)) {
      addUntil('string', findStringEnd(code, position));
    } else {
      const isInsideWord = position > 0 && /[\w$]/.test(code[position - 1]!);
      const number = isInsideWord ? undefined : matchAt(NUMBER, position);
      const word = number ? undefined : matchAt(WORD, position);
      if (number) addUntil('number', position + number.length);
      else if (word) {
        const isKeyword = keywords.has(caseless ? word.toLowerCase() : word);
        addUntil(isKeyword ? 'keyword' : 'plain', position + word.length);
      } else addUntil(PUNCTUATION.has(character) ? 'punct' : 'plain', position + 1);
    }
  }
  return tokens;
}

function findStringEnd(code: string, start: number): number {
  const quote = code[start];
  for (let position = start + 1; position < code.length; position++) {
    const character = code[position];
    if (character === '\\') position += 1;
    else if (character === quote || (character === '\n' && quote !== '`')) return position + 1;
  }
  return code.length;
}

/** Turns strings before a colon into keys. */
function markKeys(tokens: HighlightToken[]): HighlightToken[] {
  return tokens.map((token, index) => {
    if (token.kind !== 'string') return token;
    // Skips white space, which is a single token.
    const nextToken = tokens
      .slice(index + 1, index + 3)
      .find(({ kind, text }) => kind !== 'plain' || text.trim());
    const isKey = nextToken?.kind === 'punct' && nextToken.text.startsWith(':');
    return isKey ? { kind: 'key', text: token.text } : token;
  });
}

// Both patterns scan a text with unclosed delimiters only once, not again from each opening one.
const MARKDOWN_INLINE =
  /(`[^`]+`)|(\*\*[^*]+\*\*|__[^_]+__|\*[^*\s][^*]*\*|_[^_\s][^_]*_)|(\[[^\]]{1,300}\]\([^)]{1,2000}\))/g;

function markdown(code: string): HighlightToken[] {
  const { tokens, add } = createTokenCollector();
  for (const line of code.split(/(?<=\n)/)) {
    if (/^\s{0,3}#{1,6}\s/.test(line)) add('heading', line);
    else if (/^\s{0,3}>/.test(line)) add('comment', line);
    else {
      const marker = /^\s*(?:[-*+]|\d+[.)])\s/.exec(line)?.[0] ?? '';
      add('punct', marker);
      const rest = line.slice(marker.length);
      addMatches(rest, rest.matchAll(MARKDOWN_INLINE), ['code', 'emphasis', 'string'], add);
    }
  }
  return tokens;
}

const MARKUP = /(<!--[\s\S]*?-->)|(<\/?[A-Za-z0-9_:-]+)|(\s[A-Za-z0-9_:-]+=)|("[^"]*"|'[^']*')|(\/?>)/g;

function markup(code: string): HighlightToken[] {
  const { tokens, add } = createTokenCollector();
  // Masks comments that are never closed: the pattern would search for the end of each one.
  const lastEnd = code.lastIndexOf('-->') + 1;
  const searched = code.slice(0, lastEnd) + code.slice(lastEnd).replaceAll('<!--', '!!!!');
  addMatches(code, searched.matchAll(MARKUP), ['comment', 'keyword', 'key', 'string', 'keyword'], add);
  return tokens;
}

/** Adds the matches as tokens whose kind depends on the capture group, and the text between them as plain. */
function addMatches(
  text: string,
  matches: Iterable<RegExpExecArray>,
  kinds: HighlightKind[],
  add: (kind: HighlightKind, text: string) => void,
) {
  let end = 0;
  for (const match of matches) {
    add('plain', text.slice(end, match.index));
    end = match.index + match[0].length;
    const groupIndex = match.slice(1).findIndex((group) => group !== undefined);
    add(kinds[groupIndex]!, text.slice(match.index, end));
  }
  add('plain', text.slice(end));
}
