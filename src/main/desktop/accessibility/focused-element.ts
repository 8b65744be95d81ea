import type { SystemName } from '../../../platform/operating-system.ts'
import type { AxRpcReply } from '../../../shared/desktop/helper/daemon.ts'
import { isPasswordField } from '../../../shared/safety/password-fields.ts'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import type { ReadHelper } from './helper-reads.ts'

const FOCUSED_TIMEOUT_MS = 800
/** The first read of an application's elements takes longer on Windows. */
const FOCUSED_TIMEOUT_WIN_MS = 1500

/** The element with keyboard focus. */
export interface FocusedElement {
  /** No element has focus. */
  none: boolean
  role: string
  subrole: string
  /** It offers to complete what is typed. */
  autocomplete: boolean
  editable?: boolean
  label?: string
  in_dialog?: boolean
  /** Never a password. */
  value?: string
}

const COMPLETES = /^\s*(?:list|both|inline)\s*$/i

/** Parses the helper's reply. Returns null when it is malformed or reports a failure. */
export const parseFocusedReply = (stdout: string): FocusedElement | null => focusOf(parseJson(stdout))

function focusOf(said: unknown): FocusedElement | null {
  const reply = asObject(said)
  if (reply?.ok !== true) return null
  if (reply.none === true) return { none: true, role: '', subrole: '', autocomplete: false }
  const { autocomplete, editable, label, in_dialog, value } = reply
  const kind = { role: textOr(reply.role, ''), subrole: textOr(reply.subrole, '') }
  return {
    none: false,
    ...kind,
    autocomplete: COMPLETES.test(textOr(autocomplete, '')),
    ...(typeof editable === 'boolean' && { editable }),
    ...(textOr(label, '') && { label: textOr(label, '') }),
    ...(typeof in_dialog === 'boolean' && { in_dialog }),
    ...(typeof value === 'string' && !isPasswordField(kind) && { value }),
  }
}

interface FocusedElementDeps {
  os: { name: SystemName }
  /** The operation of the macOS helper daemon. */
  focusedElement(): Promise<AxRpcReply>
  readHelper: ReadHelper
}

/** Returns a reader of the focused element, which resolves null when that can't be determined. */
export function createFocusedElementReader({ os, focusedElement, readHelper }: FocusedElementDeps) {
  const timeout = os.name === 'win32' ? FOCUSED_TIMEOUT_WIN_MS : FOCUSED_TIMEOUT_MS
  return async function readFocusedElement(): Promise<FocusedElement | null> {
    // Worth the daemon's longer wait: without an answer, a password field is typed into like any other.
    const served = os.name === 'darwin' ? await focusedElement() : undefined
    return (
      focusOf(served?.ok && served.result) ??
      parseFocusedReply(await readHelper(['focused'], { timeout }).catch(() => ''))
    )
  }
}
