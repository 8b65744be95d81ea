/*
 * Tells which app the learner works in, and gives it the front again when one of Jarn's windows
 * has taken it. The app is observed when a step starts; that record is later needed to find the
 * same process and activate it. Pre-typing builds on this: it restores the front, compares the
 * name once more, and only then sends keys.
 */
import { messageOf } from '../../../../shared/util/message-of.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { isCoachOwnWindow } from '../asks/target-app.ts'
import { type CoachRun, logCoach } from '../run.ts'
import type { CoachPreTypeCandidate } from '../steps/pre-type.ts'

const FRONT_POLL_MS = 180
const RESTORE_READS = 8
const RESTORE_POLL_MS = 100
const ADDRESS_BAR_MS = 120

/** The app that the learner works in. `pid` is known only when one process of that name runs. */
export interface CoachLearnerApp {
  name: string
  pid?: number
}

/**
 * A failed read gives the same result as an unknown app, '', which isUsers rejects.
 */
const readFront = async ({ jarn }: CoachRun) => (await jarn.frontmostApp().catch(() => '')) ?? ''
const readRunning = async ({ jarn }: CoachRun) => (await jarn.runningAppsDetailed().catch(() => [])) ?? []
const isUsers = (front: string) => front !== '' && !isCoachOwnWindow(front)

export async function observeCoachApp(run: CoachRun, name: string): Promise<CoachLearnerApp | null> {
  if (!isUsers(name)) return null
  const [only, another] = (await readRunning(run)).filter((app) => app.name === name)
  // The front is read again because the learner may have switched while the list was fetched. In
  // that case the name is kept without a pid.
  return only && !another && only.pid > 0 && (await readFront(run)) === name
    ? { name, pid: only.pid }
    : { name }
}

/** Gives up after a moment: the next observation shows the backend what is in front. */
export async function waitForFrontmost(run: CoachRun, app: string): Promise<void> {
  const wanted = app.trim().toLowerCase()
  const budgetMs = run.jarn.platform === 'win32' ? 2500 : 700
  // The first read comes at once, and the pause follows each miss. With 700 ms and a poll of 180
  // ms there are at most four reads.
  for (const deadline = Date.now() + budgetMs; Date.now() < deadline; await pause(FRONT_POLL_MS)) {
    const front = (await readFront(run)).trim().toLowerCase()
    // Either name may be the longer one: "chrome" matches "Google Chrome" both ways round. An
    // empty front is ruled out first, since every string includes ''.
    if (run.stale() || (front && (front.includes(wanted) || wanted.includes(front)))) return
  }
  logCoach(`${app} not front after ~${budgetMs}ms — handing to AI (it has the context)`)
}

/** Takes the front from Jarn's own windows. Resolves to whether one of the user's apps has it. */
export async function restoreCoachAppAfterDone(
  run: CoachRun,
  learner: CoachLearnerApp | null,
): Promise<boolean> {
  // Any app of the user's counts here, not just the learner's, so a caller that needs the exact
  // app has to compare the name itself.
  const isBack = async () => isUsers(await readFront(run)) && !run.stale()
  try {
    await run.releaseKeyboard()
    if (await isBack()) return true
    const pid = learner?.pid
    // Both must match, since the system can give a pid to another process once its owner has quit.
    // Without a known pid nothing matches, and nothing is activated.
    const isRunning = (await readRunning(run)).some((app) => app.pid === pid && app.name === learner?.name)
    if (!isRunning || run.stale()) return false
    await run.jarn.activateApp({ pid, onlyIfJarn: true })
    for (let read = 1; !run.stale(); read++) {
      if (await isBack()) return true
      // Leaves before a pause that no read would follow: 8 reads with 7 pauses take about 700 ms.
      if (read === RESTORE_READS) break
      await pause(RESTORE_POLL_MS)
    }
  } catch (error) {
    logCoach(`the learner app was not restored: ${messageOf(error)}`)
  }
  return false
}

/** Types the candidate into the learner's app, and leaves Enter to the learner. */
export async function coachPreType(
  run: CoachRun,
  { kind, text }: CoachPreTypeCandidate,
  learner: CoachLearnerApp | null,
): Promise<boolean> {
  const { jarn } = run
  const skip = (why: string) => {
    if (!run.stale()) logCoach(`pre-type ${why}`)
    return false
  }
  if (!(await restoreCoachAppAfterDone(run, learner)))
    return skip('skipped — the learner app is not frontmost')
  const front = await readFront(run)
  // The restore is content with any app of the user's, and the text must not land in another one.
  // With a null learner the names differ as well, so nothing is typed.
  if (run.stale() || front !== learner?.name)
    return skip(`skipped — "${front}" is in front, not ${learner?.name ?? 'the learner app'}`)
  try {
    if (kind === 'url') {
      // On Windows "cmd" is the Windows key, and Win+L locks the machine.
      const focused = await jarn.execAction({
        action: 'key',
        text: jarn.platform === 'win32' ? 'ctrl+l' : 'cmd+l',
      })
      if (!focused.ok) return skip(`skipped — address bar focus failed (${focused.error ?? 'no result'})`)
      // Gives the focus time to reach the address bar. Text sent too early would go to whatever
      // had the focus before.
      await pause(ADDRESS_BAR_MS)
      if (run.stale()) return false
    }
    const typed = await jarn.execAction({ action: 'type', text })
    if (!typed.ok) return skip(`failed (${typed.error}) — coaching with words instead`)
  } catch (error) {
    return skip(`threw ${error instanceof Error ? error.name : 'an error'}`)
  }
  logCoach(`pre-typed ${kind} (${text.length} chars) in ${front}; Enter left to the learner`)
  return true
}
