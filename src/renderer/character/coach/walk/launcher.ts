import type { ComputerObservation } from '../../../../shared/ipc/computer-acts.ts'
import type { GuideEvent } from '../../../../shared/loop/events.ts'
import { isTerminalApp } from '../../../../shared/workspaces/terminals.ts'
import { coachTargetAppOf } from '../asks/target-app.ts'
import { isTerminalSetupAsk, playgroundSlug } from '../asks/terminal-setup.ts'
import { type CoachRun, logCoach } from '../run.ts'
import { type CoachLaunchStep, coachLaunchStepOf, isSameDestination } from '../steps/launch.ts'
import { isBrowserName } from '../steps/pre-type.ts'
import type { CoachStep } from '../steps/step.ts'
import type { AddressCheck } from './address-check.ts'
import { type CoachHistory, noteContext } from './history.ts'
import { waitForFrontmost } from './learner-app.ts'

const placeOf = (launch: CoachLaunchStep) => (launch.kind === 'url' ? launch.url : launch.app)

/** Opens the apps and sites that a walkthrough needs, so that the learner's steps are about the task itself. */
export class Launcher {
  readonly #run: CoachRun
  readonly #task: CoachHistory
  readonly #tried: string[] = []
  #installed: string[] = []
  #targetApp = ''
  readonly #addresses: AddressCheck

  constructor(run: CoachRun, task: CoachHistory, addresses: AddressCheck) {
    this.#run = run
    this.#task = task
    this.#addresses = addresses
  }

  /**
   * Brings up the app that the goal is about, or a terminal in a practice folder for a developer tool's setup. Returns the
   * app in which the walkthrough starts, or undefined when that is unknown.
   */
  async openTarget({
    text: goal,
    app: front = '',
  }: GuideEvent): Promise<{ app: string; openedByJarn: boolean } | undefined> {
    const { jarn, stale, stage } = this.#run
    this.#installed = (await jarn.installedApps().catch(() => [])) ?? []
    const named = coachTargetAppOf(goal, this.#installed, { pointedOnly: true })
    if (stale()) return undefined
    const isInFront = front !== '' && named.toLowerCase().includes(front.toLowerCase())
    let opened = ''
    if (!isTerminalApp(front) && isTerminalSetupAsk(goal, this.#installed)) {
      const playground = await jarn.openPlayground(playgroundSlug(goal)).catch(() => null)
      if (playground?.ok && !stale()) {
        opened = 'Terminal'
        noteContext(this.#task, `Terminal is open in the practice folder ${playground.dir}.`)
        await waitForFrontmost(this.#run, opened)
      }
    } else if (named && !isInFront && (await this.#openApp(named))) opened = named

    this.#targetApp = opened || front
    if (!this.#targetApp || stale()) return undefined
    const how = opened ? 'opened by Jarn' : 'already frontmost'
    noteContext(
      this.#task,
      `The walkthrough starts in ${this.#targetApp} (${how}). Do not ask the learner to open it.`,
    )
    logCoach(`target app ${this.#targetApp} ${how}`)
    stage.noteApp(this.#targetApp)
    return { app: this.#targetApp, openedByJarn: opened !== '' }
  }

  /** Resolves to true when Jarn carried the step out itself. Each place is tried once; after that the learner is asked. */
  async tryLaunch(
    step: CoachStep,
    { frontApp = '', url: currentUrl = '', elements = [] }: ComputerObservation,
  ): Promise<boolean> {
    // "Open Calendar" may mean a control of the window in front.
    if (step.action === 'click' && elements.some(({ index }) => index === step.targetIndex)) return false
    const nativeApp = !currentUrl && !isBrowserName(frontApp) && !step.navigateUrl
    const launch = coachLaunchStepOf(step, {
      frontApp,
      currentUrl,
      nativeApp,
      installed: this.#installed,
      targetApp: this.#targetApp,
    })
    if (!launch) return false
    const place = placeOf(launch)
    if (this.#tried.some((earlier) => isSameDestination(earlier, place))) return false
    this.#tried.push(place)
    if (launch.kind === 'app') {
      this.#run.stage.narrate(`Opening ${place}.`)
      return this.#openApp(place)
    }
    // Otherwise the learner reads the step, and opens the address or not.
    if (!(await this.#addresses.mayOpen(place))) return false
    this.#run.stage.narrate(`Opening ${URL.parse(place)?.hostname || place}.`)
    return (await this.#run.jarn.openUrl(place).catch(() => null))?.ok === true
  }

  async #openApp(app: string): Promise<boolean> {
    const opened = await this.#run.jarn.openApp(app).catch(() => null)
    if (!opened?.ok) return false
    if (opened.ready) logCoach(`${app} is frontmost (ready from the open, no front read)`)
    else await waitForFrontmost(this.#run, app)
    return true
  }
}
