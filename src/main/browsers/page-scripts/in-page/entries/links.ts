import { oneLine } from '../../../../../shared/util/one-line.ts'
import { isRendered } from '../dom/boxes.ts'

const MAX_LINKS = 220
const LABEL_MAX = 80

const MENUS = 'nav, footer, [role=navigation], [role=contentinfo]'

/** Footnotes and contents only scroll within the page. An app's own routes may begin with "#/". */
const LINKS = 'a[href]:not([href^="#"]), a[href^="#/"], a[href^="#!"]'

/** The links that are shown, those of the menus last. */
export default function links(): { label: string; url: string }[] {
  const shown = [...document.querySelectorAll<HTMLAnchorElement>(LINKS)].filter(isRendered)
  const inMenu = (link: Element) => Number(link.closest(MENUS) !== null)
  return shown
    .sort((one, other) => inMenu(one) - inMenu(other))
    .slice(0, MAX_LINKS)
    .map((link) => ({
      label: oneLine(
        // biome-ignore lint/performance/useDomNodeTextContent: hidden text must not name a link.
        link.innerText?.trim() ||
          link.getAttribute('aria-label') ||
          link.title ||
          link.querySelector('img')?.alt ||
          '',
        LABEL_MAX,
      ),
      url: String(link.href),
    }))
    .filter(({ label, url }) => label.length >= 2 && /^https?:/i.test(url))
}
