/*
 * Turns what the user says about workspaces into calls on the bridge and answers through the host.
 * A fresh ask enters through tryWorkspaceCommand, which resolves the workspace meant and passes it
 * to run. When something is still unknown, a question is stored and the next reply comes in
 * through the handler for that kind of question. They share the single `question` variable, so
 * asking something new displaces what was pending. A handler returns true once it has dealt with
 * the text and false to leave it to others.
 */
import { choiceNamed } from '../../../shared/replies/choices.ts'
import { plainReply } from '../../../shared/replies/plain-reply.ts'
import { pause } from '../../../shared/util/pause.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { listWords } from '../../../shared/util/words.ts'
import type { AppKey, SavedWorkspace } from '../../../shared/workspaces/workspaces.ts'
import { listLine, notFoundLine, savedLine } from './answer-lines.ts'
import { RESTORE_STEP_MS } from './bounded.ts'
import type { CommandHost, WorkspacesBridge } from './command-host.ts'
import { openWorkspace } from './open-workspace.ts'
import { CALLED_RE, NAME_LEAD_RE, NO_ANSWER_RE, QUESTION_RE } from './patterns.ts'
import { PENDING_NAME_MS, readPendingName } from './pending-name.ts'
import {
  isNameOnly,
  MAX_WORKSPACE_CHOICES,
  pickWorkspace,
  resolveBareName,
  resolveExactName,
  resolveLooseWorkspace,
  resolveStrictWorkspace,
  type WorkspaceResolution,
} from './resolve-workspace.ts'
import {
  matchWorkspaceAsk,
  type WorkspaceIntent,
  type WorkspaceVerdict,
  workspaceIntentForVerdict,
} from './workspace-ask.ts'

const WINDOWS_LINE = 'Workspaces need a Mac for now, so I can neither save nor open one here.'

interface WorkspaceCommandsDeps {
  jarn: WorkspacesBridge
  /**
   * The clock and the delay can be replaced, and default to Date.now and pause. The delay is used
   * only by openWorkspace.
   */
  now?(): number
  sleep?(ms: number): Promise<unknown>
}

const NAME_QUESTION = 'What should I call it?'
const NOT_SAVED_LINE = 'Okay, I did not save anything.'
/**
 * These labels are both what the buttons show and what tryWorkspaceReplaceReply compares the
 * choice with, so a new wording has to be made here.
 */
const [REPLACE, KEEP] = ['Replace it', 'Keep it']
export const ANOTHER_NAME = 'Another name'
/**
 * Passed along with the question and again to plainReply, so that asking and reading the reply go
 * by the same verbs.
 */
const REPLACE_VERBS = ['replace', 'overwrite', 'update']

type Action = 'open' | 'delete'

/** What the user was asked last and has not answered yet. */
type Question =
  | {
      kind: 'name'
      /**
       * Age is measured from here. Asking again or renewQuestion moves it forward.
       */
      askedAt: number
      /**
       * Starts at 0 and grows by one each time the name is asked for again. readPendingName
       * receives it with the held question.
       */
      reasks: number
      /** Null for everything that is open. */
      apps: AppKey[] | null
      /** The names to show with the question. */
      members: string[]
    }
  | { kind: 'which'; askedAt: number; candidates: SavedWorkspace[]; action: Action }
  | {
      kind: 'replace'
      askedAt: number
      /**
       * The name as just given, which may differ in case from the saved one. performSave gets this
       * spelling.
       */
      name: string
      apps: AppKey[] | null
      /** What the reply means, if that is known already. */
      choice?: string
    }

/**
 * Outcome of the window picker: `all` becomes null apps, `cancelled` ends the save, and in
 * `chosen` the two arrays have the same order and length.
 */
type Picked = { kind: 'all' } | { kind: 'cancelled' } | { kind: 'chosen'; apps: AppKey[]; names: string[] }

