/*
 * Runs a list of setup steps in order while a checklist shows their progress. Each step may need
 * the user's consent, and the values it yields are sorted into secrets and plain ones. After the
 * last step, secrets are written to the project's env file, while plain values and the names of
 * the written secrets go back to the agent as text. A summary closes the run. The current view is
 * shared by all functions here, so one instance handles one run at a time, and code that resumes
 * after a wait must allow for a view that has been cleared or replaced.
 */
import { type AgentSession, codingAgentName } from '../../../shared/coding/live-work.ts'
import {
  SETUP_CHOICES,
  type SetupRunRow,
  type SetupRunView,
  type SetupStep,
  type SetupStepRisk,
} from '../../../shared/coding/setup-steps.ts'
import { maskSecrets } from '../../../shared/redaction/scrub/shapes.ts'
import { track } from '../../telemetry/analytics/track.ts'
import type { EnvEntry, EnvWriteReply, EnvWriteRequest } from './env-file.ts'
import type { AgentFinalReply } from './final-reply.ts'
import { stepPhrase, stripEmDashes } from './phrases.ts'
import type { SetupQuestions } from './questions.ts'
import { setupReplyOf } from './replies.ts'
import { serviceKindOf } from './service-kind.ts'
import { foreignSite } from './service-site.ts'

const PAUSE_HOLD_MS = 60_000
const FINAL_HOLD_MS = 30_000
const SUMMARY_CHARS = 300
const WRITE_ROUNDS = 3
const PLAIN_VALUE = /^\S{1,200}$/

const RISK_WHY: Record<SetupStepRisk, string> = {
  none: '',
  payment: 'It can cost money.',
  deletes: 'It deletes something.',
  publishes: 'Others will see the result.',
  email: 'It sends email.',
  dns: 'It changes where your domain leads.',
  access: 'It gives somebody or something access.',
  unknown: 'I cannot tell what it changes.',
}

export interface StepContext {
  session: AgentSession
  onStatus(status: 'running' | 'needs_you', taskId: string): void
}

export interface StepResult {
  ok: boolean
  /**
   * Looked up by the name in the step's produces. An absent or empty value counts as not
   * collected.
   */
  values: Record<string, string>
}

export interface RunDeps {
  now(): number
  questions: SetupQuestions
  runStep(step: SetupStep, context: StepContext): Promise<StepResult>
  writeEnv(request: EnvWriteRequest): Promise<EnvWriteReply>
  /** Gives the agent what its steps have produced, and returns what the user is told of it. */
  handBack(session: AgentSession, text: string): Promise<string>
  showRun(view: SetupRunView | null): void
  ensureVisible(reason: string): Promise<{ visible: boolean }>
  /** Tells the user what no checklist shows. */
  report(line: string): void
}

/**
 * What one run gathers: secrets for the env file, plain values for the agent's message and missing
 * names for the summary. It is made anew for each run, so consent to a site doesn't carry over to
 * the next one.
 */
interface Collected {
  secrets: EnvEntry[]
  plain: EnvEntry[]
  missing: string[]
  /** The sites that the user has agreed to. */
  sites: Set<string>
}

/**
 * Whether the agent may get the value as text. The value comes from a web page and is typed to the agent as the user's
 * words, so one that could be a sentence goes into the file, as does one that looks like a secret.
 */
const isPlain = (name: string, value: string): boolean =>
  PLAIN_VALUE.test(value) && maskSecrets(`${name}=${value}`, '') === `${name}=${value}`

const namesOf = (entries: readonly EnvEntry[]) => entries.map(({ name }) => name).join(', ')

