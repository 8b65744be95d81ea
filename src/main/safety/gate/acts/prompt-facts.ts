import type { ElementFacts } from '../../../../shared/desktop/guide-element.ts'
import { grantsPermission } from '../../../../shared/safety/press/agreed-effect.ts'
import { pressEffect } from '../../../../shared/safety/press/press-effect.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { LoopGateInput } from '../act-request.ts'

const CONTEXT_ROWS = 60

type PromptRow = { label: string; ax?: Pick<ElementFacts, 'blocked'> }

const FOLDER_TRUST_RE =
  /^(?:yes,? )?(?:i )?trust (?:the |this )?(?:authors?|folder|workspace|project|files)\b|^trust (?:and|&) (?:continue|open)/i

/** "~/Projects/shop", "/Users/ada/shop" and "C:\\shop", also at the end of a sentence. */
const FOLDER_RE = /(?:^|\s|["'“])((?:~|[a-z]:)?[/\\](?! )[^"'”\n]*[^"'”\n\s.?])[.?]?["'”]?$/i

/** The folder that the prompt names, when it names only one. */
function folderIn(rows: readonly PromptRow[]): string | undefined {
  const named = rows.flatMap(({ label, ax }) =>
    ax?.blocked ? [] : (FOLDER_RE.exec(label.trim())?.[1] ?? []),
  )
  const [folder, ...others] = new Set(named)
  return others.length === 0 ? folder : undefined
}

/** Recognises a button that trusts a folder or grants a permission. */
export function detectPromptFacts(label: string, rows: readonly PromptRow[]): LoopGateInput['prompt'] {
  const name = label.trim()
  if (FOLDER_TRUST_RE.test(name))
    return { kind: 'folder_trust', ...presentFields({ folder: folderIn(rows) }) }
  const context = rows
    .slice(0, CONTEXT_ROWS)
    .map((row) => row.label)
    .join(' ')
  if (!grantsPermission(name, context) && pressEffect({ label: name }) !== 'grant') return undefined
  if (/\bcamera\b/i.test(context)) return { kind: 'camera' }
  return { kind: /\b(?:microphone|mic)\b/i.test(context) ? 'microphone' : 'permission' }
}
