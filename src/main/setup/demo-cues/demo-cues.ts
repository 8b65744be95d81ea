/*
 * Runs short scripted scenes on the user's desktop when the welcome video names a cue. A cue
 * passes through three gates (known, not used yet, nothing else running), then the video is
 * parked, the ask is spelled out on the island and the beat for that cue runs. Beats hand over
 * functions that undo what they opened, and `closeOpened` calls these after the video. The state
 * lives in the closure of `createDemoCues`: the used cues, the running beat and the pending
 * closers.
 */
import type { Screen } from '../../../platform/screen.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { pause } from '../../../shared/util/pause.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import type { Island } from '../../surfaces/island/island.ts'
import { createSlide } from '../windows/video/slide.ts'
import { type CloseLater, type DemoDesktop, log, warn } from './demo-desktop.ts'
import { RLS_TEACH } from './lesson-card.ts'
import { createSiteBeat } from './site-beat.ts'
import type { SiteTabs } from './site-tabs.ts'
import { macTerminalBeat, windowsTerminalBeat } from './terminal-beat.ts'

/** The asks that the island shows as if the user had just said them. */
const CUE_ASK = {
  terminal: 'Open a terminal for me',
  replit: 'Start a habit tracker on Replit',
  rls: 'What is row level security?',
} as const
export type Cue = keyof typeof CUE_ASK

/**
 * A five-word ask takes 5 × 220 ms to appear and is then held for 900 ms, so its beat starts about
 * 2 s after the island opens.
 */
const FAUX_WORD_MS = 220
const FAUX_HOLD_MS = 900
const CHAR_PERCH_INSET = 12

/** The answer of an earlier beat would hide the ask. */
const NO_ANSWER = {
  answer: '',
  answerTitle: '',
  answerSections: [],
  answerDefinitions: [],
} satisfies IslandState

/**
 * Looks at own keys only, so an id such as `toString` does not pass as a cue.
 */
const isCue = (id: string): id is Cue => Object.hasOwn(CUE_ASK, id)

export interface DemoCuesDeps extends Pick<Island, 'showIsland' | 'updateIsland'> {
  desktop: DemoDesktop
  environment: NodeJS.ProcessEnv
  /** The coding site of the demo. */
  site: string
  siteTabs: SiteTabs
  screen: Pick<Screen, 'primaryDisplay'>
  getCharacterWindow(): AppWindow | null
  /** Moves the welcome video out of the way. */
  parkVideo(): void
}

