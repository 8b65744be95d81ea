/*
 * Follows the health of push-to-talk and words it for the island. The first hook asks for the
 * current health once and then takes pushed changes. Its value goes to the others, which pick the
 * key label, the teaching line, or a notice with a button that helps.
 */
import { useEffect, useState } from 'react'
import { cleanHolderName, type PttHealth, pttNotice } from '../../../shared/voice/ptt-notice.ts'
import { asPttTrigger, PTT_TRIGGER_LABEL, type PttTrigger } from '../../../shared/voice/ptt-trigger.ts'
import { IS_WIN } from '../../shared/platform-wording.ts'
import { ErrorState } from '../chips/state-lines.tsx'

/**
 * Starts out as alive, so nothing is reported as broken before the first answer.
 */
export function usePttHealth(): PttHealth {
  const [health, setHealth] = useState<PttHealth>({ alive: true, reason: 'ok' })
  useEffect(() => {
    const { getPttHealth, onPttHealth } = window.jarnIsland
    // Takes only values with a boolean alive, so an absent or malformed one leaves the last known
    // health in place.
    const take = (next: PttHealth | undefined) => typeof next?.alive === 'boolean' && setHealth(next)
    // A push may overtake the reply to the first question. The reply is then older news and must
    // not overwrite it, so the first push turns this off, as does the cleanup.
    let replyWanted = true
    getPttHealth().then(
      (reply) => replyWanted && take(reply),
      () => {},
    )
    const stop = onPttHealth((pushed) => {
      replyWanted = false
      take(pushed)
    })
    return () => {
      replyWanted = false
      stop()
    }
  }, [])
  return health
}

/** Returns the label of the keys to hold. On macOS the default keys always work. */
export function useWinTriggerLabel(health: PttHealth): string {
  const [trigger, setTrigger] = useState<PttTrigger>(IS_WIN ? 'rctrl' : 'fn-control')
  // biome-ignore lint/correctness/useExhaustiveDependencies: a restarted monitor may have armed another trigger
  useEffect(() => {
    if (!IS_WIN) return
    // Runs at the start, whenever the health changes and when the window gets the focus, since the
    // shortcut may have changed in the meantime.
    const read = () => {
      window.jarnIsland.getShortcut().then(
        ({ armedTrigger }) => {
          const armed = asPttTrigger(armedTrigger)
          // A trigger that is not recognised, or a failed call, keeps the label shown so far.
          if (armed) setTrigger(armed)
        },
        () => {},
      )
    }
    read()
    window.addEventListener('focus', read)
    return () => window.removeEventListener('focus', read)
  }, [health.alive, health.reason])
  return PTT_TRIGGER_LABEL[trigger]
}

/**
 * Without a known health it teaches the keys, as if all were well. Reasons that have no short line
 * here borrow the title of the notice.
 */
export function pttTeachLine(health: PttHealth | null | undefined, keys: string): string {
  if (!health || health.alive) return `Hold ${keys} to talk`
  switch (health.reason) {
    case 'starting':
      return 'Getting push-to-talk ready…'
    case 'not-included':
      return 'Click to talk'
    case 'secure-input':
      // Without a usable holder name the line reads “Another app is blocking shortcuts”.
      return `Push-to-talk paused. ${cleanHolderName(health.holder) || 'Another app'} is blocking shortcuts`
    case 'not-trusted':
      return 'Push-to-talk is off. Jarn needs Accessibility'
    case 'input-monitoring':
      return 'Push-to-talk is off. Jarn needs Input Monitoring'
    case 'helper-missing':
      return 'Push-to-talk can’t start. Click to talk for now'
    default:
      return pttNotice(health)?.title ?? 'Push-to-talk isn’t running right now'
  }
}

export function PttHealthNotice({ health }: { health: PttHealth }) {
  const notice = pttNotice(health)
  if (!notice) return null
  const { title, detail, cta, ctaLabel } = notice
  // Any call to action other than click-to-talk opens a permission pane: Input Monitoring for
  // “input”, Accessibility for the rest.
  function fix(): void {
    if (cta === 'click-to-talk') void window.jarnIsland.pttPillToggle()
    else void window.jarnIsland.openPermission(cta === 'input' ? 'input' : 'ax')
  }
  return <ErrorState title={title} detail={detail} retryLabel={ctaLabel} onRetry={fix} />
}
