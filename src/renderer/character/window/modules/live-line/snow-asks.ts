/*
 * Answers asks to start or stop snowfall on the overlay without handing them to the loop. An ask
 * is tried as a start first and then as a stop; a match switches the snow and, if no task is
 * running, is shown, spoken and recorded as a finished answer. One flag, `snowActive`, holds
 * whether snow is falling and is shared by the asks, the idle stop and the listener for overlay
 * events.
 */
import { withoutWaiting } from '../../../../shared/bridge/without-waiting.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import { IDLE } from '../../../task/guide-state.ts'
import { NO_ANSWER, NO_TASK } from '../../../task/island/patches.ts'

const TITLES = { snow: 'Winter Snow', christmas: 'Merry Christmas', holidays: 'Happy Holidays' } as const

interface SnowAsksDeps {
  controller: GuideController
  matchWinterSnowAsk(ask: string): { kind: keyof typeof TITLES; reply: string } | null
  matchWinterSnowStopAsk(ask: string, options: { snowActive: boolean }): { reply: string } | null
  overlaySnow(request: { action: 'start' | 'stop'; active: boolean }): unknown
  onSnow(callback: (event: { action: 'start' | 'stop' }) => void): () => void
}

/** Starts and stops the overlay's snowfall. While a task runs it does so without a word. */
export function mountSnowAsks(deps: SnowAsksDeps) {
  const { task, island, speaker, sessions, questions, session } = deps.controller
  let snowActive = false

  function setSnow(active: boolean): void {
    snowActive = active
    withoutWaiting(() => deps.overlaySnow({ action: active ? 'start' : 'stop', active }))
  }

  function answer(ask: string, source: string, reply: { line: string; title: string; action: string }): void {
    if (task.active) return
    questions.drop()
    session.clearFinishTimer()
    task.begin(ask, source)
    // The reply is already known, so the task that was just begun is marked as not running before
    // its route and state are set.
    task.active = false
    task.setRoute('loop:answer')
    task.setState(IDLE)
    sessions.ensureTaskSession()
    island.islandUpdate({ ...NO_TASK, ...NO_ANSWER, answer: reply.line, answerTitle: reply.title })
    island.islandShow()
    speaker.voiceLoopLine(reply.line)
    sessions.sessionRecordTurn(reply.line, true, {
      actions: [{ tool: 'guide', label: reply.action, state: 'verified' }],
    })
  }

  return {
    /** Returns true when the ask was about the snow. */
    tryHandleWinterSnow(raw: string, source = 'voice'): boolean {
      const ask = raw.trim()
      const start = deps.matchWinterSnowAsk(ask)
      if (start) {
        setSnow(true)
        answer(ask, source, { line: start.reply, title: TITLES[start.kind], action: 'Snowfall overlay' })
        return true
      }
      // During a task, a bare "stop" is meant for the task.
      const stop = deps.matchWinterSnowStopAsk(ask, { snowActive: snowActive && !task.active })
      if (!stop) return false
      // Read before `setSnow` clears the flag. A stop ask that matches while no snow falls gets
      // "already off", and the stop request still goes to the overlay.
      const line = snowActive ? stop.reply : 'Snow is already off.'
      setSnow(false)
      answer(ask, source, { line, title: TITLES.snow, action: 'Snowfall overlay stopped' })
      return true
    },
    stopSnowIfIdle(): void {
      if (snowActive && !task.active) setSnow(false)
    },
    release: deps.onSnow(({ action }) => {
      // The flag follows a stop that comes from elsewhere, so a later `stopSnowIfIdle` sends no
      // second one.
      if (action === 'stop') snowActive = false
    }),
  }
}
