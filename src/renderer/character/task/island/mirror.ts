import { askUserWords, shownTaskTitle } from '../../../../shared/asks/display-title.ts'
import { scanKnownAlias } from '../../../../shared/asks/mentions/apps.ts'
import type { ToolHint } from '../../../../shared/island/records.ts'
import type { IslandState } from '../../../../shared/island/state.ts'
import { toSpokenText } from '../../../../shared/speech/audio-tags.ts'
import { clipAtSentence } from '../../../../shared/speech/spoken-budget.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { CurrentTask } from '../current-task.ts'
import type { ControllerBridge } from '../neighbours.ts'
import { freshAskIsland } from './patches.ts'
import { intentAppFor, sameToolHint } from './tool-hints.ts'

const INTENT_LINE_MAX = 140
const NOTICE_MS = 8000
const OWN_WINDOW_RE = /^(?:jarn|electron)\b/i

/** Everything that the controller shows on the island goes through here, so that a stop can silence it. */
export class IslandMirror {
  readonly #task: CurrentTask
  readonly #jarn: Pick<ControllerBridge, 'islandShow' | 'islandUpdate'>
  #targets: ToolHint[] = []
  #touched: ToolHint[] = []
  #intentLine: { text: string; explicit: boolean; app: ToolHint | null } | null = null
  #noticeTimer: ReturnType<typeof setTimeout> | undefined

  constructor(task: CurrentTask, jarn: Pick<ControllerBridge, 'islandShow' | 'islandUpdate'>) {
    this.#task = task
    this.#jarn = jarn
  }

  islandShow(): void {
    if (!this.#task.stoppedReceipt) withoutWaiting(() => this.#jarn.islandShow())
  }

  islandUpdate(patch: IslandState): void {
    const { stoppedReceipt, loopAskId, source, getState } = this.#task
    if (stoppedReceipt) return
    const full = { ...patch }
    if (!patch.askId && loopAskId && (patch.active || getState().active)) full.askId = loopAskId
    if (patch.task) {
      full.task = shownTaskTitle(patch.task)
      if (patch.transcript === patch.task) full.transcript = askUserWords(patch.task) || patch.task
    }
    const answer = patch.answer?.trim()
    if (answer && !('answerVia' in patch)) full.answerVia = { answer, source }
    withoutWaiting(() => this.#jarn.islandUpdate(full))
  }

  /** Adds a line to whatever the open island shows, for a few seconds. */
  showNotice(line: string): void {
    const show = (voiceNotice: string) => withoutWaiting(() => this.#jarn.islandUpdate({ voiceNotice }))
    show(line)
    clearTimeout(this.#noticeTimer)
    this.#noticeTimer = setTimeout(show, NOTICE_MS, '')
  }

  /** Shows the current task as just begun, with the app that its ask names as its first target. */
  showNewTask(): void {
    const name = scanKnownAlias(this.#task.userAsk)?.app
    this.#targets = name ? [{ kind: 'app', name }] : []
    this.#touched = []
    this.#intentLine = null
    this.islandUpdate(freshAskIsland(this.#task.shownAsk))
    this.islandShow()
  }

  /** Shows what Jarn is doing. Without `appHint` the app is looked up among the task's targets; null shows none. */
  narrate(text: string, appHint?: ToolHint | null): void {
    if (this.#task.stoppedReceipt) return
    const line = clipAtSentence(toSpokenText(text), INTENT_LINE_MAX)
    if (appHint) this.noteTaskTarget(appHint, false)
    const explicit = appHint !== undefined
    const app = explicit ? appHint : intentAppFor(line, this.#targets)
    this.#intentLine = { text: line, explicit, app }
    if (app) this.#noteTouched(app)
    this.islandUpdate({
      transcript: line,
      intent: line,
      transcriptBy: 'jarn',
      intentApp: app,
      thinking: false,
      speaking: false,
    })
  }

  /** With `relight`, a line that was shown before its app was known gets the app's icon now. */
  noteTaskTarget(hint: ToolHint, relight = true): void {
    if (hint.kind === 'app' ? !hint.name || OWN_WINDOW_RE.test(hint.name) : !hint.host) return
    if (!this.#targets.some((target) => sameToolHint(target, hint))) this.#targets.push(hint)

    const line = this.#intentLine
    if (!relight || this.#task.stoppedReceipt || !line?.text || line.explicit || line.app) return
    line.app = intentAppFor(line.text, this.#targets)
    if (!line.app) return
    this.#noteTouched(line.app)
    this.islandUpdate({ intentApp: line.app })
  }

  touchedApps(): string[] {
    return this.#touched.flatMap((hint) => (hint.kind === 'app' ? [hint.name] : []))
  }

  #noteTouched(app: ToolHint): void {
    if (!this.#touched.some((known) => sameToolHint(known, app))) this.#touched.push(app)
  }
}
