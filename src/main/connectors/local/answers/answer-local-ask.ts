import { type LocalAsk, readLocalAsk } from '../../../../shared/asks/local-sources/local-ask.ts'
import type { ConnectorAskRequest, ConnectorAskResult } from '../../../../shared/connectors/asks.ts'
import type { LocalAccessSource } from '../../../../shared/connectors/local-access.ts'
import type { FindFiles } from '../../files/find-files.ts'
import {
  type AccessStateDeps,
  localAccessButton,
  localAccessLine,
  localAccessState,
} from '../access/access-state.ts'
import type { Reminder } from '../calendar/read-reminders.ts'
import { helperErrorText } from '../error-text.ts'
import { type LocalAnswer, SourceFailed, type SourceReads, sourceReads } from './answer.ts'
import { answerFromCalendar } from './calendar-answer.ts'
import { answerFromContacts } from './contact-answer.ts'
import { answerFromFiles } from './file-answer.ts'
import { answerFromNotes } from './note-answer.ts'
import { answerFromReminders } from './reminder-answer.ts'

export interface LocalAnswersDeps extends AccessStateDeps {
  findFiles: FindFiles
  home: string
  /** The reminders that Jarn keeps itself. */
  ownReminders(): readonly Reminder[]
  /** The names and icons of the catalog. */
  entry(service: string): { name: string; icon: string } | undefined
}

const PARKS: Record<string, LocalAccessSource> = {
  calendar_off: 'calendar',
  reminders_off: 'reminders',
  contacts_off: 'contacts',
}

/** The catalog entry that a source belongs to. */
const serviceOf = ({ source }: LocalAsk) => (source === 'reminders' ? 'calendar' : source)

/** Memory and the web may know the person too, so contacts that can't be read count as not knowing them. */
const isAboutAnybody = (ask: LocalAsk) => ask.source === 'contacts' && !ask.namesContacts

/**
 * Answers an ask from the Mac's own sources with one read and without a model. Returns undefined for any other ask, and
 * when the user first has to connect the source, as after they have turned it off.
 */
export function createLocalAnswers(deps: LocalAnswersDeps) {
  const { helper, findFiles, home, ownReminders, entry } = deps

  function answer(reads: SourceReads, ask: LocalAsk): Promise<LocalAnswer | undefined> {
    switch (ask.source) {
      case 'calendar':
        return answerFromCalendar(reads, ask)
      case 'reminders':
        return answerFromReminders(reads, ask, ownReminders())
      case 'contacts':
        return answerFromContacts(reads, ask)
      case 'notes':
        return answerFromNotes(reads, ask)
      case 'files':
        return answerFromFiles(findFiles, ask, { now: reads.now, home })
    }
  }

  /** Says what is missing. An access that the user can give at once keeps the ask waiting. */
  async function failed(
    { reply, tool }: SourceFailed,
    ask: LocalAsk,
  ): Promise<LocalAnswer | 'not_connected' | undefined> {
    if (isAboutAnybody(ask)) return undefined
    const source = PARKS[reply.error]
    if (!source) {
      const access = reply.error === 'access_off' ? await helper('access', {}) : reply
      const isUndecided = access.ok && access[tool.split('_', 1)[0]!] === 'not-determined'
      return isUndecided ? 'not_connected' : { text: helperErrorText(reply, tool) }
    }
    const state = await localAccessState(deps, source)
    return {
      text: localAccessLine(source, state),
      access: { source, button: localAccessButton(source, state) },
    }
  }

  return async (
    { ask }: ConnectorAskRequest,
    signal: AbortSignal,
    isTurnedOff = false,
  ): Promise<ConnectorAskResult | undefined> => {
    const startedAt = performance.now()
    const now = Date.now()
    const plan = readLocalAsk(ask, now)
    if (!plan || (isTurnedOff && !isAboutAnybody(plan))) return undefined
    const calls: { tool: string; ok: boolean; ms: number }[] = []
    const timed: LocalAnswersDeps['helper'] = async (op, ...input) => {
      const calledAt = performance.now()
      const reply = await helper(op, ...input)
      calls.push({ tool: op, ok: reply.ok, ms: Math.round(performance.now() - calledAt) })
      return reply
    }
    const found = isTurnedOff
      ? undefined
      : await answer(sourceReads(timed, now, signal), plan).catch((error) => {
          if (error instanceof SourceFailed) return failed(error, plan)
          throw error
        })
    const ms = Math.round(performance.now() - startedAt)
    if (plan.source === 'files') calls.push({ tool: 'files_find', ok: found !== undefined, ms })
    console.log(`[jarn-connectors] ask → ${plan.source} ${found ? 'answered' : 'not known there'} in ${ms}ms`)
    if (found === 'not_connected') return undefined
    if (!found) return { outcome: 'fallback', reason: 'not_found', detail: `Not in ${plan.source}.`, ms }
    const { text, say, ...local } = found
    const { name = '', icon = '' } = entry(serviceOf(plan)) ?? {}
    return {
      outcome: 'answered',
      text,
      writeProposed: false,
      toolCalls: calls.length,
      costUsd: 0,
      ms,
      local: { ...local, ...(say && { say }) },
      ...(!local.access && {
        source: {
          service: name,
          icon,
          links: [],
          tools: calls.map((call) => ({ ...call, kind: 'read' as const })),
        },
      }),
    }
  }
}
