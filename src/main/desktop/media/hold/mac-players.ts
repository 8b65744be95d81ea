import { type HeldPlayer, heldPlayer, judgeResume, osaNumber, type Players } from './players.ts'

/** The players' application names, which are also their ids in the hold. Both use the same scripting terms. */
const PLAYERS = ['Spotify', 'Music']

/** A script that addresses an app would launch it, so each one first checks that the app still runs. */
const script = (app: string, ...lines: string[]) =>
  [
    `if application "${app}" is not running then return ""`,
    `tell application "${app}"`,
    ...lines,
    'end tell',
  ].join('\n')

export const playerScripts = (app: string) => ({
  detectAndPause: script(
    app,
    'if player state is not playing then return ""',
    'pause',
    'return "paused|" & (player position as text)',
  ),
  stateAndPosition: script(app, 'return (player state as text) & "|" & (player position as text)'),
  resume: script(app, 'play', 'return "resumed"'),
})

interface MacPlayersDeps {
  runningApps(): Promise<string[]>
  /** Resolves with the trimmed output, or null on failure. */
  runOsa(script: string): Promise<string | null>
  runOsaDetached(script: string): void
}

export function createMacPlayers({ runningApps, runOsa, runOsaDetached }: MacPlayersDeps): Players {
  /** Compiling a script for an app that is not installed would make macOS ask where that app is. */
  async function runningPlayers(): Promise<string[]> {
    const running = await runningApps().catch((): string[] => [])
    return PLAYERS.filter((app) => running.includes(app))
  }

  async function pauseOne(app: string): Promise<HeldPlayer[]> {
    const [state, position] = (await runOsa(playerScripts(app).detectAndPause))?.split('|') ?? []
    return state === 'paused' ? [heldPlayer(app, osaNumber(position))] : []
  }

  async function resumeOne({ id, position }: HeldPlayer): Promise<string[]> {
    const scripts = playerScripts(id)
    const verdict = judgeResume(await runOsa(scripts.stateAndPosition), position)
    if (verdict === 'resume') return (await runOsa(scripts.resume)) === 'resumed' ? [id] : []
    console.log(`[jarn-media] not resuming ${id}: ${verdict}`)
    return []
  }

  return {
    async pausePlaying() {
      const held = (await Promise.all((await runningPlayers()).map(pauseOne))).flat()
      if (held.length > 0)
        console.log(`[jarn-media] paused for voice: ${held.map(({ id }) => id).join(', ')}`)
      return held
    },
    async resume(held) {
      const running = await runningPlayers()
      const resumed = (await Promise.all(held.filter(({ id }) => running.includes(id)).map(resumeOne))).flat()
      if (resumed.length > 0) console.log(`[jarn-media] resumed after voice: ${resumed.join(', ')}`)
    },
    resumeAtQuit(ids) {
      for (const app of PLAYERS) if (ids.includes(app)) runOsaDetached(playerScripts(app).resume)
    },
  }
}