/** Does the setup steps one after another, and shows them as a checklist. */
export function createSetupRun(deps: RunDeps) {
  const { now, questions, showRun } = deps
  let view: SetupRunView | null = null
  let count = 0
  let clearTimer: NodeJS.Timeout | undefined

  // Sends a copy, so that later changes to the rows don't reach a view that was already handed
  // out.
  const push = () => showRun(structuredClone(view))
  const clear = () => {
    clearTimeout(clearTimer)
    view = null
    push()
  }

  function setRow(id: string, status: SetupRunRow['status'], taskId?: string): void {
    const row = view?.steps.find((step) => step.id === id)
    // Repeated reports of the same status and task are dropped here and cause no redraw. Reports
    // that come after the view was cleared are ignored too.
    if (!view || !row || (row.status === status && (!taskId || row.taskId === taskId))) return
    Object.assign(row, { status, ...(taskId && { taskId }) })
    view.done = view.steps.filter((step) => step.status === 'done').length
    push()
  }

  // Resolves to true only for a clear yes. Skipping, running out of time, dismissing and replying
  // about something else all count as no.
  async function confirm(text: string, yes: string, noLine?: string): Promise<boolean> {
    const choices = [yes, SETUP_CHOICES.skip]
    const { value } = await questions.question({ text, choices, holdMs: PAUSE_HOLD_MS }, (reply) => {
      const meant = setupReplyOf(reply, choices)
      if (meant === 'yes') return { value: true }
      // An unrecognised reply passes undefined on, which tells the questions module that the reply
      // was not meant for it.
      return meant && { value: false, line: noLine }
    })
    return value === true
  }

  async function mayRun(step: SetupStep, sites: Set<string>): Promise<boolean> {
    const site = foreignSite(step)
    const isNewSite = site !== '' && !sites.has(site)
    // A step runs without a question only if it has no risk and its site is the service's own or
    // already agreed to. Two riskless steps on the same foreign site therefore ask once, but a
    // risky step asks each time.
    if (step.risk === 'none' && !isNewSite) return true
    setRow(step.id, 'needs_you')
    const question = [
      `Next: ${stepPhrase(step, isNewSite ? 50 : 110)}.`,
      isNewSite ? `It opens ${site}, which may be somebody else's site.` : '',
      RISK_WHY[step.risk],
      'Go ahead?',
    ]
    const agreed = await confirm(question.filter(Boolean).join(' '), SETUP_CHOICES.go, 'Skipped that one.')
    if (agreed) sites.add(site)
    return agreed
  }

  async function runStep(session: AgentSession, step: SetupStep, collected: Collected): Promise<void> {
    const { id, risk, produces } = step
    const about = { service_kind: serviceKindOf(step.service), risk }
    if (!(await mayRun(step, collected.sites))) {
      setRow(id, 'skipped')
      track('setup_step_failed', { ...about, reason: 'skipped' })
      return
    }
    setRow(id, 'running')
    const context: StepContext = { session, onStatus: (status, taskId) => setRow(id, status, taskId) }
    // A rejected step counts as failed, so the steps after it still run.
    const { ok, values } = await deps
      .runStep(step, context)
      .catch(() => ({ ok: false, values: {} }) as StepResult)
    setRow(id, ok ? 'done' : 'failed')
    if (ok) track('setup_step_done', about)
    else track('setup_step_failed', { ...about, reason: 'task' })
    if (!produces) return
    // A value is kept even when the step failed. A skipped step has returned above, so its name
    // isn't listed as missing.
    const value = values[produces.name]
    if (value) {
      // The step's own secret flag can only add caution. A value marked as not secret still goes
      // to the file if it contains a space, is longer than 200 characters or is changed by
      // masking.
      const isSecret = produces.secret || !isPlain(produces.name, value)
      collected[isSecret ? 'secrets' : 'plain'].push({ name: produces.name, value })
    } else {
      collected.missing.push(produces.name)
      // A failed step was already tracked above with the reason 'task', so only a finished one is
      // tracked here.
      if (ok) track('setup_step_failed', { ...about, reason: 'no_value' })
    }
  }

  /** Asks before it replaces a value, and before it writes where git would take the file up. */
  async function writeSecrets(projectDir: string, entries: readonly EnvEntry[]) {
    // The same request is sent in each round and gathers the user's consents, so an earlier yes
    // isn't asked for again.
    const request: EnvWriteRequest = { projectDir, entries }
    // Three rounds leave room for both kinds of consent: the first write may ask about replacing,
    // the second about an uncovered file, and the third can then write.
    for (let round = 0; round < WRITE_ROUNDS; round++) {
      const reply = await deps.writeEnv(request)
      if (reply.ok)
        return {
          names: [...reply.added, ...reply.replaced, ...reply.unchanged],
          file: reply.file,
          problem: '',
        }
      if ('refused' in reply) {
        const { refused, file = '.env' } = reply
        // The message names the entries but not their values, since it ends up in the summary.
        const problem =
          refused === 'tracked'
            ? `${file} is tracked by git, so I did not write ${namesOf(entries)} there`
            : `I could not write ${namesOf(entries)} to the project's .env`
        return { names: [], file, problem }
      }
      const { kind, names, file } = reply.needsConfirm
      const isMany = names.length > 1
      const text = {
        replace: `${names.join(', ')} ${isMany ? 'are' : 'is'} already in ${file}. Replace ${isMany ? 'them' : 'it'}?`,
        unignored: `This project's .gitignore does not cover ${file}. Add ${names.join(', ')} to it anyway?`,
        'no-repository': `This project is not a git repo. Add ${names.join(', ')} to ${file}?`,
      }[kind]
      if (!(await confirm(text, kind === 'replace' ? SETUP_CHOICES.replace : SETUP_CHOICES.add)))
        return { names: [], file, problem: `I left ${file} alone` }
      // Consent to replace covers just the names that the question listed.
      if (kind === 'replace') request.confirmReplace = names
      else request.confirmUnignored = true
    }
    return { names: [], file: '.env', problem: 'I left .env alone' }
  }

  async function finish(line: string): Promise<void> {
    if (!view) return deps.report(line)
    // Kept to notice, after the wait and again when the timer fires, that the view has been
    // cleared or belongs to a newer run, which must not be taken down.
    const ended = view
    ended.summary = line
    push()
    const { visible } = await deps.ensureVisible('setup-steps report').catch(() => ({ visible: false }))
    if (!visible) deps.report(line)
    if (view !== ended) return
    clearTimer = setTimeout(() => view === ended && clear(), FINAL_HOLD_MS).unref()
  }

  async function runAll(
    session: AgentSession,
    reply: AgentFinalReply,
    steps: readonly SetupStep[],
    signal: AbortSignal,
  ) {
    const collected: Collected = { secrets: [], plain: [], missing: [], sites: new Set() }
    for (const step of steps) {
      await runStep(session, step, collected)
      // Checked between steps, so an abort lets the current step settle first. The throw leads to
      // run, which clears the checklist and ends quietly.
      signal.throwIfAborted()
    }
    const { secrets, plain, missing } = collected
    const notes: string[] = []
    const lines = plain.map(({ name, value }) => `${name}=${value}`)
    if (secrets.length > 0) {
      const { names, file, problem } = await writeSecrets(reply.cwd || session.projectPath, secrets)
      signal.throwIfAborted()
      if (names.length > 0) {
        notes.push(`added ${names.join(', ')} to ${file}`)
        lines.push(`Added to ${file}: ${names.join(', ')} (values not shown).`)
      }
      if (problem) notes.push(problem)
    }
    // The agent hears nothing when the run yielded no values. Skipped steps and missing values
    // appear only in the user's summary.
    if (lines.length > 0) {
      const text = ['Jarn finished the setup steps you listed.', ...lines].join('\n')
      const note = await deps.handBack(session, text)
      signal.throwIfAborted()
      if (note) notes.push(note)
    }
    if (missing.length > 0) notes.push(`I could not collect ${missing.join(', ')}`)
    const done = view?.done ?? 0
    const summary = `Done ${done} of ${steps.length} setup step${steps.length === 1 ? '' : 's'}${notes.length > 0 ? `: ${notes.join('; ')}` : ''}.`
    await finish(stripEmDashes(summary).slice(0, SUMMARY_CHARS))
  }

  return {
    view: () => structuredClone(view),
    clear,

    /** The signal ends it before its next step, when the account changes. */
    async run(
      session: AgentSession,
      reply: AgentFinalReply,
      steps: readonly SetupStep[],
      signal: AbortSignal,
    ): Promise<void> {
      clearTimeout(clearTimer)
      view = {
        id: `run${++count}-${now().toString(36)}`,
        title: `Setup steps from ${codingAgentName(session)}`,
        steps: steps.map((step) => ({
          id: step.id,
          label: stripEmDashes(stepPhrase(step, 60)),
          status: 'queued',
        })),
        done: 0,
        total: steps.length,
      }
      push()
      // Not awaited, so the steps start even if the checklist can't be brought up.
      void deps.ensureVisible('setup-steps run').catch(() => {})
      try {
        await runAll(session, reply, steps, signal)
      } catch (error) {
        clear()
        // After an abort any error is swallowed, because the run was meant to end. Other errors
        // reach the caller once the checklist is gone.
        if (!signal.aborted) throw error
      }
    },
  }
}
