/*
 * Checks the page-text functions from markup or bytes to final text: conversion to Markdown, plain
 * text, sections and tables, index links, and the decoding of response bodies. The cases run
 * without a network, on literal strings and on responses built in memory.
 */
import { expect, it } from 'vitest'
import { htmlToText } from './html-to-text.ts'
import { parseLlmsTxt } from './llms-index.ts'
import { parsePipeTables } from './pipe-tables.ts'
import { textOf } from './plain-text.ts'
import { readCapped } from './read-capped.ts'
import { sectionize } from './sections.ts'

// Several rows guard the order of steps in `htmlToText`. Escaped tags must survive as text,
// `&amp;lt;` must be decoded just once, and a title in a header or a question in a button must
// outlive the removal of those elements. The last row covers numbers that are no character, which
// vanish, and an unknown name, which stays.
it.each([
  ['<ul><li>open <code>app://&lt;id&gt;</code></li></ul>', '- open `app://<id>`'],
  [
    '<table><tr><th>A</th></tr><tr><td>&lt;id&gt; | &amp;lt;</td></tr></table>',
    '| A |\n| --- |\n| <id> / &lt; |',
  ],
  ['<table><tr><th>A<th>B<tr><td colspan=2>1</table>', '| A | B |\n| --- | --- |\n| 1 |'],
  ['<pre>\n  a\n  &amp;lt;b</pre>', '```\n  a\n  &lt;b\n```'],
  ['<nav>Menu</nav><H2>Keys</H2><ol><li>One</li><li><b>Two</b></li></ol>', '## Keys\n\n1. One\n2. **Two**'],
  [
    '<ol><li>Choose one:<ul><li>Red</li><li>Blue</li></ul></li><li>Send</li></ol><ul><li>End</li></ul>',
    '1. Choose one: - Red - Blue\n2. Send\n\n- End',
  ],
  ['<header><a href="/">Home</a><h1>Merge boards</h1>Today</header><p>Text</p>', '# Merge boards\n\nText'],
  ['<h3><button type="button">May I?</button></h3><p>Yes</p>', '### May I?\n\nYes'],
  ['<details><summary>May I?</summary><p>Yes</p></details>', '###### May I?\n\nYes'],
  ['<dl><dt>-v</dt>\n<dd>See <a href="/v">docs</a></dd></dl>', '- -v: See [docs](/v)'],
  ['&#0;&#x110000;&#65;&AMP;&nosuch;', 'A&&nosuch;'],
])('converts %s', (html, text) => {
  expect(htmlToText(html)).toBe(text)
})

it('keeps only the visible text of a page', () => {
  // The quoted ">" must not end the header's tag, and "< b" is no tag because a space follows the
  // "<". Here `&#0;` becomes a space, whereas `htmlToText` drops it.
  const html =
    '<head><title>T</title></head><header title="a>b">Top</header><!-- x --><script>1<2</script><li>a < b&#0;c'
  expect(textOf(html)).toBe('Top\n- a < b c')
})

it('finds sections and tables outside code only', () => {
  // The "# no" inside the fence must not open a second section. In the table, neither the bar in
  // inline code nor the escaped one may split its cell.
  const [section, ...others] = sectionize(
    '## **C#** {#c}\n```\n# no\n```\n| a | b |\n|---|---|\n| `x|y` | p\\|q |',
  )
  expect([section!.heading, others]).toEqual(['C#', []])
  expect(parsePipeTables(section!.body)).toEqual([{ header: ['a', 'b'], rows: [['`x|y`', 'p|q']] }])
})

it("resolves an index's links and drops those of other schemes", () => {
  // `cli.md` replaces `llms.txt` at the end of the base address. The mail link parses as an
  // address too, so only the check of its scheme drops it.
  const index =
    '# App\n## Guides\n- [CLI](cli.md): flags\n- [Mail](mailto:a@b.c)\n* https://a.example/x: more'
  expect(parseLlmsTxt(index, 'https://a.example/docs/llms.txt').links).toEqual([
    { title: 'CLI', url: 'https://a.example/docs/cli.md', note: 'flags', section: 'Guides' },
    { title: 'https://a.example/x', url: 'https://a.example/x', note: 'more', section: 'Guides' },
  ])
})

it.each([
  ['text/html; charset=ISO-8859-1', ''],
  ['text/html', '<meta charset="windows-1252">'],
  ['text/html; charset=no-such', '<p>'],
  ['text/csv', ''],
])('decodes a page by its charset: %s %s', async (type, start) => {
  // `TextDecoder` throws on an unknown charset and the reader falls back to UTF-8, so that body
  // must be written in UTF-8. The CSV names no charset: its bytes fail as UTF-8 and are read again
  // as Windows-1252, where "ö" and "ß" have the same bytes as in Latin-1.
  const unknown = type.includes('no-such')
  const body = Buffer.from(`${start}Größe`, unknown ? 'utf8' : 'latin1')
  expect(await readCapped(new Response(body, { headers: { 'content-type': type } }), 99)).toBe(
    `${start}Größe`,
  )
})

it.each([
  ['application/json', '{"page":"<meta charset=latin1>Größe"}'],
  ['text/html', '<meta charset="utf-16">Größe'],
])('does not take a charset that the text cannot have: %s %s', async (type, text) => {
  // The JSON is not a page, so the tag inside its string is ignored. In the second case a tag
  // readable as single bytes cannot be in UTF-16, and UTF-8 is used.
  expect(await readCapped(new Response(text, { headers: { 'content-type': type } }), 99)).toBe(text)
})

it('stops reading an endless body at the cap', async () => {
  // The stream never closes, so only the cap ends the loop. The room goes from 7 to 4 to 1, and
  // the third chunk gives just its first byte.
  const body = new ReadableStream({ pull: (stream) => stream.enqueue(new TextEncoder().encode('abc')) })
  expect(await readCapped({ body }, 7)).toBe('abcabca')
})
