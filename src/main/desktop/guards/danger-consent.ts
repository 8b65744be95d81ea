import { oneLine } from '../../../shared/util/one-line.ts'

const LABEL_MAX = 80

/** An act on a control of one window. */
export interface HeldAct {
  danger: string
  label: string
  pid: number
  /** Absent when the window isn't known. */
  windowId?: number
  /** What the focused text field is called and holds. Absent when none has the focus. */
  draft?: string
}

/** The user's yes to one held act: another "OK" needs another one. */
export interface DangerConsent extends HeldAct {
  until: number
  /** The user has seen that it is about money. */
  allowMoney: boolean
}

/** Normalises a label so that the confirmed one matches the one found afterwards. */
const normalizeConsentLabel = (label: string): string =>
  oneLine(label, LABEL_MAX)
    .toLowerCase()
    .replace(/^["“”'‘’\s]+|["“”'‘’\s.…]+$/g, '')

/** A message must still be the one that the user was shown. */
export const isSameMessage = (consent: HeldAct, { draft }: Pick<HeldAct, 'draft'>): boolean =>
  consent.danger !== 'publish' || !consent.draft || !draft || draft === consent.draft

export function consentCovers(
  consent: DangerConsent | null | undefined,
  act: HeldAct | null | undefined,
  now = Date.now(),
): boolean {
  if (!consent || !act || now > consent.until) return false
  if (act.danger !== consent.danger || act.pid !== consent.pid || act.windowId !== consent.windowId)
    return false
  if (!isSameMessage(consent, act)) return false
  const isCoverable =
    ['destructive', 'publish'].includes(act.danger) || (act.danger === 'money' && consent.allowMoney)
  const label = normalizeConsentLabel(act.label)
  return isCoverable && label !== '' && label === normalizeConsentLabel(consent.label)
}
