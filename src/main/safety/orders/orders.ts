import { ellipsize } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import type { Outflow } from '../outflow/outflow.ts'
import { type Act, type ActPlace, isInstructions, isOrderedAct } from './ordered-act.ts'

const SHOWN_MAX = 300

const quoteOf = (text = '') => (text.trim() ? ` "${ellipsize(oneLine(text), SHOWN_MAX)}"` : '')

function questionOf(act: Act): string {
  switch (act.does) {
    case 'create':
      return `Write ${act.at.shown}?${isInstructions(act.at) ? quoteOf(act.text) : ''}`
    case 'edit':
      return `Write this into ${act.at.shown}?${quoteOf(act.text)}`
    case 'move':
      return `Move ${act.at.shown} to ${act.to.shown}?`
    case 'build':
      return `Run the build of ${act.at.shown}?`
    case 'command':
      return `Run this in ${act.at.shown}?${quoteOf(act.line)}`
    case 'close':
      return `Close ${act.app}?`
    case 'delegate':
      return `Let ${act.agent} do this in ${act.at.shown}?${quoteOf(act.text)}`
    case 'work':
      return `Start this background work in ${act.at.shown}?${quoteOf(act.text)}`
    case 'plan':
      return `Set this for later?${quoteOf(act.text)}`
  }
}

const folderOf = ({ path }: ActPlace) => path.replace(/[\\/][^\\/]*$/, '')

/** A no covers all such acts in the same place. */
function refusalKeyOf(act: Act): string {
  if (act.does === 'plan' || act.does === 'close') return act.does
  return act.does === 'build' || act.does === 'command' || act.does === 'delegate' || act.does === 'work'
    ? `${act.does === 'build' ? 'command' : act.does} ${act.at.path}`
    : `change ${folderOf(act.at)}`
}

function writtenBy(act: Act): string[] {
  if (act.does === 'move') return [act.at.path, act.to.path]
  return act.does === 'create' || act.does === 'edit' ? [act.at.path] : []
}

export type Orders = ReturnType<typeof createOrders>

/**
 * Tells whether the user wanted an act of one ask. Once the ask has read text that somebody else may have written, the
 * model may act on that text's order, so an act that the user's own words don't cover gets one question.
 */
export function createOrders({ said, hasReadOutside }: Pick<Outflow, 'said' | 'hasReadOutside'>) {
  const allowed = new Set<string>()
  const refused = new Set<string>()

  return {
    /** Returns null when the act may be done, and otherwise what to ask. */
    check(act: Act, openFolders: readonly string[]): { question: string; isRefused: boolean } | null {
      if (!hasReadOutside()) return null
      const question = questionOf(act)
      const isCovered =
        allowed.has(question) || (act.does !== 'move' && writtenBy(act).some((path) => allowed.has(path)))
      const words = said.map(({ text }) => text)
      if (isCovered || isOrderedAct(act, words, openFolders)) return null
      return { question, isRefused: refused.has(refusalKeyOf(act)) }
    },

    /** The user said yes to the act's question. */
    allow(act: Act): void {
      allowed.add(questionOf(act))
      // Instructions are shown with their text, which the yes was for.
      if (!('at' in act) || isInstructions(act.at)) return
      for (const path of writtenBy(act)) allowed.add(path)
    },

    refuse(act: Act): void {
      refused.add(refusalKeyOf(act))
    },
  }
}
