import { SENSITIVE_VALUE_SHAPE, scrubVerdictString } from '../redaction/redact.ts'
import { SENSITIVE_FIELD_LABEL } from '../redaction/redact-records.ts'
import { ellipsize } from '../util/cut-text.ts'
import { oneLine } from '../util/one-line.ts'
import { AX_STATE_VALUE_MAX } from './accessibility-view.ts'

/** An element's value as the model may see it; undefined when it is sensitive or repeats the label. */
export function modelValue({ label = '', value }: { label?: string; value?: unknown }): string | undefined {
  if (typeof value !== 'string') return undefined
  // More than is shown is tested, because the cut could split a card number or a key.
  const whole = oneLine(value, AX_STATE_VALUE_MAX * 4)
  if (SENSITIVE_FIELD_LABEL.test(label) || SENSITIVE_VALUE_SHAPE.test(whole)) return undefined
  if (oneLine(whole, AX_STATE_VALUE_MAX) === oneLine(label, AX_STATE_VALUE_MAX)) return undefined
  return ellipsize(scrubVerdictString(whole), AX_STATE_VALUE_MAX) || undefined
}