/** What Jarn does on the user's own desktop while the welcome video speaks of it: each cue once for each video. */
export function createDemoCues(deps: DemoCuesDeps) {
  const { desktop, getCharacterWindow } = deps
  const isWindows = desktop.os.name === 'win32'
  // Filled by the beats through `closeLater` and emptied by `closeOpened`.
  const opened: Parameters<CloseLater>[0][] = []
  const closeLater: CloseLater = (close) => void opened.push(close)
  // The Windows beat gets no `closeLater`, so it registers nothing to be closed after the video.
  const terminal = isWindows
    ? windowsTerminalBeat(desktop, deps.environment)
    : macTerminalBeat(desktop, closeLater)
  // Trailing slashes of the site are cut before `/new` is added, so the address never gets a
  // double slash there.
  const site = createSiteBeat({
    desktop,
    address: `${deps.site.replace(/\/+$/, '')}/new`,
    // Resets the ask, the choices and the activity flags in the same update, so nothing from the
    // beat's own ask remains beside the card.
    showAnswer(answer) {
      deps.showIsland({ reason: 'demo', force: true })
      deps.updateIsland({
        transcript: '',
        task: '',
        question: '',
        choices: [],
        answerSections: [],
        thinking: false,
        speaking: false,
        listening: false,
        active: false,
        ...answer,
      })
    },
    followFrontWindow: () => moveJarnToFrontWindow('replit'),
    siteTabs: deps.siteTabs,
    closeLater,
  })
  const slideTo = createSlide()
  // Marks a cue as soon as it is accepted, even if it is then skipped or fails. Only
  // `resetFounderDemo` clears it.
  const fired = new Set<Cue>()
  // Serves both as the lock that keeps beats from overlapping and as the promise that
  // `closeOpened` waits for.
  let running: Promise<void> | undefined

  /** Moves the character to the top right corner of the front window. */
  async function moveJarnToFrontWindow(label: Cue): Promise<void> {
    const window = getCharacterWindow()
    if (!window) return
    // A rejected read counts as no front window, and the character stays where it is.
    const frame = await desktop.frontWindowRect().catch(() => null)
    if (!frame) {
      log(`${label}: no front window rect — Jarn stays put`)
      return
    }
    try {
      // The window's right edge ends 12 short of the frame's. A frame at x 100 with width 1000 and
      // a character 80 wide gives 100 + 1000 − 80 − 12 = 1008.
      const to = {
        x: Math.round(frame.x + frame.w - window.bounds().width - CHAR_PERCH_INSET),
        y: Math.round(frame.y + CHAR_PERCH_INSET),
      }
      slideTo(window, to)
      log(`${label}: Jarn gliding to the front window's shoulder (${to.x},${to.y})`)
    } catch (error) {
      // The beat goes on without the character.
      warn(`${label}: could not move Jarn (${messageOf(error)})`)
    }
  }

  // Failures end here, because the ask is decoration and the beat must follow even if the island
  // can't show it.
  async function fauxVoiceAsk(cue: Cue): Promise<void> {
    try {
      deps.showIsland({ reason: 'demo', force: true })
      const words = CUE_ASK[cue].split(' ')
      // Each update carries the whole transcript so far: `Open`, then `Open a`, then `Open a
      // terminal`.
      for (let count = 1; count <= words.length; count++) {
        const transcript = words.slice(0, count).join(' ')
        deps.updateIsland({ ...NO_ANSWER, transcript, listening: true, active: false })
        await pause(FAUX_WORD_MS)
      }
      await pause(FAUX_HOLD_MS)
      deps.updateIsland({ transcript: '', listening: false })
    } catch (error) {
      warn(`faux ask for ${cue} failed (${messageOf(error)}) — running the beat without it`)
    }
  }

  function runRlsCue(): void {
    const window = getCharacterWindow()
    if (!window || window.page.isDestroyed()) {
      console.error('[jarn-founder-demo] rls: no character window to render the teach card in — beat skipped')
      return
    }
    emitDomainEvent(window, IPC_DOMAIN.island, 'guide:demoTeach', RLS_TEACH)
    log(`rls: sent the premade lesson (${RLS_TEACH.sections.length} sections) to the notch`)
    const { x, y, width } = deps.screen.primaryDisplay().workArea
    // Measured from the middle of the work area: with x 0 and width 1440 the character goes to 720
    // + 270 = 990.
    const at = { x: Math.round(x + width / 2 + 270), y: y + 24 }
    window.setBounds(at)
    log(`rls: Jarn perched beside the notch (${at.x},${at.y})`)
  }

  // The `Record` type makes the compiler demand a beat for each key of `CUE_ASK`.
  const beats: Record<Cue, () => unknown> = {
    async terminal() {
      // The character follows only when the terminal beat reports success.
      if (await terminal.run()) await moveJarnToFrontWindow('terminal')
    },
    replit: site,
    rls: runRlsCue,
  }

  async function play(cue: Cue): Promise<void> {
    // Must come before the video is parked and the ask is shown, since both would already be
    // visible to the user.
    if (cue === 'terminal' && !(await terminal.canRun())) {
      warn(
        `cue ${cue}: this machine has nothing that can perform it — skipping the beat AND its spoken ask, so the notch never asks for something Jarn cannot do`,
      )
      return
    }
    deps.parkVideo()
    await fauxVoiceAsk(cue)
    await beats[cue]()
  }

  return {
    /** Returns at once. */
    runFounderDemoCue(id: string): void {
      const cue = id.trim()
      if (!isCue(cue)) {
        warn(`unknown cue ${JSON.stringify(id)} — ignoring`)
        return
      }
      if (fired.has(cue)) return
      // Marked before the check for a running beat, so a cue that came too early is not played
      // late when the video repeats it.
      fired.add(cue)
      if (running !== undefined) {
        warn(`cue ${cue} arrived while another beat was running — skipping it`)
        return
      }
      log(`cue ${cue} → running`)
      // Not awaited. The `catch` comes before the `finally`, so `running` never rejects for
      // `closeOpened`, and a failed beat still frees the lock.
      running = play(cue)
        .catch((error) => console.error(`[jarn-founder-demo] cue ${cue} FAILED: ${messageOf(error)}`))
        .finally(() => {
          running = undefined
        })
    },

    /** Closes what the beats have opened, where nobody has used it since. */
    async closeOpened(): Promise<void> {
      // A beat that is still running may yet register a closer, so the list is read only after it
      // has ended.
      await running
      // `splice(0)` empties the list, so a second call closes nothing twice. The closers run one
      // after another, and a failed one does not stop the rest.
      for (const close of opened.splice(0))
        await close().catch((error) => warn(`could not close what a beat opened (${messageOf(error)})`))
    },

    /** Lets every cue run again. */
    resetFounderDemo: (): void => fired.clear(),

    /** Ends a live conversation, so that the video has the sound to itself. */
    silenceVoiceForFounderVideo(): void {
      emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.voice, 'realtime:end')
      log('ended any live voice session for the video')
    },
  }
}
