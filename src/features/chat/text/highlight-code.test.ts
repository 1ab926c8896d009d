import { expect, test } from 'vitest';
import { highlightCode } from './highlight-code';

const highlight = (code: string, language: string | null) =>
  highlightCode(code, language)
    .map(({ kind, text }) => (kind === 'plain' ? text : `<${kind} ${text}>`))
    .join('');

test.each([
  ['x-1', 'ts', 'x<punct -><number 1>'],
  ['a = -1.5e3', 'ts', 'a <punct => <number -1.5e3>'],
  ['const s = "a\\"b"; // да', 'TS', '<keyword const> s <punct => <string "a\\"b"><punct ;> <comment // да>'],
  ['"open\nlet', 'js', '<string "open\n><keyword let>'],
  ['SELECT 1', 'sql', '<keyword SELECT> <number 1>'],
  ['{"a" : "b"}', 'json', '<punct {><key "a"> <punct :> <string "b"><punct }>'],
  ['## Да\n- `x`', 'md', '<heading ## Да\n><punct - ><code `x`>'],
  ['<a href="x">', 'html', '<keyword <a><key  href=><string "x"><keyword >>'],
  ['<!-- <a> --><!-- <b>', 'html', '<comment <!-- <a> -->><!-- <keyword <b>>'],
  ['let x', 'unknown', 'let x'],
])('%j as %s is highlighted as %j', (code, language, expected) => {
  expect(highlight(code, language)).toBe(expected);
});

test('highlighting keeps all of the code', () => {
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the sample code contains one
  const code = '/* open\n`x${1}` 0xFF\n# нет\n<!-- "<!--" ';
  for (const language of ['ts', 'py', 'css', 'md', 'html']) {
    expect(
      highlightCode(code, language)
        .map(({ text }) => text)
        .join(''),
    ).toBe(code);
  }
});
