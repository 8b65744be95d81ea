import { APP_ALIASES } from '../../../../shared/asks/mentions/apps.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { AppCloser, CloseMode, SaveChoice } from '../../../desktop/chores/close-app.ts'
import type { ToolReceipt } from '../../loop/tool-contract.ts'
import { compactKey, namesSameApp, withoutAppSuffix } from '../../names/similarity.ts'
import { SAVE_LABELS, saveChoiceOf } from './save-reply.ts'

const ASKS_KEPT = 10

export interface ClosingApp {
  app: string
  mode: CloseMode
}

export type AppClosing = ReturnType<typeof createAppClosing>

/** Finds the running app that a name means. Closing another one could lose work, so a loose match must be the only one. */
export function runningAppOf(name: string, running: readonly string[]): string {
  const wanted = withoutAppSuffix(name)
  const alias = wanted.toLowerCase()
  const names = [wanted, Object.hasOwn(APP_ALIASES, alias) ? APP_ALIASES[alias]! : wanted].map(compactKey)
  const exact = running.find((app) => names.includes(compactKey(app)))
  const similar = running.filter((app) => namesSameApp(app, wanted))
  return exact ?? (similar.length === 1 ? similar[0]! : wanted)
}

/** `out` is what the user reads, too. */
const settled = (app: string, out: string): ToolReceipt => ({
  ok: true,
  out,
  data: { app, task_state: 'closed', report: `${out}.` },
})

/** Closes apps, and leads an app's question about unsaved changes to the user, whose answer comes with their next ask. */
export function createAppClosing({ closeApp, asksToSave, answerSavePrompt }: AppCloser) {
  /** The apps that asked about unsaved changes, by the ask that closed them. */
  const asking = new Map<string, ClosingApp[]>()
  /** The user's answers that are still to be given, by the ask that brought them. Each counts for one question. */
  const answers = new Map<string, Map<string, SaveChoice>>()

  function askUser(askId: string, closing: ClosingApp): ToolReceipt {
    setNewest(asking, askId, [...(asking.get(askId) ?? []), closing], ASKS_KEPT)
    return {
      ok: false,
      error: 'needs_user',
      out: `${closing.app} is still open, because it has unsaved changes`,
      data: { question: `${closing.app} has unsaved changes. Save them?`, choices: SAVE_LABELS },
    }
  }

  async function close(
    askId: string,
    { app, mode }: ClosingApp,
    whenGone = `${app} isn't open`,
  ): Promise<ToolReceipt> {
    const { outcome, error = outcome } = await closeApp(app, mode)
    switch (outcome) {
      case 'quit':
        return settled(app, `Quit ${app}`)
      case 'closed':
        return settled(app, mode === 'quit' ? `Closed all windows of ${app}` : `Closed the window of ${app}`)
      case 'not-running':
        return settled(app, whenGone)
      case 'no-window':
        return settled(app, `${app} has no open window`)
      case 'needs-you':
        if (await asksToSave(app)) return askUser(askId, { app, mode })
        return {
          ok: false,
          error: 'still_open',
          out: `${app} is in front and still open: it asks something else than whether to save, or takes long to end. Look at it, or tell the user`,
        }
      case 'refused':
        return { ok: false, error: 'not_allowed', out: 'Jarn is quit from its own menu; tell the user' }
      case 'error':
        return { ok: false, error: 'not_closed', out: `could not close ${app}: ${error}` }
    }
  }

  return {
    /** Whether the user's words in this ask already said what becomes of the app's changes. */
    isAnswered: (askId: string, app: string): boolean => answers.get(askId)?.has(app) === true,

    /** Takes the ask's words as the answer to the questions of the ask before it. Returns the apps to close again. */
    takeReply(ask: { ask_id: string; follows?: string; said: string }): readonly ClosingApp[] {
      const closings = asking.get(ask.follows ?? '') ?? []
      const choice = closings.length > 0 ? saveChoiceOf(ask.said) : undefined
      if (!choice) return []
      asking.delete(ask.follows!)
      // Only the first app's question was shown. A cancelled closing closes none of them.
      const answered = choice === 'cancel' ? closings : closings.slice(0, 1)
      setNewest(answers, ask.ask_id, new Map(answered.map(({ app }) => [app, choice])), ASKS_KEPT)
      return closings
    },

    async close(askId: string, closing: ClosingApp): Promise<ToolReceipt> {
      const { app, mode } = closing
      const choice = answers.get(askId)?.get(app)
      if (!choice) return close(askId, closing)
      answers.get(askId)!.delete(app)
      const { outcome, closed, error } = await answerSavePrompt(app, choice)
      // The user may have answered in the app meanwhile.
      if (outcome === 'no-prompt' && choice !== 'cancel') return close(askId, closing)
      if (outcome === 'error')
        return {
          ok: false,
          error: 'not_closed',
          out: `could not answer ${app}: ${error ?? 'no such button'}`,
        }
      if (choice === 'cancel') return settled(app, `${app} stays open`)
      if (!closed)
        return {
          ok: false,
          error: 'still_open',
          out: `${app} got the answer and is still open. It may want a name or a place for the file. Look at it, or tell the user`,
        }
      // An app with more documents asks about the next one.
      if (mode === 'quit') return close(askId, closing, `Quit ${app}`)
      return settled(app, `Closed the window of ${app}`)
    },
  }
}
