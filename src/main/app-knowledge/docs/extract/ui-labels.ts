import { stripMd } from '../../../../shared/page-text/strip-markdown.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { isSuspect } from '../../suspect-text.ts'
import { CAPS } from './caps.ts'

const BOLD = /\*\*([^*\n]{2,40})\*\*/g
const QUOTED = /(?<=^|[\s(])["“]([A-Z][^"“”\n]{1,38})["”]/g
const CALLOUT = /^(?:note|tip|important|warning|caution|example|beta|new)$/i

/** The texts of buttons, menus and fields that a section names: those in bold first, then those in quotes. */
export function extractUiLabels(text: string): string[] {
  const labels = new Set<string>()
  for (const pattern of [BOLD, QUOTED]) {
    for (const [, span = ''] of text.matchAll(pattern)) {
      if (labels.size === CAPS.labels) return [...labels]
      const label = trimEndChars(stripMd(span), '.:,; ')
      if (label.length < 2 || label.length > CAPS.label || CALLOUT.test(label)) continue
      if (!labels.has(label) && !isSuspect(label)) labels.add(label)
    }
  }
  return [...labels]
}
