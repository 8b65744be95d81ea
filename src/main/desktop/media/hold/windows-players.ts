/*
 * Pauses and resumes Windows media sessions by sending smtc commands to the helper and reading its
 * JSON replies. Pausing returns the ids and positions that the caller must hand back later.
 * Resuming reads the sessions afresh, lets judgeResume decide on each held one, and sends the ids
 * that pass in a single command.
 */
import { asObject, numberOr, parseJson, textOr } from '../../../../shared/util/json.ts'
import type { RunAx } from '../run-ax.ts'
import { heldPlayer, judgeResume, type Players } from './players.ts'

/** Returns null unless the reply is ok and has that list. */
function sessionsOf(output: string | null, list: 'paused' | 'sessions') {
  const reply = asObject(parseJson(output ?? ''))
  const items = reply?.[list]
  if (reply?.ok !== true || !Array.isArray(items)) return null
  return items
    .map((item) => {
      const { id, status, posMs } = asObject(item) ?? {}
      // A missing posMs stays NaN through the division, so heldPlayer then leaves the position
      // out.
      return { id: textOr(id, '').trim(), status, position: numberOr(posMs, Number.NaN) / 1000 }
    })
    .filter(({ id }) => id)
}

/** Drives the sessions of the system media transport controls, through the helper. */
export function createWindowsPlayers(runAx: RunAx, runAxDetached: (...args: string[]) => void): Players {
  return {
    async pausePlaying() {
      const paused = sessionsOf(await runAx('audiovol', 'smtc-pause'), 'paused') ?? []
      const ids = paused.map(({ id }) => id).join(', ')
      if (ids) console.log(`[jarn-media] win32: paused SMTC session(s) for voice: ${ids}`)
      return paused.map(({ id, position }) => heldPlayer(id, position))
    },

    async resume(held) {
      const sessions = sessionsOf(await runAx('audiovol', 'smtc-state'), 'sessions')
      const ids = held.flatMap(({ id, position }) => {
        // Without a readable state no session can be judged, so each held one is resumed
        // unchecked.
        if (!sessions) return id
        const session = sessions.find((each) => each.id.toLowerCase() === id.toLowerCase())
        if (!session) return []
        // An unknown position on either side makes the distance NaN, which is not above the limit,
        // so a paused session still resumes.
        const verdict = judgeResume(`${session.status}|${session.position}`, position)
        if (verdict === 'resume') return id
        console.log(`[jarn-media] win32: not resuming ${id}: ${verdict}`)
        return []
      })
      if (ids.length === 0 || (await runAx('audiovol', 'smtc-resume', ...ids)) === null) return
      console.log(`[jarn-media] win32: resumed SMTC session(s) after voice: ${ids.join(', ')}`)
    },

    resumeAtQuit: (ids) => runAxDetached('audiovol', 'smtc-resume', ...ids),
  }
}
