import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join } from 'node:path'
import { PUBLIC_NAMES, siteOfPublicName } from './site-names.ts'

const folder = join(import.meta.dirname, 'sites')
const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.csv': 'text/csv; charset=utf-8',
  '.json': 'application/json',
  '.txt': 'text/plain; charset=utf-8',
}

/** The practice browser's sites: "shop" is served at shop.localhost, so each has an origin of its own. */
const siteNames = Object.keys(PUBLIC_NAMES)

const practicePassword = 'lantern'
/** Kept here, as browsers may refuse storage to a page in a frame. */
let basket = '{}'

interface Answer {
  status: number
  type: string
  body: string | Buffer
  location?: string
  cookie?: string
}

/**
 * Answers requests for the practice browser's sites; false when the request is for another host. The start page links
 * to the mail that was sent, when its address is given.
 */
export function serveSite(request: IncomingMessage, response: ServerResponse, mailAddress = ''): boolean {
  const { host = '' } = request.headers
  const [, site = siteOfPublicName(host), port = ''] = /^([a-z]+)\.localhost(:\d+)?$/.exec(host) ?? []
  if (!site || !siteNames.includes(site)) return false
  void answer(site, port, request, mailAddress)
    .catch((error): Answer => ({ status: 500, type: '.txt', body: String(error) }))
    .then(({ status, type, body, location, cookie }) => {
      response.writeHead(status, {
        'content-type': types[type] ?? 'application/octet-stream',
        'cache-control': 'no-store',
        ...(location && { location }),
        ...(cookie && { 'set-cookie': cookie }),
        // The browser's own page fetches what a person downloads.
        'access-control-allow-origin': '*',
      })
      response.end(body)
    })
  return true
}

async function answer(
  site: string,
  port: string,
  request: IncomingMessage,
  mailAddress: string,
): Promise<Answer> {
  const address = new URL(request.url ?? '/', `http://${site}.localhost`)
  const page = async (name: string, values: Record<string, string> = {}, status = 200): Promise<Answer> => {
    const html = await readFile(join(folder, site, `${name}.html`), 'utf8')
    let body = fill(html, { port, mailAddress, ...values })
    // Under its https name a site links to the https names of the others.
    if (siteOfPublicName(request.headers.host ?? ''))
      body = body.replace(/http:\/\/([a-z]+)\.localhost/g, (_, linked) => `https://${PUBLIC_NAMES[linked]}`)
    // The styles are inlined, so that a link is in its final position when it is first read.
    for (const [link, style = ''] of body.matchAll(/<link rel="stylesheet" href="\/(.+?)" \/>/g)) {
      const text = await fileOf(site, style)
      body = body.replace(link, () => `<style>${text}</style>`)
    }
    return { status, type: '.html', body }
  }

  if (site === 'account' && request.method === 'POST' && address.pathname === '/sign-in') {
    const form = new URLSearchParams(await bodyOf(request))
    const email = form.get('email') ?? ''
    if (form.get('password') === practicePassword)
      return {
        status: 303,
        type: '.txt',
        body: '',
        location: `/welcome?${new URLSearchParams({ email })}`,
        // The practice browser shows pages in frames, which keep no cookies.
        cookie: `email=${encodeURIComponent(email)}; Max-Age=86400; Path=/`,
      }
    return page('index', { email, error: 'This password is not right. Try again.' }, 401)
  }
  if (site === 'account' && address.pathname === '/sign-in') return page('index')
  if (site === 'account' && address.pathname === '/welcome') {
    const [, kept = ''] = /\bemail=([^;]+)/.exec(request.headers.cookie ?? '') ?? []
    const email = address.searchParams.get('email') ?? decodeURIComponent(kept)
    return email ? page('welcome', { email }) : { status: 303, type: '.txt', body: '', location: '/sign-in' }
  }
  if (site === 'shop' && address.pathname === '/basket.json') {
    if (request.method === 'PUT') basket = await bodyOf(request)
    return { status: 200, type: '.json', body: basket }
  }
  // Sites are flat folders: a name with a slash or a leading dot is no page of theirs.
  const name = decodeURIComponent(address.pathname.slice(1)) || 'index'
  if (!/^\w[\w -]*(\.\w+)?$/.test(name)) return notFound
  const type = extname(name)
  if (!type) return page(name).catch(() => notFound)
  const body = await fileOf(site, name).catch(() => null)
  return body ? { status: 200, type, body } : notFound
}

/** A file of the site's own, or one that all have in common. */
const fileOf = (site: string, name: string) =>
  readFile(join(folder, site, name)).catch(() => readFile(join(folder, name)))

const notFound: Answer = { status: 404, type: '.txt', body: 'There is no such page on this site.' }

async function bodyOf(request: IncomingMessage) {
  let text = ''
  for await (const chunk of request) {
    text += chunk
    if (text.length > 100_000) throw new Error('the form is too long')
  }
  return text
}

/** Fills a page's placeholders in braces. A name without a value becomes empty. */
function fill(html: string, values: Record<string, string>) {
  return html.replace(/\{\{(\w+)\}\}/g, (_, name) => escapeHtml(values[name] ?? ''))
}

function escapeHtml(text: string) {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)
}
