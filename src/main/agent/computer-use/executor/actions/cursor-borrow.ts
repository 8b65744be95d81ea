import type { Point } from '../../../../../platform/screen.ts'
import type { ExecActionResult } from '../../../../../shared/ipc/computer-acts.ts'
import {
  CURSOR_BORROW_LINE,
  CursorBorrow,
  restoreRealCursor,
  USER_ACTIVE_ERROR,
  waitForUserQuiet,
} from '../../../../desktop/pointer/real-cursor.ts'
import type { Checks } from '../checks.ts'
import type { Desktop } from '../deps.ts'
import { ABORTED, type Act } from './bracket.ts'

export type CursorBorrows = ReturnType<typeof createCursorBorrows>

/** The use of the user's own cursor, for actions that no other route can deliver. */
export function createCursorBorrows({ platform, input, overlay, say }: Desktop, { run }: Checks) {
  const episode = new CursorBorrow()

  /** Null when the cursor may be taken. The user may have changed the front while this waited. */
  async function cursorRefusal(act: Act): Promise<ExecActionResult | null> {
    if (!run.userActive()) return null
    const isQuiet = await waitForUserQuiet({
      userActive: run.userActive,
      sleep: input.sleep,
      signal: act.signal,
    })
    return isQuiet ? act.recheck() : { ok: false, error: USER_ACTIVE_ERROR, route: 'cursor' }
  }

  /** Tells the user, and moves the cursor slowly enough for them to follow it. */
  async function openEpisode(act: Act, point: Point, reason: string): Promise<ExecActionResult | null> {
    console.log(`[jarn-pointer] borrowing the real cursor (${reason}); said: "${CURSOR_BORROW_LINE}"`)
    say(CURSOR_BORROW_LINE)
    const glide = await input.glideMouseTo(point)
    if (!glide.ok) console.log(`[jarn-pointer] glide skipped: ${glide.error ?? 'failed'}`)
    return (await cursorRefusal(act)) ?? act.recheck()
  }

  return {
    cursorRefusal,
    /** Call when an action was delivered without the cursor. The next borrow is then announced again. */
    release: () => episode.release(),

    /** Runs `work` once the user is quiet. The cursor goes back afterwards, unless the action is to leave it there. */
    async withRealCursor(
      act: Act,
      { point, reason, stays = false }: { point: Point; reason: string; stays?: boolean },
      work: () => Promise<ExecActionResult>,
    ): Promise<ExecActionResult> {
      overlay.pointer.point(point)
      const refusal = act.signal.aborted ? ABORTED : await cursorRefusal(act)
      if (refusal) return refusal
      const origin = platform.screen.pointer()
      const glides = episode.use()
      const result = (glides && (await openEpisode(act, point, reason))) || (await work())
      const { x, y } = platform.screen.pointer()
      const hasGlided = glides && (x !== origin.x || y !== origin.y)
      if ((result.ok ? !stays : hasGlided) && !act.signal.aborted)
        await restoreRealCursor(origin, { userActive: run.userActive, moveCursor: input.moveMouseTo })
      return result.ok ? { ...result, route: 'cursor' } : result
    },
  }
}
