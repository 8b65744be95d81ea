/*
 * Checks what the user hears when the service is slow to send the first piece of a plan, by
 * running a whole ask on the fake clock.
 */
import { expect, it } from 'vitest'
import { LINES } from '../../../../../shared/loop/wording/lines.ts'
import { pause } from '../../../../../shared/util/pause.ts'
import type { Planner } from '../../planner/records.ts'
import { answerPlan, fakeClockForTests, startScriptedAsk } from '../loop.testing.ts'
import { SERVICE_SILENT_MS } from './plan-once.ts'

fakeClockForTests()

/**
 * The "step: " in front is the kind of the spoken line, as finish writes it.
 */
const [silent, answers] = [`step: ${LINES.service_silent}`, `step: ${LINES.service_answers}`]

it.each([
  ['late', SERVICE_SILENT_MS + 5000, false, [silent, answers]],
  ['soon', SERVICE_SILENT_MS - 5000, false, []],
  ['late, while the computer is offline', SERVICE_SILENT_MS + 5000, true, []],
])('when the service begins to answer %s, the user hears why', async (_name, ms, isOffline, lines) => {
  const planner: Planner = async ({ onPiece }) => {
    await pause(ms)
    onPiece?.()
    // This wait is longer than the silence limit, so a timer that the first piece failed to clear
    // would add a line.
    await pause(2 * SERVICE_SILENT_MS)
    return { ok: true, plan: answerPlan('Lima.'), ms }
  }
  const ask = startScriptedAsk([planner], {
    isOffline: async () => isOffline,
    request: { said: 'What is the capital of Peru?' },
  })
  expect((await ask.finish()).lines).toEqual(lines)
})
