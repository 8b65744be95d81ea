import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it, onTestFinished, vi } from 'vitest'
import { connectTo } from '../../platform/connect.ts'
import {
  destinationProblem,
  PRIVATE_DESTINATION,
  SERVER_NOT_FOUND,
  UNUSABLE_DESTINATION,
} from './destination.ts'
import { guardedFetch } from './guarded-fetch.ts'
import { fetchPageText } from './page-text.ts'
import { checkServerUrl, NOT_PUBLIC } from './server-url.ts'

/**
 * The row with 64:ff9b::5db8:d822 carries this same address in hex: 5d is 93, b8 is 184, d8 is 216
 * and 22 is 34.
 */
const PUBLIC = '93.184.216.34'
const names: Record<string, string[]> = {
  'public.com': [PUBLIC],
  'mixed.com': [PUBLIC, '::ffff:10.0.0.1'],
  'proxied.com': ['198.18.0.7'],
  'inward.com': ['198.19.255.1', '192.168.1.1'],
}
/**
 * A name outside the table rejects, which the check has to report as SERVER_NOT_FOUND instead of
 * throwing.
 */
const lookup = async (host: string) => names[host] ?? Promise.reject(new Error('unknown'))

it.each([
  ['https://public.com/a', undefined],
  ['https://[2606:4700::1]/', undefined],
  ['http://public.com/', UNUSABLE_DESTINATION],
  ['https://ann@public.com/', UNUSABLE_DESTINATION],
  ['https://mixed.com/', PRIVATE_DESTINATION],
  ['https://proxied.com/', undefined],
  ['https://198.18.0.7/', PRIVATE_DESTINATION],
  ['https://inward.com/', PRIVATE_DESTINATION],
  ['https://localhost/', PRIVATE_DESTINATION],
  ['https://0x7f.2/', PRIVATE_DESTINATION],
  ['https://[::ffff:127.0.0.1]/', PRIVATE_DESTINATION],
  ['https://[::169.254.169.254]/', PRIVATE_DESTINATION],
  ['https://[64:ff9b::10.0.0.1]/', PRIVATE_DESTINATION],
  ['https://[64:ff9b::5db8:d822]/', undefined],
  ['https://[2002:c0a8:0101::1]/', PRIVATE_DESTINATION],
  ['https://printer.lan/', PRIVATE_DESTINATION],
  ['https://unknown.com/', SERVER_NOT_FOUND],
])('checks the destination %s', async (url, problem) => {
  expect(await destinationProblem(url, { lookup })).toBe(problem)
})

it.each([
  ['https://mcp.public.com/', { url: 'https://mcp.public.com' }],
  ['http://localhost:8080/mcp/', { url: 'http://localhost:8080/mcp/', loopback: true }],
  ['https://127.0.0.2/', { error: NOT_PUBLIC }],
  [`https://public.com/${'a1'.repeat(16)}`, { error: expect.stringContaining('holds a key') }],
  ['https://public.com/mcp?', { error: expect.stringContaining('after ? or #') }],
])('checks the server address %s', (typed, expected) => {
  expect(checkServerUrl(typed)).toMatchObject(expected)
})

// The note needs both a script that can build the page and little text. A data block such as
// ld+json does not count as such a script, and the third page has about 3400 characters of text,
// so its script does not matter.
it.each([
  ['<script type="module" src="/products.js"></script><p>Things for the home', true],
  ['<script type="application/ld+json">{}</script><p>Things for the home', false],
  [`<script src="/menu.js"></script><p>${'A whole article. '.repeat(200)}`, false],
])('says of a page that scripts build that its text may be incomplete: %.60s', async (html, says) => {
  // Answers in place of a guarded fetch whatever the address, so the URL passed below only serves
  // as the base for links.
  const page = async () => new Response(html, { headers: { 'content-type': 'text/html' } })
  const text = await fetchPageText('https://public.com/', new AbortController().signal, page)
  // A null result gives undefined here, which equals neither true nor false, so a failed read
  // cannot pass for a page without the note.
  expect(text?.includes('may be missing')).toBe(says)
})

it('reads the content of a page without its menus, with cells and struck prices marked', async () => {
  // The menu's text is left out but its link is still listed, after the one from the main part.
  // The empty Vienna-row cell keeps its separator, so "3 left" stays in the third column.
  const html = `<nav><a href="/sale">Sale</a></nav><main><h1>Shoe</h1><p><del>€129</del> €99</p>
    <table><tr><th>Size</th><th>New York</th><th>Vienna</th></tr><tr><td>42</td><td></td><td>3 left</td></tr></table>
    <a href="/care">Care</a></main><footer>Imprint</footer>`
  const page = async () => new Response(html, { headers: { 'content-type': 'text/html' } })
  expect(await fetchPageText('https://public.com/', new AbortController().signal, page)).toBe(
    'Links:\n- Care -> https://public.com/care\n- Sale -> https://public.com/sale\n\n' +
      'Text:\nShoe\n~~€129~~ €99\nSize | New York | Vienna\n42 | | 3 left\nCare\nImprint',
  )
})

