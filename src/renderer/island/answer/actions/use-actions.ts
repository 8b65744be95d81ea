/*
 * Runs the buttons of one answer card and keeps the state they share. A press enters runAction,
 * which switches on the kind. Connect, paste-key and allow are described by launchOf and carried
 * out by launch, while a demo ask goes through runMainAction, which may ask for a second tap
 * first. Both routes set the launched flag and are closed while it is set; a failed launch clears
 * it again.
 */
import { useState } from 'react'
import { isOnThisComputer } from '../../../../shared/connectors/guide/this-computer.ts'
import { LOCAL_ACCESS_PREFIX } from '../../../../shared/island/records.ts'
import { isSecretAsk } from '../../../../shared/safety/secret-ask.ts'
import { useCopy } from '../../controls/copy.ts'
import { useOpenUrl } from '../../visuals/evidence-link.tsx'
import type { AnswerAction } from './actions.ts'

/** The second click of a double click must not confirm a risky action. */
const ARMING_GUARD_MS = 450
const COPIED_MS = 1700
const COULD_NOT_CHANGE = 'Jarn could not change that. Try again.'

export interface AnswerHandlers {
  dismiss(): void
  onAskMore(ask: string, own?: string): void
  onShowHow(ask: string): void
}

interface Launch {
  /** Undefined when the bridge lacks the call. */
  call: (() => Promise<{ ok: boolean; error?: string }>) | undefined
  log: string
  /**
   * The texts shown around the call. A missing "unavailable" or "refused" falls back to "failed".
   */
  notes: { unavailable?: string; started: string; refused?: string; failed: string }
}

/**
 * Local access is allowed by service through its own call, and declining it sends no dropParked.
 */
const isLocalAccess = (parkId: string | undefined) => parkId?.startsWith(LOCAL_ACCESS_PREFIX) ?? false

/** Describes the bridge call behind a connect or an allow; undefined when the action lacks its target. */
function launchOf({ kind, label, service, parkId }: AnswerAction): Launch | undefined {
  const { connect, allowHold, openWindow } = window.jarnConnectors
  const { localAccessAllow } = window.jarn
  const plainAllow = label === 'Allow'
  if (kind === 'connect') {
    if (!service) return undefined
    return {
      call: () => connect(service),
      log: `[jarn-connectors] notch Connect tapped for ${service}`,
      notes: {
        started: `${isOnThisComputer(service) ? 'If macOS asks, choose Allow' : 'Finish signing in in your browser'}. Jarn picks this up after.`,
        failed: 'Jarn could not open the sign-in. Try again.',
      },
    }
  }
  if (kind === 'paste-key') {
    if (!service) return undefined
    // Puts the result of openWindow into the { ok } shape that launch reads.
    return {
      call: async () => ({ ok: await openWindow({ show: 'service', service }) }),
      log: `[jarn-connectors] notch Add key tapped for ${service}`,
      notes: {
        started: 'Paste the key in Connections. Jarn picks this up after.',
        failed: 'Jarn could not open Connections. Try again.',
      },
    }
  }
  // Has to come before the plain parkId case below, which would otherwise pass a local access park
  // to allowHold.
  if (isLocalAccess(parkId)) {
    if (!service) return undefined
    return {
      call: () => localAccessAllow(service),
      log: `[jarn-local-access] notch ${label} tapped for ${service}`,
      notes: {
        unavailable: 'Jarn could not ask for that here.',
        started: plainAllow
          ? 'Answer the macOS prompt. Jarn finishes this after.'
          : 'Turn on Jarn there. Jarn finishes this after.',
        refused: 'That did not work. Try again.',
        failed: COULD_NOT_CHANGE,
      },
    }
  }
  // From here on the park is the target; the service appears just in the log.
  if (!parkId) return undefined
  return {
    call: () => allowHold(parkId),
    log: `[jarn-connectors] notch ${label} tapped for ${service}`,
    notes: {
      started: plainAllow
        ? 'Allowed. Finishing your request.'
        : 'Turning on changes. Finishing your request.',
      failed: COULD_NOT_CHANGE,
    },
  }
}

/** The state of one card's actions, and the function that runs them. */
export function useAnswerActions({ dismiss, onAskMore, onShowHow }: AnswerHandlers) {
  // When the risky action was armed, in milliseconds; undefined while it is not armed.
  const [confirmAt, setConfirmAt] = useState<number>()
  const [launched, setLaunched] = useState(false)
  const [note, setNote] = useState('')
  const [askedMore, setAskedMore] = useState(false)
  const [pickedLink, setPickedLink] = useState<string>()
  const { copied, copy } = useCopy(COPIED_MS)
  const { openUrl, failure: linkFailure } = useOpenUrl()

  async function launch({ call, log, notes }: Launch): Promise<void> {
    if (!call) return setNote(notes.unavailable ?? notes.failed)
    setLaunched(true)
    setNote(notes.started)
    console.log(log)
    // A rejected call becomes a failed result, so it takes the same way out as a refusal.
    const result = await call().catch(() => ({ ok: false, error: notes.failed }))
    // On success the flag and the "started" note stay, so the button cannot launch a second time.
    if (result.ok) return
    // Opens the button for another try. An empty error text also falls through to the prepared
    // notes.
    setLaunched(false)
    setNote(result.error || notes.refused || notes.failed)
  }

  // The first tap on an action with a confirm just records the time. With arming at 1000, a tap at
  // 1300 does nothing, and one at 1450 or later disarms and submits the ask. An action without a
  // confirm is submitted at once.
  function runMainAction({ confirm, ask = '' }: AnswerAction): void {
    if (confirm && confirmAt === undefined) {
      setConfirmAt(Date.now())
    } else if (confirmAt === undefined || Date.now() - confirmAt >= ARMING_GUARD_MS) {
      setConfirmAt(undefined)
      setLaunched(true)
      onShowHow(ask)
    }
  }

  function runAction(action: AnswerAction): void {
    const { kind, parkId, ask = '' } = action
    switch (kind) {
      case 'close':
        dismiss()
        break
      case 'cancel':
        setConfirmAt(undefined)
        break
      case 'copy':
        copy(action.text ?? '')
        break
      case 'decline':
        if (parkId && !isLocalAccess(parkId)) {
          // The card closes whatever comes of this call, so its failure is swallowed.
          window.jarnConnectors.dropParked(parkId, 'cancel').catch(() => {})
        }
        dismiss()
        break
      case 'connect':
      case 'paste-key':
      case 'allow': {
        const planned = launchOf(action)
        if (planned && !launched) void launch(planned)
        break
      }
      case 'explain-more':
        if (!askedMore) onAskMore(ask)
        setAskedMore(true)
        break
      case 'open':
        // One link can be picked per card. The test is against undefined because an action without
        // an address is stored as an empty string and still counts as picked.
        if (pickedLink !== undefined) break
        // As an ask, the address of a "Confirm" would be refused like a typed key.
        if (action.url && isSecretAsk(ask)) {
          // This way leaves pickedLink unset, so the same link or another can still be tapped.
          openUrl(action.url)
          break
        }
        setPickedLink(action.url ?? '')
        onShowHow(ask)
        break
      default:
        if (!launched) runMainAction(action)
    }
  }

  return {
    runAction,
    armed: confirmAt !== undefined,
    launched,
    note,
    pickedLink,
    linkFailure,
    copied: copied !== undefined,
  }
}
