/**
 * Accepts or refuses an SVG as a whole and never repairs it: the result is the trimmed source
 * without its XML declaration, or null. The text first passes limits on size, outer tag and
 * characters, then has to consist of tags that TAG matches, and last has each element name and
 * attribute compared with the lists here.
 */
const MAX_CHARS = 32 * 1024
const ELEMENTS = new Set(
  'svg g path circle ellipse rect line polyline polygon defs lineargradient radialgradient stop clippath mask pattern title desc symbol use text tspan'.split(
    ' ',
  ),
)
const NAMESPACES: Record<string, string> = {
  xmlns: 'http://www.w3.org/2000/svg',
  'xmlns:xlink': 'http://www.w3.org/1999/xlink',
}
const TAG = /<\/?([a-z][\w:-]*)((?:\s+[\w:-]+(?:\s*=\s*(?:"[^"<]*"|'[^'<]*'))?)*)\s*\/?>/gi
const ATTRIBUTE = /([\w:-]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'))?/g
const WITHIN_DOCUMENT = /^#[\w.-]+$/

function isSafeAttribute(name: string, value: string): boolean {
  const key = name.toLowerCase()
  if (key.startsWith('xmlns')) return NAMESPACES[key] === value
  if (/^on|^src$|^xml:base$/.test(key) || /(?:https?|data|file|javascript):/i.test(value)) return false
  // Covers "href" and "xlink:href" alike: "#a" passes, "other.svg#a" does not.
  if (key.endsWith('href')) return WITHIN_DOCUMENT.test(value)
  // "url(#a)" splits into "" and "#a)", and the piece before the first "url(" is dropped. A value
  // without "url(" leaves an empty list, which passes.
  const urls = value.split(/url\(/i).slice(1)
  return urls.every((rest) => {
    const end = rest.indexOf(')')
    return (
      end >= 0 &&
      WITHIN_DOCUMENT.test(
        rest
          .slice(0, end)
          .trim()
          .replace(/^(["'])(.*)\1$/, '$2'),
      )
    )
  })
}

/** The drawing as it may be shown: without scripts, and without anything that it would load. Null when it has either. */
export function safeSvg(source: string): string | null {
  const svg = source.trim().replace(/^<\?xml[^>]*\?>\s*/, '')
  if (svg.length > MAX_CHARS || !/^<svg[\s>]/i.test(svg) || !/<\/svg>$/i.test(svg)) return null
  // Refusing "&" and "\" keeps entities and CSS escapes from spelling a value that the attribute
  // checks would read differently.
  if (/[&\\@]|<[!?]/.test(svg)) return null
  // Whatever the pattern doesn't take for a tag would be left over.
  if (svg.replace(TAG, '').includes('<')) return null
  const isSafe = [...svg.matchAll(TAG)].every(
    ([, name, attributes]) =>
      ELEMENTS.has(name!.toLowerCase()) &&
      [...attributes!.matchAll(ATTRIBUTE)].every(([, key, double, single]) =>
        isSafeAttribute(key!, double ?? single ?? ''),
      ),
  )
  return isSafe ? svg : null
}
