import type { AtlasControl } from '../../../../shared/atlas/document.ts'
import { stripMd } from '../../../../shared/page-text/strip-markdown.ts'
import { foundIn } from './commands.ts'
import type { ReadPage } from './docs-page.ts'

/** "click **Add mask** in the **Layers** panel" and "click the **Share** button at the top right" */
const PLACED =
  /\b(?:click|select|choose|press|tap) (?:on )?(?:the )?\*\*([^*\n]{2,60})\*\*(?: (?:button|icon|menu|tab))? (?:in|on|at|from) (?:the )?([^.,;:()\n]{3,80})/gi

/** The controls whose place the pages name. */
export function controlsOf(pages: readonly ReadPage[]): AtlasControl[] {
  const controls = foundIn(pages, ({ sections }) =>
    sections.flatMap(({ body }) =>
      Array.from(body.matchAll(PLACED), ([, label = '', where = '']) => ({
        label: stripMd(label),
        where: stripMd(where.replace(/ (?:and|to|then|or|if|when)\b.*/i, '')),
      })),
    ),
  )
  return [...new Map(controls.map((control) => [control.label.toLowerCase(), control])).values()]
}
