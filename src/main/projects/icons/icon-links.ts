/*
 * Turns the HTML of a page into a short ranked list of icon candidates. Link tags and logo-like
 * images are found by pattern in the text without its comments, and each gets a score that decides
 * its place. The addresses may be relative, so the caller has to resolve them against the page.
 */
import { ATTRIBUTES, withoutComments } from '../../../shared/page-text/markup.ts'
import { attributeOf, attributePattern } from '../../../shared/page-text/page-links.ts'

const LINKS_MAX = 3
const ATTRIBUTES_MAX = 2048
const SEASONAL = /seasonal|halloween|christmas|holiday|xmas|easter|valentine|pumpkin|santa/i
const [HREF, REL, TYPE, SRC] = ['href', 'rel', 'type', 'src'].map(attributePattern)
const DESCRIBED = ['alt', 'class', 'id'].map(attributePattern)

const tagsOf = (html: string, name: string): string[] =>
  [...html.matchAll(new RegExp(`<${name}\\s(${ATTRIBUTES})>`, 'gi'))]
    .map(([, attributes]) => attributes!)
    .filter((attributes) => attributes.length <= ATTRIBUTES_MAX)

/** The addresses of a page's icons as it writes them, the best first. Drawings in SVG are left out. */
export function iconLinks(page: string): string[] {
  const html = withoutComments(page)
  const icons = tagsOf(html, 'link').flatMap((tag) => {
    const [url, type] = [attributeOf(tag, HREF!), attributeOf(tag, TYPE!)]
    const rel = attributeOf(tag, REL!).toLowerCase().split(/\s+/)
    const isTouch = rel.some((word) => word.startsWith('apple-touch-icon'))
    const isUsable =
      url && (isTouch || rel.includes('icon')) && !/svg/i.test(type) && !/\.svg(?:[?#]|$)/i.test(url)
    return isUsable ? { url, score: isTouch ? 2 : 1 } : []
  })
  const logos = tagsOf(html, 'img').flatMap((tag) => {
    const url = attributeOf(tag, SRC!)
    const words = DESCRIBED.map((attribute) => attributeOf(tag, attribute)).join(' ')
    return /\b(?:logo|brandmark)\b/i.test(words) && /\.(?:png|jpe?g|ico)(?:[?#]|$)/i.test(url)
      ? { url, score: 0 }
      : []
  })
  // A seasonal address loses 4 points: a touch icon falls from 2 to -2, below a plain logo at 0.
  // The sort is stable, so equal scores keep the order of the page.
  const ranked = [...icons, ...logos]
    .map(({ url, score }) => ({ url, score: SEASONAL.test(url) ? score - 4 : score }))
    .sort((a, b) => b.score - a.score)
  // The set keeps the first, best-ranked place of a repeated address. Cutting comes afterwards, so
  // duplicates use up none of the three places.
  return [...new Set(ranked.map(({ url }) => url))].slice(0, LINKS_MAX)
}
