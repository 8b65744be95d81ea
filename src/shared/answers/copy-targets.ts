/*
 * Cleans a raw list into at most four texts to copy, each with a known kind and a label.
 */
import { looksLikeSecret } from '../safety/secret-shape.ts'
import { trimmedText } from '../util/cut-text.ts'
import { textOr } from '../util/json.ts'
import { objectsOf } from '../util/present.ts'
import type { CopyTarget } from './records.ts'

const COPY_TARGETS_MAX = 4
const COPY_TEXT_MAX = 20_000
export const COPY_LABEL_MAX = 32

const DEFAULT_LABELS: Record<CopyTarget['kind'], string> = {
  value: 'Copy',
  code: 'Copy code',
  table: 'Copy table',
  path: 'Copy path',
  command: 'Copy command',
}

/**
 * The label table doubles as the list of valid kinds.
 */
const isKind = (kind: string): kind is CopyTarget['kind'] => Object.hasOwn(DEFAULT_LABELS, kind)

export function normalizeCopyTargets(raw: unknown): CopyTarget[] {
  const targets: CopyTarget[] = []
  for (const entry of objectsOf(raw)) {
    // Counts accepted targets only, so skipped entries use up no place.
    if (targets.length === COPY_TARGETS_MAX) break
    const text = (typeof entry.text === 'number' ? `${entry.text}` : textOr(entry.text, '')).replaceAll(
      '\0',
      '',
    )
    // An overlong text is skipped, not cut.
    if (!text.trim() || text.length > COPY_TEXT_MAX || looksLikeSecret(text)) continue
    // Of equal texts the first stays, even when their kinds differ.
    if (targets.some((target) => target.text === text)) continue
    const named = trimmedText(entry.kind)
    const kind = isKind(named) ? named : 'value'
    targets.push({ kind, label: trimmedText(entry.label, COPY_LABEL_MAX) || DEFAULT_LABELS[kind], text })
  }
  return targets
}
