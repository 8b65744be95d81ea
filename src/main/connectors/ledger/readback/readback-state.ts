import { normText } from '../../../../shared/util/norm-text.ts'
import { unfenced } from '../../paging/fenced-text.ts'
import { present } from '../intent/words.ts'
import type { WriteIntent } from '../intent/write-intent.ts'
import type { ReadEvidence } from './relate-read.ts'
import { removalVerdict } from './removal.ts'

/** "read_back": the item was read, but the read doesn't prove its content. */
export type ReadbackState = 'verified' | 'mismatch' | 'read_back'

const AFTER_REMOVAL = { gone: 'verified', there: 'mismatch', unclear: 'read_back' } as const

/** Judges whether a read that found the written item shows what was written. */
export function readbackState(intent: WriteIntent, evidence: ReadEvidence, readText: string): ReadbackState {
  const body = unfenced(readText)
  if (intent.removal) {
    if (evidence.gone) return 'verified'
    return evidence.byId ? AFTER_REMOVAL[removalVerdict(intent, evidence, body)] : 'read_back'
  }
  const words = normText(evidence.lines || body)
  if (intent.fields.length === 0) {
    const { people } = intent
    return people.length > 0 && people.every((name) => present(name, words)) ? 'verified' : 'read_back'
  }
  if (intent.fields.every((field) => present(field, words))) return 'verified'
  return evidence.targeted ? 'mismatch' : 'read_back'
}