// The rows cover markup that a simple tag search would misread: a nav tag inside a comment, a
// script that is never closed, and a > inside an attribute. Spanned header cells are repeated in
// each row and column they cover, so Stop appears twice and Departs twice. A relative link follows
// the base element, which makes p/1 into /eu/p/1.
it.each([
  ['<!-- <nav> --><p>Shoe</p><nav>Sale</nav>', 'Shoe'],
  ['<nav><main>Shoe</main></nav><footer>Imprint</footer>', 'Shoe\nImprint'],
  ['<header>Harbour Shop</header><main>Shoe</main><script type="application/json">{"a', 'Shoe\nHarbour Shop'],
  ['<nav><h1>Harbour Shop</h1>Sale</nav><p>Shoe</p>', 'Shoe'],
  [
    '<p>€35</p><div hidden><div>Sold</div> out</div><p class="mt-2 hidden md:block">In stock</p><p style="display: none"></p>',
    '€35\n(hidden: Sold\nout)\nIn stock',
  ],
  ['<del> €9 </del><b style="text-decoration:line-through">€8</b> €7<s></s>', '~~€9~~ ~~€8~~ €7'],
  [
    '<table><caption>Bus</caption><tr><th rowspan=2>Stop<th colspan=2>Departs<tr><th>Mo<th>Sa<tr><td>Pier<td><td>\n<p>7:10</p>\n</table>',
    'Bus\nStop | Departs | Departs\nStop | Mo | Sa\nPier | | 7:10',
  ],
  ['<table><tr><td>Menu<td><table><tr><td>Ann<td>12</table></table>', 'Menu\nAnn | 12'],
  [
    '<p>Set <code><i>A</i>_B</code></p><pre>  <i>a</i>:<br>    <i>b</i>: 1</pre>',
    'Set A_B\n\n```\n  a:\n    b: 1\n```',
  ],
  ['<p>Run <code>npm i<br>npm test</code></p>', 'Run npm i\nnpm test'],
  ['<p>Shoe</p><script data-of="<b>">1</script><p>€35</p>', expect.stringMatching(/^Shoe\n.*€35$/)],
  ['Donau&shy;dampf<wbr>schiff<select><option>Red<option>Blue</select>', 'Donaudampfschiff\n- Red\n- Blue'],
  [
    '<head><base href="/eu/"></head><a class="[&>svg]:p-1" href="p/1"><img alt="Lamp"></a>€5',
    'Links:\n- Lamp -> https://public.com/eu/p/1\n\nText:\n€5',
  ],
])('reads what a person would see: %s', async (html, text) => {
  const page = async () => new Response(html, { headers: { 'content-type': 'text/html' } })
  // One row expects a pattern instead of a fixed string, and toEqual accepts such a matcher where
  // toBe would compare identity.
  expect(await fetchPageText('https://public.com/', new AbortController().signal, page)).toEqual(text)
})

it('connects to the address that it checked, although the name then resolves to a private one', async () => {
  const rebinding = vi.fn().mockResolvedValueOnce([PUBLIC]).mockResolvedValue(['127.0.0.1'])
  const connect = vi.fn().mockRejectedValue(new Error('refused'))
  await expect(guardedFetch({ lookup: rebinding, connect })('https://public.com/')).rejects.toThrow(
    'fetch failed',
  )
  expect(connect.mock.calls).toEqual([[PUBLIC, 443]])
})

it('reaches a server whose first address never answers', async () => {
  const server = createServer(({ headers }, response) => response.end(headers['user-agent']))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  const silent = '2606:4700::1'
  // The first address gives a promise that never settles, so the fetch has to move on to the next
  // address without waiting for an error. Other addresses are led to the local server, whatever
  // port was asked for.
  const connect = (address: string) =>
    address === silent ? new Promise<never>(() => {}) : connectTo('127.0.0.1', port)
  // Plain http is refused by default, and the local server speaks nothing else.
  const guarded = guardedFetch({ lookup: async () => [silent, PUBLIC], connect }, { allowHttp: true })
  expect(await (await guarded('http://public.com/')).text()).toBe('Jarn (desktop assistant)')
  // The server echoes the user agent, so this shows that a caller's own value replaces the default
  // one.
  const headers = { 'user-agent': 'Mozilla/5.0' }
  expect(await (await guarded('http://public.com/', { headers })).text()).toBe('Mozilla/5.0')
})

it('follows redirects, reads text, and stops at a redirect into the private network', async () => {
  const server = createServer(({ url }, response) => {
    // Paths without an entry, such as /page and /image, fall through to the 200 answer below.
    const location = { '/moved': '/page', '/loop': '/loop', '/inward': 'https://10.0.0.1/' }[url!]
    if (location) response.writeHead(302, { location }).end()
    else
      response
        .writeHead(200, { 'content-type': url === '/image' ? 'image/png' : 'text/html' })
        .end(
          '<template><a href="/no">Not shown</a></template><p>Hi &amp; bye<a href="/?a&amp;b">More</a><a href="#top">Up</a><a href="jarn://x">App</a>',
        )
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const onBlocked = vi.fn()
  const guarded = guardedFetch({ lookup, connect: connectTo }, { allowLoopback: true, onBlocked })
  const origin = `http://localhost:${(server.address() as AddressInfo).port}`
  const read = (path: string) => fetchPageText(origin + path, new AbortController().signal, guarded)

  // The loop ends in null once the hops run out, and the image because of its content type. In the
  // page that is read, the template, the link to #top and the jarn: link add nothing to the list
  // of links.
  expect(await Promise.all(['/moved', '/loop', '/image', '/inward'].map(read))).toEqual([
    `Links:\n- More -> ${origin}/?a&b\n\nText:\nHi & bye More Up App`,
    null,
    null,
    null,
  ])
  expect(onBlocked.mock.calls).toEqual([[PRIVATE_DESTINATION]])
  // The guarded fetch does not follow a redirect by itself. A caller asks for manual redirects and
  // sends each hop back through it, as fetchPageText does.
  await expect(guarded(`${origin}/moved`, { redirect: 'follow' })).rejects.toThrow('fetch failed')
})
