/*
 * Wraps what `texts` reads in replies; a failed read rejects, and is left to whoever runs the
 * command.
 */
import type { Texts } from '../back.ts'
import { type Commands, numbersOf } from './command.ts'

export const createTextCommands = (texts: Texts): Commands => ({
  selection: async () => ({ ok: true, text: await texts.selected() }),
  async terminaltext({ args }) {
    const [pid] = numbersOf(args.slice(0, 1))
    return { ok: true, ...(await texts.terminal(pid!)) }
  },
})
