import { CAP_ENUM } from '../../../shared/diag/diag.ts'
import { redactText } from '../../../shared/redaction/scrub/scrub.ts'
import { scrubTraceArgs } from '../../../shared/trace-catalog/catalog.ts'
import type { TraceArgs } from '../../../shared/trace-catalog/span.ts'

/**
 * Caches whether a text is safe for a trace. It stays small, because only the catalogue's enum values are
 * looked up.
 */
const plainTexts = new Map<string, boolean>()

function isPlain(text: string): boolean {
  let plain = plainTexts.get(text)
  if (plain === undefined) {
    plain = redactText(text, CAP_ENUM).replace(/\s+/g, ' ').trim() === text
    plainTexts.set(text, plain)
  }
  return plain
}

/** The arguments that may be kept: what the catalogue allows, without any text that the redactor would change. */
export function redactTraceArgs(name: string, args: unknown): TraceArgs {
  const clean = scrubTraceArgs(name, args)
  for (const key in clean) {
    const value = clean[key]
    if (typeof value === 'string' && !isPlain(value)) delete clean[key]
  }
  return clean
}
