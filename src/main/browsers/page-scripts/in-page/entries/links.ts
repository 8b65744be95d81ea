import { oneLine } from '../../../../../shared/util/one-line.ts'

const MAX_LINKS = 220
const LABEL_MAX = 80

export default function links(): { label: string; url: string }[] {
  return [...document.querySelectorAll<HTMLAnchorElement>('a[href]')]
    .slice(0, MAX_LINKS)
    .map((link) => ({
      label: oneLine(
        // biome-ignore lint/performance/useDomNodeTextContent: hidden text must not name a link.
        link.innerText?.trim() || link.getAttribute('aria-label') || link.title || '',
        LABEL_MAX,
      ),
      url: String(link.href),
    }))
    .filter(({ label, url }) => label.length >= 2 && /^https?:/i.test(url))
}
