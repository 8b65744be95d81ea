/*
 * Plays the closing line and flight, opens the panel of first tasks, and ends the setup with what
 * the user picks. The script and the panel meet in one promise: `choose` resolves it, and the
 * script awaits it before fading the stage and calling `complete`. The panel opens after the
 * context chips and permissions are in, because both shape the chips.
 */
import { useEffect, useRef, useState } from 'react'
import type { StarterChip } from '../../../../shared/setup/starter-tasks.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { canReadScreen, readPerms } from '../../../shared/permissions/permissions.ts'
import { NOTCH_SEAT } from '../../canvas/layout.ts'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import { buildPayoffChips } from './payoff-chips.ts'
import { endOptionsOf, type PayoffChoice, trackChoice } from './payoff-choice.ts'
import { PayoffPanel } from './payoff-panel.tsx'

const HANDOFF_LINE_CAP_MS = 12_000
const CONTEXT_WAIT_MS = 2500
const STAGE_FADE_MS = 600

/** The last scene: the user starts their first task, and setup ends. */
export function Payoff() {
  const { store, setInteractive, notch, art, fly, quiet, expectSpeech } = useStage()
  const [contextChips, setContextChips] = useState<StarterChip[]>([])
  const [readsScreen, setReadsScreen] = useState(true)
  const [isOpen, setIsOpen] = useState(false)
  // Made in a state initializer so that later renders share the promise the script awaits.
  const [choice] = useState(() => Promise.withResolvers<PayoffChoice>())
  const isChosen = useRef(false)

  function choose(made: PayoffChoice): void {
    // The first choice wins. A ref changes at once, so a click and an utterance in the same moment
    // cannot both be tracked.
    if (isChosen.current) return
    isChosen.current = true
    trackChoice(made)
    quiet()
    notch('clear')
    choice.resolve(made)
  }

  useScript(async ({ say, sleep, until }) => {
    setInteractive(false)
    const closing = say('h1-home', { notch: true })
    // Started before the flight so that its wait overlaps the 600 ms of pauses. With no answer
    // after 2500 ms, the list is empty.
    const reading = settledWithin(window.jarnSetup.starterContext, CONTEXT_WAIT_MS, [])
    await sleep(350)
    art('flyingloop')
    await sleep(250)
    fly(NOTCH_SEAT)
    setContextChips(await until(reading))
    const perms = await until(readPerms())
    // When the permissions cannot be read, the screen counts as readable.
    setReadsScreen(!perms || canReadScreen(perms))
    setInteractive(true)
    setIsOpen(true)
    await Promise.race([closing, sleep(HANDOFF_LINE_CAP_MS)])
    // A choice made while the line still plays is not lost, since the promise keeps it.
    const made = await until(choice.promise)
    setIsOpen(false)
    setInteractive(false)
    await sleep(300)
    store.set({ fading: true })
    await sleep(STAGE_FADE_MS)
    // A rejected call becomes null and so takes the same path as an answer that is not ok.
    const ended = await until(window.jarnSetup.complete(endOptionsOf(made)).catch(() => null))
    if (ended?.ok) return
    console.error('[jarn-stage] setup did not end; it is put off instead')
    withoutWaiting(() => window.jarnSetup.later())
  })
  useEffect(() => (isOpen ? expectSpeech() : undefined), [isOpen, expectSpeech])

  const chips = buildPayoffChips(contextChips, store.get().useCase, readsScreen)
  return isOpen && <PayoffPanel chips={chips} choose={choose} />
}
