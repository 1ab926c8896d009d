// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { serializeMarkup } from './markup';
import { htmlToDoc } from './pasted-html';

test.each([
  ['paragraphs', '<p>one </p>\n<p>two</p>', 'one\ntwo'],
  ['styles', '<b>a</b>  \n b', '[b]a[/b] b'],
  ['a link', '<a href="https://a">site</a>', '[url=https://a]site[/url]'],
  ['a link that shows its address', '<a href="https://a">https://a</a>', 'https://a'],
  ['a dangerous link', '<a href="javascript:alert(1)">x</a>', 'x'],
  ['an ordered list', '<ol> <li>a</li><li>b</li></ol>', '1. a\n2. b'],
  [
    'paragraphs in a list',
    '<ol><li><p><b>a</b></p><p>b</p></li><li><p>c</p></li></ol>d',
    '1. [b]a[/b]\nb\n2. c\nd',
  ],
  ['code followed by text', '<pre><code>a\n  b\n</code></pre><p>c</p>', '[m]a\n  b[/m]\nc'],
  ['lines copied from a chat', '<span style="white-space: pre-wrap;">a\n  <b>b</b></span>', 'a\n  [b]b[/b]'],
  ['a list', '<ul><li>a</li><li>b</li></ul>', '• a\n• b'],
  ['preformatted text', '<pre>a\r\n  b</pre>', '[m]a\n  b[/m]'],
  ['a script', '<script>alert(1)</script>x', 'x'],
  ['images', '<b>a</b> <img alt="👍🏽"><img alt="photo">', '[b]a[/b] 👍🏽'],
  [
    'styles of an online editor',
    '<b style="font-weight:normal;"><p>a <span style="color:#000;font-weight:700">b</span></p></b>',
    'a [b]b[/b]',
  ],
  [
    'emphasis overridden by a style',
    '<em style="Font-Style: normal">a</em><span style="font-style:italic">b</span>',
    'a[i]b[/i]',
  ],
  [
    'a table',
    '<table> <tr> <td>a</td> <td>b</td> </tr> <tr><td></td><td>c</td></tr></table>d',
    'a\tb\n\tc\nd',
  ],
  [
    'paragraphs in a table',
    'x<table><tr><th><p>a</p><p>b</p></th><td><p>c</p></td></tr><tr><td><p>d</p></td></tr></table>',
    'x\na\nb\tc\nd',
  ],
])('pasted HTML with %s is converted', (_, html, markup) => {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  expect(serializeMarkup(htmlToDoc(body))).toBe(markup);
});

test('pasted HTML keeps line breaks that only the accompanying plain text shows', () => {
  const markup = (html: string, plain: string) =>
    serializeMarkup(htmlToDoc(new DOMParser().parseFromString(html, 'text/html').body, plain));
  expect(markup('\n<i>a</i>\n  b\n', 'a\n  b')).toBe('[i]a[/i]\n  b');
  expect(markup('<i>a</i>\n  b<br>\nc', 'a b\nc')).toBe('[i]a[/i] b\nc');
  expect(markup('<i>a</i><br>b ', 'a\nb ')).toBe('[i]a[/i]\nb '); // a word may follow after pasting
});
