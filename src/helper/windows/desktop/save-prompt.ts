import { centreOf } from '../../../shared/desktop/frame.ts'
import type { ElementActions, Elements } from '../../program/back.ts'
import { type Command, numbersOf, Refusal, shows } from '../../program/commands/command.ts'
import type { OpenWindows } from './open-windows.ts'

const CLOSE_MS = 1500

/** What the buttons of a question about unsaved changes say, in either form. */
const ANSWERS: Record<string, RegExp> = {
  save: /^(save|yes)\b/i,
  discard: /^(don.t save|no)\b/i,
  cancel: /^cancel\b/i,
}

interface SavePromptDeps {
  openWindows: Pick<OpenWindows, 'list'>
  elements: Pick<Elements, 'dump'>
  elementActions: ElementActions
}

/** Answers the question about unsaved changes that a window asks before it closes. */
export function createSavePromptCommand(deps: SavePromptDeps): Command {
  const { openWindows, elements, elementActions } = deps
  return async ({ args, signal }) => {
    const [id, pid] = numbersOf(args.slice(0, 2)) as [number, number]
    const answer = Object.hasOwn(ANSWERS, args[2] ?? '') ? ANSWERS[args[2]!]! : undefined
    if (!answer) throw new Refusal('usage')
    // The question is a dialog above the window, or a part of it.
    const own = openWindows.list().filter((window) => window.pid === pid)
    const places = own.slice(0, own.findIndex((window) => window.id === id) + 1)
    for (const { id: window } of places) {
      const rows = (await elements.dump({ window, focusedWindow: true }, signal)).elements
      const buttons = rows.filter(({ tag }) => tag === 'button')
      const isQuestion = Object.values(ANSWERS).every((each) => buttons.some(({ label }) => each.test(label)))
      if (!isQuestion) continue
      const button = buttons.find(({ label }) => answer.test(label))!
      await elementActions.act(centreOf(button), { kind: 'press' })
      const isGone = async () => !openWindows.list().some((each) => each.id === id)
      return { ok: true, closed: await shows(isGone, CLOSE_MS, signal) }
    }
    throw new Refusal('no-prompt')
  }
}
