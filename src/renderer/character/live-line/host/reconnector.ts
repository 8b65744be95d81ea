/** One pause for each try of an episode. */
export const VOICE_RECONNECT_DELAYS_MS = [400, 1500, 4000, 10_000]
const VOICE_RECONNECT_HOLD_RECHECK_MS = 500
export const VOICE_RECONNECT_STABLE_MS = 30_000

interface ReconnectorDeps {
  /** Opens a line and resolves to whether it is up. */
  connect(why: string): Promise<boolean>
  /** The user is doing something that a try would disturb. */
  busy(): boolean
  /** A line is up or opening. */
  sessionUp(): boolean
  onChange(running: boolean): void
  onGiveUp(): void
}

interface Episode {
  why: string
  replace: boolean
  tries: number
  timer?: ReturnType<typeof setTimeout>
}

const log = (line: string) => console.log(`[jarn-realtime] auto-reconnect: ${line}`)

/** Tries to bring a dropped line back a few times, with growing pauses. */
export function createVoiceReconnector(deps: ReconnectorDeps) {
  let running: Episode | null = null
  let tryInFlight = false
  let lastSuccess = { at: -Infinity, tries: 0 }

  function end(): void {
    clearTimeout(running?.timer)
    running = null
    deps.onChange(false)
  }

  function after(delayMs: number, episode: Episode): void {
    episode.timer = setTimeout(() => void fire(episode), delayMs)
  }

  /** Returns false, and gives up, when no try is left. */
  function scheduleTry(episode: Episode, whyNot: string): boolean {
    const delayMs = VOICE_RECONNECT_DELAYS_MS[episode.tries]
    if (delayMs !== undefined) {
      after(delayMs, episode)
      return true
    }
    log(whyNot)
    end()
    deps.onGiveUp()
    return false
  }

  async function fire(episode: Episode): Promise<void> {
    if (tryInFlight || deps.busy()) return after(VOICE_RECONNECT_HOLD_RECHECK_MS, episode)
    if (!episode.replace && deps.sessionUp()) {
      log('a line is already up, nothing to do')
      return end()
    }
    episode.replace = false
    episode.tries += 1
    log(`try ${episode.tries} of ${VOICE_RECONNECT_DELAYS_MS.length} (${episode.why})`)
    tryInFlight = true
    const isUp = await deps.connect(episode.why).catch(() => false)
    tryInFlight = false
    if (running !== episode) return
    if (!isUp) return void scheduleTry(episode, 'all tries spent, the Reconnect button is the user’s now')
    log(`back on try ${episode.tries}`)
    lastSuccess = { at: Date.now(), tries: episode.tries }
    end()
  }

  return {
    /** Returns whether an episode was started. With `replace`, it connects even while a line is up. */
    start(why = 'drop', { replace = false } = {}): boolean {
      if (running) {
        log(`${why} while an episode is already running, not starting another`)
        return false
      }
      const droppedAgain = Date.now() - lastSuccess.at < VOICE_RECONNECT_STABLE_MS
      const episode = { why, replace, tries: droppedAgain ? lastSuccess.tries : 0 }
      running = episode
      deps.onChange(true)
      return scheduleTry(episode, 'the line keeps dropping right after reconnecting, leaving it to the user')
    },

    cancel(reason: string): void {
      if (!running) return
      log(`cancelled (${reason})`)
      end()
    },

    active: (): boolean => running !== null,
  }
}
