import sharp from 'sharp'
import type { fetchPublic } from './public-fetch.ts'

const MAX_LINKED_ICONS = 3
const MAX_PIXELS = 2048 * 2048

type Read = (url: URL) => ReturnType<typeof fetchPublic>

function linkedIcons(html: string, page: URL): URL[] {
  const attribute = (tag: string, name: string) =>
    new RegExp(`\\s${name}=["']?([^"'>]*)`, 'i').exec(tag)?.[1] ?? ''
  return (html.match(/<link\s[^>]{0,500}>/gi) ?? [])
    .filter((tag) => /icon/i.test(attribute(tag, 'rel')))
    .flatMap((tag) => URL.parse(attribute(tag, 'href'), page.href) ?? [])
    .filter(({ pathname }) => !pathname.endsWith('.svg'))
    .slice(0, MAX_LINKED_ICONS)
}

async function asIcon(body: Buffer, size: number) {
  const start = body.toString('hex', 0, 4)
  // The image library reads no ICO files; the page scales those itself.
  if (start === '00000100') return { type: 'image/x-icon', body }
  // Only PNG, JPEG, GIF and WebP reach the decoder. An SVG could carry scripts or references.
  if (!/^(?:89504e47|ffd8ff|47494638|52494646)/.test(start)) return undefined
  const image = sharp(body, { limitInputPixels: MAX_PIXELS }).resize(size, size, {
    fit: 'contain',
    background: '#0000',
  })
  return { type: 'image/png', body: await image.png().toBuffer() }
}

/** Returns the first usable icon that a site's home page links to or keeps in the usual places. */
export async function findFavicon(host: string, size: number, read: Read) {
  const home = new URL(`https://${host}/`)
  const page = await read(home).catch(() => undefined)
  const linked = page ? linkedIcons(page.body.toString(), page.url) : []
  for (const url of [...linked, new URL('/apple-touch-icon.png', home), new URL('/favicon.ico', home)]) {
    const icon = await read(url)
      .then(({ body }) => asIcon(body, size))
      .catch(() => undefined)
    if (icon) return icon
  }
  return undefined
}