/** Lists, saves, opens and deletes workspaces as the user asks for it. */
export function createWorkspaceCommands({ jarn, now = Date.now, sleep = pause }: WorkspaceCommandsDeps) {
  // Holds one question at most. A reply handler clears only its own kind, so a reply offered to
  // the wrong handler leaves the question in place.
  let question: Question | null = null

  // The empty array is the fallback result, so callers need no error path, but they cannot tell it
  // from a user who has saved nothing.
  const loadWorkspaces = () => settledWithin(jarn.workspacesList?.(), RESTORE_STEP_MS, [])

  // A question counts up to and including PENDING_NAME_MS after it was asked. An expired one stays
  // stored but is no longer held.
  const isHeld = (kind: Question['kind']) =>
    question?.kind === kind && now() - question.askedAt <= PENDING_NAME_MS

  // Stores the question before showing it. The return type is the literal true, so that callers
  // can return the call itself as "handled".
  function askWhichWorkspace(
    candidates: SavedWorkspace[],
    host: CommandHost,
    reason: string,
    action: Action,
  ): true {
    const names = candidates.slice(0, MAX_WORKSPACE_CHOICES).map(({ name }) => name)
    console.log(`[jarn-workspaces] ${reason}, asking which: ${names.join(' | ')}`)
    // Keeps the full candidate list although only the first MAX_WORKSPACE_CHOICES names are shown,
    // so a reply may also name one that was not on show.
    question = { kind: 'which', askedAt: now(), candidates, action }
    host.islandShow()
    const either = listWords(names, 'or')
    host.askQuestion({
      ...(action === 'delete'
        ? { question: 'Which workspace should I delete?', spoken: `Which one should I delete, ${either}?` }
        : { question: 'Which workspace?', spoken: `Which one, ${either}?` }),
      holdMs: PENDING_NAME_MS,
      choices: names,
    })
    return true
  }

  async function listWorkspacesAsk(host: CommandHost): Promise<true> {
    const saved = await loadWorkspaces()
    // A stale host gets no answer, yet the ask still counts as handled, so that no other handler
    // picks it up.
    if (host.stale()) return true
    const told =
      saved.length === 0
        ? 'No workspaces saved yet.'
        : saved.length === 1
          ? 'You have one workspace.'
          : `You have ${saved.length} workspaces.`
    host.voice(told)
    host.finish(listLine(saved), true)
    return true
  }

  // Falls back to `all` when the bridge has no picker, when the call fails or yields nothing, and
  // when the reply says that none is available. Only a cancelled or empty pick stops the save.
  async function runWindowPicker(host: CommandHost): Promise<Picked> {
    if (!jarn.workspacesPick) return { kind: 'all' }
    host.narrate('Click the windows you want in this workspace, then press Enter.')
    // The picker itself ends when nobody answers it.
    const reply = await jarn.workspacesPick().catch(() => null)
    if (!reply) return { kind: 'all' }
    if (!reply.available) {
      host.narrate('No window picker here, saving everything that is open…')
      return { kind: 'all' }
    }
    // Names are paired with apps by position before empty apps are filtered out, otherwise they
    // would shift. Apps "a", "", "b" with names "A", "X", "" give a as "A" and b as "b", since an
    // empty name falls back to the app.
    const picked = reply.apps
      .map((app, at) => ({ app, name: reply.names[at] || app }))
      .filter(({ app }) => app)
    if (reply.cancelled || picked.length === 0) return { kind: 'cancelled' }
    return { kind: 'chosen', apps: picked.map(({ app }) => app), names: picked.map(({ name }) => name) }
  }

  /** Asks first when a workspace has this name. */
  async function saveAs(name: string, host: CommandHost, apps: AppKey[] | null): Promise<true> {
    const saved = await loadWorkspaces()
    if (host.stale()) return true
    // Case is ignored, so "mobile app" meets a saved "Mobile App" and leads to the question
    // instead of a save.
    const before = saved.find((workspace) => workspace.name.toLowerCase() === name.toLowerCase())
    if (!before) return performSave(name, host, apps)
    question = { kind: 'replace', askedAt: now(), name, apps }
    // Shows the saved spelling, while the question holds the new one.
    const text = `Replace your ${before.name} workspace with what is open now?`
    host.askQuestion({
      question: text,
      spoken: text,
      holdMs: PENDING_NAME_MS,
      choices: [REPLACE, KEEP, ANOTHER_NAME],
      asked: { choices: [REPLACE, KEEP], verbs: REPLACE_VERBS },
    })
    return true
  }

  // Saves without asking, so callers must have settled beforehand that the name is free or may be
  // replaced.
  async function performSave(name: string, host: CommandHost, apps: AppKey[] | null): Promise<true> {
    host.narrate('Saving your workspace…')
    if (!jarn.workspacesSave) {
      host.finish('I cannot save workspaces in this build yet.', true)
      return true
    }
    // Null stands for everything open and is passed on as undefined. A rejected call becomes null
    // and ends in the same "could not save" line as a reply that is not ok.
    const reply = await jarn.workspacesSave(name, apps ?? undefined).catch(() => null)
    if (host.stale()) return true
    host.finish(
      reply?.ok ? savedLine(reply.workspace) : `I could not save "${name}" just now. Try again in a moment.`,
      true,
    )
    return true
  }

  const askName = (text: string, host: CommandHost, members: string[]) =>
    host.askQuestion({ question: text, spoken: '', holdMs: PENDING_NAME_MS, members })

  // Windows are picked before the name is settled. When no name was given, the pick has to travel
  // inside the pending question until the reply arrives.
  async function saveWorkspaceAsk(name: string, host: CommandHost): Promise<true> {
    const picked = await runWindowPicker(host)
    if (host.stale()) return true
    if (picked.kind === 'cancelled') {
      // Drops an older name question too, or the user's next remark could still be read as its
      // answer.
      clearWorkspaceNamePending()
      host.finish(NOT_SAVED_LINE, true)
      return true
    }
    const apps = picked.kind === 'chosen' ? picked.apps : null
    // An empty name means that the ask held none, so the code goes on to ask for it.
    if (name) return saveAs(name, host, apps)
    const members =
      picked.kind === 'chosen'
        ? picked.names
        : await settledWithin(jarn.workspacesPreview?.(), RESTORE_STEP_MS, [])
    // Checked a second time because the preview above may have been waited for.
    if (host.stale()) return true
    question = { kind: 'name', askedAt: now(), reasks: 0, apps, members }
    askName(NAME_QUESTION, host, members)
    return true
  }

  // Opens the target when tryWorkspaceCommand or a pick reply has found one. Otherwise it decides
  // by what is saved.
  async function openWorkspaceAsk(
    query: string,
    target: SavedWorkspace | null,
    host: CommandHost,
  ): Promise<true> {
    if (target) {
      await openWorkspace(target, host, { jarn, sleep })
      return true
    }
    const saved = await loadWorkspaces()
    if (host.stale()) return true
    const [first, ...others] = saved
    // With a query or nothing saved, the answer is that it was not found. Without a query, one
    // saved workspace is opened at once, and two or more lead to the question which one.
    if (query || !first) host.finish(notFoundLine(query, saved), true)
    else if (others.length === 0) await openWorkspace(first, host, { jarn, sleep })
    else return askWhichWorkspace(saved, host, 'an ask to open a workspace names none', 'open')
    return true
  }

  // Never guesses: without a target it only reports that nothing was found, even when a single
  // workspace is saved.
  async function deleteWorkspaceAsk(
    query: string,
    target: SavedWorkspace | null,
    host: CommandHost,
  ): Promise<true> {
    if (!target) {
      const saved = await loadWorkspaces()
      if (!host.stale()) host.finish(notFoundLine(query, saved), true)
      return true
    }
    // Null is the fallback here, which reads as not ok below and gives the "could not delete"
    // answers.
    const reply = await settledWithin(jarn.workspacesDelete?.(target.id), RESTORE_STEP_MS, null)
    if (host.stale()) return true
    host.voice(reply?.ok ? 'Deleted.' : 'I could not delete that.')
    host.finish(
      reply?.ok ? `Deleted "${target.name}".` : `I could not delete "${target.name}" just now.`,
      true,
    )
    return true
  }

  // The target matters to `open` and `delete` only. The other two kinds ignore it.
  function run(intent: WorkspaceIntent, target: SavedWorkspace | null, host: CommandHost): Promise<true> {
    switch (intent.kind) {
      case 'list':
        return listWorkspacesAsk(host)
      case 'save':
        return saveWorkspaceAsk(intent.name, host)
      case 'open':
        return openWorkspaceAsk(intent.query, target, host)
      case 'delete':
        return deleteWorkspaceAsk(intent.query, target, host)
    }
  }

  // Picks how generously a query is matched. An exact intent needs the name itself, an open that
  // is not strict may match loosely, and everything else goes through the strict search.
  function resolve(
    intent: WorkspaceIntent & { kind: Action },
    saved: readonly SavedWorkspace[],
  ): WorkspaceResolution {
    if (intent.exact) {
      // Identical spelling goes first, so that it wins over whatever resolveExactName would choose
      // among similar names.
      const named = saved.find(({ name }) => name === intent.query) ?? resolveExactName(intent.query, saved)
      return named ? { kind: 'hit', workspace: named } : { kind: 'miss' }
    }
    if (intent.kind === 'open' && !intent.strict) return resolveLooseWorkspace(intent.query, saved)
    const found = resolveStrictWorkspace(intent.query, saved)
    // "Mobile 2" is close enough to "Mobile 1" to open it, but not to delete it.
    const isOther =
      intent.kind === 'delete' && found.kind === 'hit' && !isNameOnly(intent.query, found.workspace.name)
    return isOther ? { kind: 'miss' } : found
  }

  // Leaves a `which` or `replace` question alone, so it can be called without knowing what is
  // pending.
  function clearWorkspaceNamePending(): void {
    if (question?.kind === 'name') question = null
  }

  return {
    /**
     * Handles a workspace ask. Returns false to leave it to other handlers. With `door`, only those that
     * match one workspace are handled.
     */
    async tryWorkspaceCommand(
      ask: string,
      host: CommandHost,
      { verdict, door = false }: { verdict?: WorkspaceVerdict; door?: boolean } = {},
    ): Promise<boolean> {
      const reading = matchWorkspaceAsk(ask)
      // A verdict from the caller has the last word over the reading of the text, and may leave no
      // intent at all.
      const intent = verdict ? workspaceIntentForVerdict(reading, verdict) : reading
      if (!intent) return false

      let target: SavedWorkspace | null = null
      if (intent.kind === 'open' || intent.kind === 'delete') {
        const saved = await loadWorkspaces()
        if (host.stale()) return true
        const found = resolve(intent, saved)
        const isLoose = intent.kind === 'open' && !intent.strict
        // Leaves the ask to others when `door` is set and there is no single hit, or when a loose
        // open finds nothing. A strict open or a delete that misses goes on, and is told that
        // nothing was found.
        if (found.kind !== 'hit' && (door || (isLoose && found.kind === 'miss'))) return false
        // On Windows an ambiguous ask skips the question and goes on to the line that workspaces
        // need a Mac.
        if (found.kind === 'ambiguous' && host.platform !== 'win32') {
          const { candidates } = found
          const fits = isLoose ? `fits ${candidates.length}` : `ties ${candidates.length}`
          const reason = `"${ask}" → ${intent.kind} query="${intent.query}" ${fits} workspaces`
          return askWhichWorkspace(candidates, host, reason, intent.kind)
        }
        if (found.kind === 'hit') target = found.workspace
      }

      const named = target ? ` target="${target.name}"` : ''
      const queried = 'query' in intent && intent.query ? ` query="${intent.query}"` : ''
      console.log(`[jarn-workspaces] "${ask}" → ${intent.kind}${named}${queried}`)
      host.islandShow()
      // Comes after the matching on purpose of order: an ask that was left to others above must
      // not get the Windows line.
      if (host.platform === 'win32') {
        host.voice('Workspaces need a Mac for now.')
        host.finish(WINDOWS_LINE, true)
        return true
      }
      return run(intent, target, host)
    },

    /** Handles a reply that may be the requested name. */
    async tryWorkspaceNameReply(ask: string, makeHost: () => CommandHost): Promise<boolean> {
      // Taken whatever its age, because readPendingName gets the current time along with it.
      const held = question?.kind === 'name' ? question : null
      const reply = readPendingName(ask, held, now())
      if (!held || !reply || reply.kind === 'drop') {
        clearWorkspaceNamePending()
        return false
      }
      console.log(`[jarn-workspaces] pending name + "${ask}" → ${reply.kind}`)
      const host = makeHost()
      host.islandShow()
      if (reply.kind === 'reask') {
        // Restarts the clock and counts the extra question, while the chosen apps and the names on
        // show are kept.
        question = { ...held, askedAt: now(), reasks: held.reasks + 1 }
        askName('Say just the name, like "mobile app".', host, held.members)
        return true
      }
      // Must be cleared before saveAs, which may store a `replace` question of its own. Clearing
      // afterwards would wipe that one.
      question = null
      if (reply.kind === 'name') return saveAs(reply.name, host, held.apps)
      host.finish('Say "save this as my mobile app workspace" instead.', true)
      return true
    },

    /** Handles the reply to "which workspace". A reply that only mentions one never deletes it. */
    async tryWorkspacePickReply(ask: string, makeHost: () => CommandHost): Promise<boolean> {
      // Has to be read before the next line clears the question.
      const held = isHeld('which') && question?.kind === 'which' ? question : null
      // One reply uses the question up, even if it was late or is not understood below.
      if (question?.kind === 'which') question = null
      // A new workspace ask or a reply that declines is passed on, with the question already gone.
      if (!held || matchWorkspaceAsk(ask) || NO_ANSWER_RE.test(ask.trim())) return false
      const { candidates, action } = held
      const found = resolveBareName(ask.trim().replace(NAME_LEAD_RE, ''), candidates)
      // Asks again among the narrower candidates, for a delete only. An ambiguous reply to an open
      // still gets its chance as a mention below.
      if (found.kind === 'ambiguous' && action === 'delete')
        return askWhichWorkspace(found.candidates, makeHost(), `"${ask}" fits several workspaces`, action)
      // A looser reading, for opening only: the name may stand within a longer sentence. The words
      // "at", "not" and "to" rule it out, except "to" right after change, go, jump or switch. So
      // "switch to mobile" passes this expression and "talk to mobile" does not.
      const isPick =
        action === 'open' &&
        !QUESTION_RE.test(ask) &&
        !/\b(?:at|not|(?<!\b(?:change|go|jump|switch) )to)\b/i.test(ask)
      const mentioned = isPick ? pickWorkspace(ask, candidates) : undefined
      const workspace = found.kind === 'hit' ? found.workspace : mentioned
      if (!workspace) return false
      const host = makeHost()
      const deleting = action === 'delete' ? ' (delete)' : ''
      console.log(`[jarn-workspaces] pending pick + "${ask}" → "${workspace.name}"${deleting}`)
      host.islandShow()
      return action === 'delete'
        ? deleteWorkspaceAsk(ask, workspace, host)
        : openWorkspaceAsk(ask, workspace, host)
    },

    /** Handles the reply to whether a workspace should be replaced. */
    async tryWorkspaceReplaceReply(ask: string, makeHost: () => CommandHost): Promise<boolean> {
      // As with the pick, the question is read first and then used up by this reply.
      const held = isHeld('replace') && question?.kind === 'replace' ? question : null
      if (question?.kind === 'replace') question = null
      const plain = plainReply(ask, REPLACE_VERBS)
      // A choice set through renewQuestion wins, then a named button, then a plain yes or no,
      // which mean replace and keep.
      const choice =
        held?.choice ??
        choiceNamed(ask, [REPLACE, KEEP, ANOTHER_NAME]) ??
        (plain === 'yes' ? REPLACE : plain === 'no' ? KEEP : undefined)
      // The host is made only after this point, so an unrelated reply causes nothing to be shown.
      if (!held || !choice) return false
      const host = makeHost()
      host.islandShow()
      if (choice === REPLACE) return performSave(held.name, host, held.apps)
      if (choice === KEEP) {
        host.finish(NOT_SAVED_LINE, true)
        return true
      }
      // Builds a name question without storing it yet, so that readPendingName can judge a name
      // given in the same reply.
      const named = { kind: 'name', askedAt: now(), reasks: 0, apps: held.apps, members: [] } as const
      const [said] = CALLED_RE.exec(ask) ?? []
      const reply = said === undefined ? undefined : readPendingName(said, named, now())
      // Goes through saveAs again, so a second name that is also taken leads to the same question
      // once more.
      if (reply?.kind === 'name') return saveAs(reply.name, host, held.apps)
      // Stored only when the reply held no usable name. The fresh array is needed because `as
      // const` made the one above readonly.
      question = { ...named, members: [] }
      askName(NAME_QUESTION, host, [])
      return true
    },

    /**
     * Call when the question on show gets its reply, which the user may have typed for longer than it is pending. `choice` is
     * what the reply means.
     */
    renewQuestion(choice?: string): void {
      if (question) question.askedAt = now()
      // Also assigned when undefined, so renewing without a choice erases an earlier one and
      // leaves the meaning to the text.
      if (question?.kind === 'replace') question.choice = choice
    },

    // These look at the clock on each call, so their answer can turn false without anything having
    // been cleared.
    workspaceNamePending: () => isHeld('name'),
    workspacePickPending: () => isHeld('which'),
    workspaceReplacePending: () => isHeld('replace'),
    workspaceQuestionPending: () => isHeld('name') || isHeld('which') || isHeld('replace'),
    clearWorkspaceNamePending,
  }
}
